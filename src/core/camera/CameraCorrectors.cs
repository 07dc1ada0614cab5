// Correctors adjust the cameras to narrow and wide screens, so that nothing important is cut off.
namespace Korvel.Vosk.Core;

/// <summary>Attached to the main camera. Updates all camera correctors when the aspect ratio of the screen changes.</summary>
public sealed class CamerasResolutionCorrector : Component
{
    [Authored] Vector2 _defaultResolution = new(360, 640);

    /// <summary>What stays the same on narrower and wider screens: 0 keeps the visible width, 1 the visible height, 0.5 is halfway between.</summary>
    [Authored] float _widthOrHeight;

    /// <summary>True to show more at the sides on wide screens.</summary>
    [Authored] bool _isWideOpen;

    Camera _camera = null!;
    BaseCameraCorrector[] _correctors = [];
    float _aspect;

    public void SyncFieldOfView()
    {
        _aspect = _camera.Aspect;
        bool isWider = _aspect > _defaultResolution.X / _defaultResolution.Y;
        float widthOrHeight = isWider && _isWideOpen ? 1 : _widthOrHeight;
        foreach (var corrector in _correctors)
            corrector.SyncCameraProperty(widthOrHeight);
    }

    protected override void OnCreated()
    {
        _camera = GetComponent<Camera>() ?? throw new NullReferenceException($"\"{Object.GetFullPath()}\" has no camera");
        _correctors = [.. (Transform.Parent ?? Transform).Object.GetComponentsInChildren<BaseCameraCorrector>(inactive: true)];
        foreach (var corrector in _correctors)
            corrector.Init(_camera, _defaultResolution);
    }

    protected override void OnEnabled() => SyncFieldOfView();

    protected override void OnUpdate()
    {
        if (_camera.Aspect != _aspect)      // the player has resized the window
            SyncFieldOfView();
    }
}

public abstract class BaseCameraCorrector : Component
{
    protected Camera Camera { get; private set; } = null!;

    /// <summary>The virtual camera to correct, or null if the corrector is attached to a real camera.</summary>
    protected VirtualCamera? VirtualCamera { get; private set; }

    protected Vector2 DefaultResolution { get; private set; }

    protected float DefaultRatio => DefaultResolution.X / DefaultResolution.Y;

    public void Init(Camera camera, Vector2 defaultResolution)
    {
        Camera = camera;
        DefaultResolution = defaultResolution;
        VirtualCamera = GetComponent<VirtualCamera>();
        OnInit();
    }

    public abstract void SyncCameraProperty(float widthOrHeight);

    protected virtual void OnInit() { }
}

/// <summary>Makes the field of view larger on narrow screens, so that nothing is cut off at the sides.</summary>
public sealed class CameraFovCorrector : BaseCameraCorrector
{
    float _defaultFov;

    public static float CalculateVerticalFov(float hFovInDeg, float aspectRatio) =>
        2 * MathF.Atan(MathF.Tan(hFovInDeg * Maths.DegreesToRadians * 0.5f) / aspectRatio) / Maths.DegreesToRadians;

    public override void SyncCameraProperty(float widthOrHeight)
    {
        float horizontal = CalculateVerticalFov(_defaultFov, 1 / DefaultRatio);     // with the inverse ratio, the method returns the horizontal angle
        float withSameWidth = CalculateVerticalFov(horizontal, Camera.Aspect);
        View = Maths.Lerp(withSameWidth, _defaultFov, widthOrHeight);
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

/// <summary>Moves the camera back on narrow screens and closer on wide ones.</summary>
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
