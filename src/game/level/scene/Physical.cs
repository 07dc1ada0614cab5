namespace Korvel.Vosk;

/// <summary>Turns parts of a scene into loose objects.</summary>
public static class Physical
{
    /// <summary>Adds a collider of the size of the visible shape, or of 1 m if there is none.</summary>
    public static BoxCollider AddBox(SceneObject subject)
    {
        var box = subject.AddComponent<BoxCollider>();
        if (subject.GetComponent<Renderer>()?.ShapeBox is { } seen)
            (box.Size, box.Center) = (seen.Max - seen.Min, seen.Center);
        return box;
    }

    /// <summary>Makes an object fall, and throws it.</summary>
    public static void Push(SceneObject subject, Vector3 force, Vector3 torque)
    {
        var body = subject.GetOrCreate<RigidBody>();
        body.IsKinematic = false;
        body.AddForce(force, ForceMode.Impulse);
        body.AddTorque(torque, ForceMode.Impulse);
    }
}
