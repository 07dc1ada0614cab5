namespace Korvel.Vosk.Bindings;

/// <summary>Things in a level that scripts steer.</summary>
[Natives]
public static class PropNatives
{
    public static void AimForwardSetTargetFollow(Transform aimForward, Transform? targetFollow) =>
        aimForward.Object.AsComponent<AimForward>().SetTargetFollow(targetFollow);

    public static void PlayFeedbacks(Transform? transform) => transform.OrNull()?.Object.GetComponent<FeedbackPlayer>()?.PlayFeedbacks();

    public static void OutlineSetActive(bool value) => Outline.SetGlobalVisibility(value);
}
