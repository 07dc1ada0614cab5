using Korvel.Autogen;

namespace Korvel.Vosk.Core;

/// <summary>Gives all code access to the game's only <see cref="CameraController"/>.</summary>
public static class CameraManager
{
    public const bool DEFAULT_CAMERA_INSTANT_TARGET_SET = false;

    sealed class State
    {
        public CameraController? Controller;
        public CameraFeedbacks? Feedbacks;
        public Action? Changed, BlendEnded;

        public void TellChanged() => Changed?.Invoke();

        public void TellBlendEnded() => BlendEnded?.Invoke();
    }

    public static event Action? OnCameraChanged
    {
        add => Current.Changed += value;
        remove => Current.Changed -= value;
    }

    public static event Action? OnCameraBlendEnded
    {
        add => Current.BlendEnded += value;
        remove => Current.BlendEnded -= value;
    }

    public static Camera Main => Controller.Main;

    public static CameraFeedbacks Feedbacks => Current.Feedbacks ?? throw new InvalidOperationException("CameraManager.Init has to be called first");

    static State Current => Host.Current.Store<State>();

    static CameraController Controller =>
        Current.Controller.OrNull() ?? throw new InvalidOperationException("CameraManager.Init has to be called first");

    public static void Init()
    {
        var state = Current;
        if (!state.Controller.IsAlive())
            state.Controller = Assets.CreateImmortal<CameraController>("Main/CameraController");
        state.Controller.Init();
        state.Controller.OnCameraChanged -= state.TellChanged;
        state.Controller.OnCameraChanged += state.TellChanged;
        state.Controller.OnCameraBlendEnded -= state.TellBlendEnded;
        state.Controller.OnCameraBlendEnded += state.TellBlendEnded;
        state.Feedbacks = state.Controller.GetComponentInChildren<CameraFeedbacks>(inactive: true)
            ?? throw new NullReferenceException("Camera feedbacks is null");
    }

    public static void Activate(EnumCameraType type) => Controller.SetActive(type);

    public static void Activate(CameraItem camera, bool updateFollowTarget, bool updateAimTarget) =>
        Controller.SetActive(camera, updateFollowTarget, updateAimTarget);

    public static void SetFollowTarget(Transform target, bool reenable) => Controller.SetFollowTarget(target, reenable);

    public static void SetFollowTarget(IReadOnlyList<Transform> targets, CameraGroupTargetParameters[]? parameters, bool reenable) =>
        Controller.SetFollowTarget(targets, parameters, reenable);

    public static void SetLookTarget(Transform target, bool reenable) => Controller.SetLookTarget(target, reenable);

    public static void SetLookTarget(IReadOnlyList<Transform> targets, CameraGroupTargetParameters[]? parameters, bool reenable) =>
        Controller.SetLookTarget(targets, parameters, reenable);

    public static void SetTarget(Transform target, bool instant = DEFAULT_CAMERA_INSTANT_TARGET_SET,
        NullableVector3? overwrites = null, CameraTransition? transition = null) =>
        Controller.SetTarget(target, instant, overwrites, transition);

    public static void SetTarget(IReadOnlyList<Transform> targets, bool instant, CameraGroupTargetParameters[]? parameters,
        NullableVector3? overwrites = null, CameraTransition? transition = null) =>
        Controller.SetTarget(targets, parameters, instant, overwrites, transition);

    public static Transform? GetTarget() => Controller.TargetFollower.GetTarget();

    public static CameraTargetGroup? GetTargetGroup() => GetTarget().OrNull()?.GetComponent<CameraTargetGroup>();

    /// <summary>Returns null until a camera is activated.</summary>
    public static CameraItem? GetActiveCamera() => Current.Controller.OrNull()?.ActiveCamera;

    public static float GetFollowerSpeed() => Controller.GetFollowerSpeed();

    public static void SetFollowerSpeed(float speed) => Controller.SetFollowerSpeed(speed);

    public static void RestoreFollowerDefaultSpeed() => Controller.RestoreFollowerDefaultSpeed();

    public static CameraTargetFollower.EnumFollowType GetFollowerFollowType() => Controller.GetFollowerFollowType();

    public static void SetFollowerFollowType(CameraTargetFollower.EnumFollowType type) => Controller.SetFollowerFollowType(type);

    public static CameraItem? FindCameraByType(EnumCameraType type) => Controller.FindCameraByType(type);

    public static float GetBlendTime(EnumCameraType from, EnumCameraType to) => Controller.GetBlendTime(from, to);

    public static void ResetCameraPosition(Vector3 position = default) => Controller.ResetCameraPosition(position);
}
