namespace Korvel.Vosk;

/// <summary>Lets physics move objects that were fixed parts of a scene.</summary>
public static class Physical
{
    /// <summary>Adds a box collider as large as the visible shape. Without a shape, each side is 1 m long.</summary>
    public static BoxCollider AddBox(SceneObject subject)
    {
        var box = subject.AddComponent<BoxCollider>();
        if (subject.GetComponent<Renderer>()?.ShapeBox is { } seen)
            (box.Size, box.Center) = (seen.Max - seen.Min, seen.Center);
        return box;
    }

    /// <summary>Throws an object. From then on, physics moves the object.</summary>
    public static void Push(SceneObject subject, Vector3 force, Vector3 torque)
    {
        var body = subject.GetOrCreate<RigidBody>();
        body.IsKinematic = false;
        body.AddForce(force, ForceMode.Impulse);
        body.AddTorque(torque, ForceMode.Impulse);
    }
}
