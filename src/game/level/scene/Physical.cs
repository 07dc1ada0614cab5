namespace Korvel.Vosk;

/// <summary>Things that come loose.</summary>
public static class Physical
{
    /// <summary>Makes an object fall and fly; a body that it has already is used.</summary>
    public static void Push(SceneObject subject, Vector3 force, Vector3 torque)
    {
        var body = subject.GetOrCreate<RigidBody>();
        body.IsKinematic = false;
        body.AddForce(force, ForceMode.Impulse);
        body.AddTorque(torque, ForceMode.Impulse);
    }
}
