namespace Korvel.Vosk.Bindings;

/// <summary>Things in a level that scripts steer.</summary>
[Natives]
public static class PropNatives
{
    public static void Projectile_SetForce(Transform projectile_tfm, Vector3 force) => projectile_tfm.Object.AsComponent<ProjectileMover>().SetForce(force);

    public static void AimForwardSetTargetFollow(Transform aimForward, Transform? targetFollow) =>
        aimForward.Object.AsComponent<AimForward>().SetTargetFollow(targetFollow);

    public static void OutlineSetActive(bool value) => Outline.SetGlobalVisibility(value);
}
