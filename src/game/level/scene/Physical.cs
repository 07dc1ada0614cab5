namespace Korvel.Vosk;

/// <summary>Things that come loose.</summary>
public static class Physical
{
    /// <summary>A collider of the size that is seen; of 1 m where nothing is.</summary>
    public static BoxCollider AddBox(SceneObject subject)
    {
        var box = subject.AddComponent<BoxCollider>();
        if (subject.GetComponent<Renderer>()?.ShapeBox is { } seen)
            (box.Size, box.Center) = (seen.Max - seen.Min, seen.Center);
        return box;
    }

    /// <summary>Makes an object fall and fly; a body that it has already is used.</summary>
    public static void Push(SceneObject subject, Vector3 force, Vector3 torque)
    {
        var body = subject.GetOrCreate<RigidBody>();
        body.IsKinematic = false;
        body.AddForce(force, ForceMode.Impulse);
        body.AddTorque(torque, ForceMode.Impulse);
    }
}
