using Korvel.Autogen;

namespace Korvel.Vosk.Core;

/// <summary>Switches the main camera between several virtual cameras.</summary>
public sealed class CameraController : Component
{
    [Authored] CameraItem[] _cameras = [];
    [Authored] Camera? _uiCamera;
    [Authored] UpdatePhase _targetFollowerUpdateMethod, _groupTargetUpdateMethod = UpdatePhase.AfterFrame;
    [Authored] bool _ignoreTimeScale;
    [Authored] float _updateSpeed = 30;
    [Authored] CameraTargetFollower.EnumFollowType _initialFollowType = CameraTargetFollower.EnumFollowType.TOWARDS;
    [Authored] CameraItem[] _switchCameras = [];

    /// <summary>The duration of the transitions between cameras. Without an entry here, the main camera jumps.</summary>
    [Authored] CameraBlend[] _blends = [];

    readonly List<Camera> _mainChildCameras = [];
    CameraTargetGroup? _targetGroup;
    CameraItem? _inLevelCamera;
    int _activeSwitchCamera;

    public event Action? OnCameraChanged, OnCameraBlendEnded;

    public Camera Main { get; private set; } = null!;

    public CameraItem? ActiveCamera { get; private set; }

    public CameraTargetFollower TargetFollower { get; private set; } = null!;

    static CameraDirector Director => Host.Current.Store<CameraDirector>();

    public void Init()
    {
        Main = GetComponentsInChildren<Camera>().Find(camera => camera.IsMain) ?? Camera.Main.OrNull() ?? throw new NullReferenceException("MainCamera is null");
        _mainChildCameras.Clear();
        _mainChildCameras.AddRange(Main.GetComponentsInChildren<Camera>(inactive: true));
        if (_cameras.Any(item => !item.camera.IsAlive()))
            throw new NullReferenceException($"An entry in the list of cameras of \"{Object.GetFullPath()}\" has no camera");
        UI.Canvas.Camera = _uiCamera;
        foreach (var blend in _blends)
            Director.Blends[(NameOf(blend.From), NameOf(blend.To))] = blend.Seconds;
        Director.Activated -= TellChanged;
        Director.Activated += TellChanged;

        TargetFollower = CameraTargetFollower.CreateTarget();
        TargetFollower.SetUpdateMethod(_targetFollowerUpdateMethod, _ignoreTimeScale);
        TargetFollower.SetSpeed(_updateSpeed);
        TargetFollower.SetFollowType(_initialFollowType);
        SetFollowTarget(TargetFollower.Transform, reenable: true);
        SetLookTarget(TargetFollower.Transform, reenable: true);
        if (_cameras.Length > 0)
            SetActive(_cameras[0], true, true);
    }

    public void SetActive(EnumCameraType type) =>
        Activate(FindCameraByType(type) ?? throw new Exception($"Cant find camera with type {type}"));

    public void SetActive(CameraItem item, bool updateFollowTarget, bool updateAimTarget)
    {
        if (item?.camera.OrNull() is not { } camera)
            throw new ArgumentNullException(nameof(item), "The camera does not exist. The cameras of a level are destroyed together with the level");
        if (updateFollowTarget)
            camera.Follow = TargetFollower.Transform;
        if (updateAimTarget)
            camera.LookAt = TargetFollower.Transform;
        Activate(item);
    }

    public void SetFollowTarget(Transform target, bool reenable) => StartRoutine(SetFollowTargetCycle(target, reenable));

    public void SetFollowTarget(IReadOnlyList<Transform> targets, CameraGroupTargetParameters[]? parameters, bool reenable) =>
        SetFollowTarget(GetTargetGroup(targets, parameters).Transform, reenable);

    public void SetLookTarget(Transform target, bool reenable) => StartRoutine(SetLookAtTargetCycle(target, reenable));

    public void SetLookTarget(IReadOnlyList<Transform> targets, CameraGroupTargetParameters[]? parameters, bool reenable) =>
        SetLookTarget(GetTargetGroup(targets, parameters).Transform, reenable);

    public IEnumerator SetFollowTargetCycle(Transform target, bool reenable) =>
        Retarget(reenable, camera => camera.Follow = target);

    public IEnumerator SetLookAtTargetCycle(Transform target, bool reenable) =>
        Retarget(reenable, camera => camera.LookAt = target);

    public void SetTarget(Transform target, bool instant, NullableVector3? overwrites, CameraTransition? transition)
    {
        TargetFollower.SetTarget(target, instant, overwrites, transition);
        if (instant)
            ActiveCamera?.camera?.ForgetPrevious();
    }

    public void SetTarget(IReadOnlyList<Transform> targets, CameraGroupTargetParameters[]? parameters, bool instant,
        NullableVector3? overwrites, CameraTransition? transition)
    {
        var group = GetTargetGroup(targets, parameters);
        group.UpdatePosition();
        SetTarget(group.Transform, instant, overwrites, transition);
    }

    public CameraTargetGroup GetTargetGroup(IReadOnlyList<Transform> targets, CameraGroupTargetParameters[]? parameters)
    {
        if (!_targetGroup.IsAlive())
        {
            _targetGroup = new SceneObject("TargetGroup").AddComponent<CameraTargetGroup>();
            _targetGroup.Phase = _groupTargetUpdateMethod;
            _targetGroup.Object.SetParent(Transform);
        }
        if (parameters != null && parameters.Length < targets.Count)
            throw new Exception("Parameters array length less then elements count");
        _targetGroup.Set([.. targets.Select((target, i) => (target, parameters?[i] ?? new CameraGroupTargetParameters()))]);
        return _targetGroup;
    }

    public float GetFollowerSpeed() => TargetFollower.GetSpeed();

    public void SetFollowerSpeed(float speed) => TargetFollower.SetSpeed(speed);

    public void RestoreFollowerDefaultSpeed() => SetFollowerSpeed(_updateSpeed);

    public CameraTargetFollower.EnumFollowType GetFollowerFollowType() => TargetFollower.GetFollowType();

    public void SetFollowerFollowType(CameraTargetFollower.EnumFollowType type) => TargetFollower.SetFollowType(type);

    public void ResetCameraPosition(Vector3 position = default) => TargetFollower.Transform.Position = position;

    public CameraItem? FindCameraByType(EnumCameraType type) => Array.Find(_cameras, item => item.type == type);

    /// <summary>Returns how many seconds the transition from one camera to another takes, or 0 if there is no transition.</summary>
    public float GetBlendTime(EnumCameraType from, EnumCameraType to) => Director.Blends.GetValueOrDefault((NameOf(from), NameOf(to)));

    /// <summary>Does nothing, because the cameras of <see cref="ChangeSwitchCamera"/> need no preparation.</summary>
    public void InitSwitchCameras() { }

    /// <summary>Does nothing, because the camera changes only when <see cref="ChangeSwitchCamera"/> is called.</summary>
    public void SwitchCamerasTick() { }

    public void ChangeSwitchCamera() => SetSwitchCamera(_switchCameras.GetNextLoopedIndex(_activeSwitchCamera));

    public void SetSwitchCamera(int index)
    {
        ArgumentOutOfRangeException.ThrowIfNegative(index);
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual(index, _switchCameras.Length);
        _activeSwitchCamera = index;
        SetActive(_switchCameras[index], true, true);
    }

    protected override void OnUpdate()
    {
        foreach (var camera in _mainChildCameras)
            if (camera.IsAlive() && !ReferenceEquals(camera, Main))
            {
                camera.IsOrthographic = Main.IsOrthographic;
                camera.OrthographicSize = Main.OrthographicSize;
                camera.FieldOfView = Main.FieldOfView;
            }
    }

    protected override void OnDestroyed() => Director.Activated -= TellChanged;

    void Activate(CameraItem item)
    {
        foreach (var other in _cameras)
            other.camera!.Object.SetActive(false);
        if (_inLevelCamera?.camera.IsAlive() == true)
            _inLevelCamera.camera.Object.SetActive(false);
        _inLevelCamera = _cameras.Contains(item) ? null : item;     // a camera outside _cameras is kept here, so that the next call can deactivate it
        item.camera!.Object.SetActive(true);
        ActiveCamera = item;
    }

    IEnumerator Retarget(bool reenable, Action<VirtualCamera> set)
    {
        if (reenable)
            foreach (var item in _cameras)
                item.camera!.Enabled = false;
        yield return null;
        foreach (var item in _cameras)
        {
            set(item.camera!);
            if (reenable)
                item.camera!.Enabled = true;
        }
    }

    void TellChanged(VirtualCamera camera)
    {
        OnCameraChanged?.Invoke();
        StartRoutine(TellBlendEnd(Director.RunningBlend));
    }

    IEnumerator TellBlendEnd(float seconds)
    {
        yield return new WaitRealSeconds(seconds);
        OnCameraBlendEnded?.Invoke();
    }

    string NameOf(EnumCameraType type) => FindCameraByType(type)?.camera?.Object.Name ?? "";
}
