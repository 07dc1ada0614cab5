// Views are composed for one shape of the screen. Correctors change them so that another shape shows what matters.
namespace Korvel.Vosk.Core;

/// <summary>On the engine's camera: tells all correctors of its rig how the screen is.</summary>
public sealed class CamerasResolutionCorrector : Component
{
    [Authored] Vector2 _defaultResolution = new(360, 640);

    /// <summary>On screens of another shape than the design's, 0 keeps its width, 1 its height.</summary>
    [Authored] float _widthOrHeight;

    /// <summary>Wider screens keep the height whatever the other says, and show more aside.</summary>
    [Authored] bool _isWideOpen;

    Camera _camera = null!;
    BaseCameraCorrector[] _correctors = [];
    float _aspect;

    public void SyncFieldOfView()
    {
        _aspect = _camera.Aspect;
        foreach (var corrector in _correctors)
            corrector.SyncCameraProperty(_isWideOpen && _aspect > _defaultResolution.X / _defaultResolution.Y ? 1 : _widthOrHeight);
    }

    protected override void OnCreated()
    {
        _camera = GetComponent<Camera>() ?? throw new NullReferenceException($"\"{Object.GetFullPath()}\" has no camera");
        _correctors = [.. (Transform.Parent ?? Transform).Object.GetComponentsInChildren<BaseCameraCorrector>(inactive: true)];
        foreach (var corrector in _correctors)
            corrector.Init(_camera, _defaultResolution);
    }

    protected override void OnEnabled() => SyncFieldOfView();

    /// <summary>A window changes its shape at any time.</summary>
    protected override void OnUpdate()
    {
        if (_camera.Aspect != _aspect)
            SyncFieldOfView();
    }
}

public abstract class BaseCameraCorrector : Component
{
    protected Camera Camera { get; private set; } = null!;

    /// <summary>The virtual camera that is corrected; null on a camera that stands by itself.</summary>
    protected VirtualCamera? VirtualCamera { get; private set; }

    protected Vector2 DefaultResolution { get; private set; }

    protected float DefaultRatio => DefaultResolution.X / DefaultResolution.Y;

    public void Init(Camera camera, Vector2 defaultResolution)
    {
        (Camera, DefaultResolution, VirtualCamera) = (camera, defaultResolution, GetComponent<VirtualCamera>());
        OnInit();
    }

    public abstract void SyncCameraProperty(float widthOrHeight);

    protected virtual void OnInit() { }
}

/// <summary>Opens the view so far that the width of the design is seen.</summary>
public sealed class CameraFovCorrector : BaseCameraCorrector
{
    float _defaultFov;

    /// <summary>Returns the vertical angle of view that belongs to a horizontal one, both in degrees.</summary>
    public static float CalculateVerticalFov(float hFovInDeg, float aspectRatio) =>
        2 * MathF.Atan(MathF.Tan(hFovInDeg * Maths.DegreesToRadians * 0.5f) / aspectRatio) / Maths.DegreesToRadians;

    public override void SyncCameraProperty(float widthOrHeight)
    {
        float across = CalculateVerticalFov(_defaultFov, 1 / DefaultRatio), kept = CalculateVerticalFov(across, Camera.Aspect);
        View = Maths.Lerp(kept, _defaultFov, widthOrHeight);
    }

    protected override void OnInit() => _defaultFov = View;

    float View
    {
        get => VirtualCamera?.FieldOfView ?? Camera.FieldOfView;
        set
        {
            if (VirtualCamera != null)
                VirtualCamera.FieldOfView = value;
            else
                Camera.FieldOfView = value;
        }
    }
}

/// <summary>Steps back where the screen is narrower than the reference, and keeps the angle of view.</summary>
public sealed class CameraDistanceCorrector : BaseCameraCorrector
{
    float _defaultDistance;

    public override void SyncCameraProperty(float widthOrHeight)
    {
        if (VirtualCamera != null)
            VirtualCamera.Distance = DefaultRatio / Camera.Aspect * _defaultDistance;
    }

    protected override void OnInit() => _defaultDistance = VirtualCamera?.Distance ?? 0;
}
