namespace Korvel.Engine;

public readonly record struct Ray(Vector3 Origin, Vector3 Direction)
{
    public Vector3 At(float distance) => Origin + Direction * distance;

    /// <summary>Returns the distance at which the ray hits a plane, or null if it does not hit it.</summary>
    public float? Meet(Vector3 point, Vector3 normal)
    {
        float toward = Vector3.Dot(Direction, normal);
        if (MathF.Abs(toward) < 1e-6f)
            return null;
        float distance = Vector3.Dot(point - Origin, normal) / toward;
        return distance > 0 ? distance : null;
    }
}

/// <summary>An image for a <see cref="RawImage"/>. A camera draws it, or it comes from a file.</summary>
/// <param name="file">Path of an image file in the content. Empty if a camera draws the image.</param>
public sealed class RenderTexture(int width = 256, int height = 256, string file = "")
{
    public string File => file;

    public int Width => width;

    public int Height => height;
}

/// <summary>Screen points are in pixels from the lower left corner. Viewport points go from 0 to 1. In both, z is the distance from the camera.</summary>
public sealed class Camera : Component
{
    /// <summary>Whether this is a main camera, which can show the game on the screen.</summary>
    [Authored] public bool IsMain;

    /// <summary>If there are several main cameras, the one with the highest priority shows the game.</summary>
    [Authored] public int Priority;

    /// <summary>Vertical angle of view, in degrees.</summary>
    [Authored] public float FieldOfView = 43;
    [Authored] public bool IsOrthographic;
    [Authored] public float OrthographicSize = 5;
    [Authored] public float Near = 0.15f, Far = 420;

    /// <summary>The image that the camera draws into. Null to draw on the screen.</summary>
    public RenderTexture? Target { get; set; }

    /// <summary>Scenery to draw into <see cref="Target"/> instead of the world. It has to be in <see cref="PlaceList.UpcomingPlaces"/>.</summary>
    public Place? Backdrop { get; set; }

    /// <summary>The layers that the camera draws, one bit for each.</summary>
    [Authored] public int Layers = -1;

    /// <summary>An object that this camera does not draw, together with all its children.</summary>
    public Transform? Unseen { get; set; }

    /// <summary>Whether this is a thermal camera. It shows each <see cref="Outline"/>, even if outlines are switched off.</summary>
    [Authored] public bool IsThermal;

    /// <summary>The camera that shows the game on the screen, or null while there is none.</summary>
    public static Camera? Main => Host.Current.Store<CameraDirector>().Main;

    public float Aspect => Target is { } target ? (float)target.Width / target.Height
        : Host.Current.ScreenSize.X / Host.Current.ScreenSize.Y;

    /// <summary>Half the width and height of what is visible at a distance of 1 m.</summary>
    public Vector2 HalfSize
    {
        get
        {
            float height = IsOrthographic ? OrthographicSize : MathF.Tan(FieldOfView * Maths.DegreesToRadians / 2);
            return new(height * Aspect, height);
        }
    }

    /// <summary>Returns the viewport point where a point of the world appears. Behind the camera, z is negative.</summary>
    public Vector3 WorldToViewport(Vector3 point)
    {
        var local = Vector3.Transform(point - Transform.Position, Quaternion.Inverse(Transform.Rotation));
        var half = HalfSizeAt(local.Z);
        return new(0.5f + local.X / half.X / 2, 0.5f + local.Y / half.Y / 2, local.Z);
    }

    public Vector3 WorldToScreen(Vector3 point) => WorldToViewport(point) * new Vector3(Host.Current.ScreenSize, 1);

    /// <summary>Returns the point of the world that appears at a viewport point, z metres in front of the camera.</summary>
    public Vector3 ViewportToWorld(Vector3 point)
    {
        var half = HalfSizeAt(point.Z);
        return Transform.Position + Vector3.Transform(
            new((point.X * 2 - 1) * half.X, (point.Y * 2 - 1) * half.Y, point.Z), Transform.Rotation);
    }

    public Ray ViewportRay(Vector2 point)
    {
        var near = ViewportToWorld(new(point, Near));
        return IsOrthographic ? new(near, Transform.Forward) : new(near, (near - Transform.Position).Normalized());
    }

    public Ray ScreenRay(Vector2 point) => ViewportRay(point / Host.Current.ScreenSize);

    protected internal override void OnEnabled()
    {
        var director = Host.Current.Store<CameraDirector>();
        director.Cameras.Add(this);
        if (!IsMain)
            return;
        director.Mains.Remove(this);                // a camera that was disabled is still in the list
        director.Mains.Add(this);
    }

    protected internal override void OnDisabled() => Host.Current.Store<CameraDirector>().Cameras.Remove(this);

    protected internal override void OnDestroyed() => Host.Current.Store<CameraDirector>().Mains.Remove(this);

    Vector2 HalfSizeAt(float depth) => IsOrthographic ? HalfSize : HalfSize * (depth == 0 ? 1e-6f : depth);
}

/// <summary>A position for the main camera. If several virtual cameras are active, the one that was activated last is used.</summary>
public sealed class VirtualCamera : Component
{
    [Authored] public Transform? Follow;
    [Authored] public Transform? LookAt;
    [Authored] public float FieldOfView = 43;
    [Authored] public float Far = 420;

    /// <summary>Whether the camera turns together with <see cref="Follow"/>.</summary>
    [Authored] public bool TakesRotation = true;

    /// <summary>Seconds that the camera takes to catch up with <see cref="Follow"/>, roughly. 0 for no delay.</summary>
    [Authored] public float Damping;

    /// <summary>Metres that the camera stays behind <see cref="Follow"/>.</summary>
    [Authored] public float Distance;

    /// <summary>A fixed position, which replaces <see cref="Follow"/>. The camera still turns to <see cref="LookAt"/>.</summary>
    public Vector3? Seat { get; set; }

    bool _jumps = true;

    /// <summary>Makes the camera jump to its new position in the next frame, without damping.</summary>
    public void ForgetPrevious() => _jumps = true;

    protected internal override void OnEnabled()
    {
        _jumps = true;
        Host.Current.Store<CameraDirector>().Activate(this);
    }

    protected internal override void OnDisabled() => Host.Current.Store<CameraDirector>().Deactivate(this);

    internal void Step(float time)
    {
        if (Seat is { } seat)
            Transform.Position = seat;
        else if (Follow.IsAlive())
        {
            float part = _jumps || Damping <= 0 ? 1 : 1 - MathF.Exp(-time / Damping);
            Transform.Position = Vector3.Lerp(Transform.Position, Follow.Position - Follow.Forward * Distance, part);
            if (TakesRotation)
                Transform.Rotation = Quaternion.Slerp(Transform.Rotation, Follow.Rotation, part);
        }
        bool isApart = Seat != null || !ReferenceEquals(LookAt, Follow);
        if (isApart && LookAt.IsAlive())
            Transform.LookAt(LookAt.Position);
        _jumps = false;
    }
}

/// <summary>Moves the main camera to the active virtual camera.</summary>
public sealed class CameraDirector
{
    readonly List<VirtualCamera> _active = [];
    VirtualCamera? _shown;
    Vector3 _fromPosition;
    Quaternion _fromRotation;
    float _fromView, _blendTime, _blendLength;
    readonly ViewSpring _spring = new();
    uint _luck = 1;

    internal List<Camera> Mains { get; } = [];

    public Camera? Main
    {
        get
        {
            Camera? main = null;
            foreach (var camera in Mains)
                if (main == null || camera.Priority >= main.Priority)
                    main = camera;
            return main;
        }
    }

    /// <summary>All active cameras, including those that draw into a <see cref="RenderTexture"/>.</summary>
    public List<Camera> Cameras { get; } = [];

    /// <summary>Seconds in which the main camera moves from one virtual camera to another. The keys are their names.</summary>
    public Dictionary<(string From, string To), float> Blends { get; } = [];

    public VirtualCamera? Active => _active.Count > 0 ? _active[^1] : null;

    /// <summary>Total seconds of the current movement between two virtual cameras, or 0 if there is none.</summary>
    public float RunningBlend => _blendTime < _blendLength ? _blendLength : 0;

    public event Action<VirtualCamera>? Activated;

    /// <summary>Raised in each frame when the main camera has its final position for this frame.</summary>
    public event Action? Settled;

    /// <summary>Turns the camera up by some degrees and a little to a random side, as after a shot. Then it swings back.</summary>
    public void Kick(float degrees, float seconds = 0.15f) => Kick(new Vector3(1, 0.37f * Luck(), 0) * degrees, seconds);

    /// <param name="degrees">How far the camera turns up (x) and to the right (y), and how far it tilts (z), before it swings back.</param>
    public void Kick(Vector3 degrees, float seconds) => _spring.Push(degrees, seconds);

    internal void Activate(VirtualCamera camera)
    {
        _active.Remove(camera);
        _active.Add(camera);
    }

    internal void Deactivate(VirtualCamera camera) => _active.Remove(camera);

    internal void Step(float time)
    {
        foreach (var camera in _active)
            camera.Step(time);
        var main = Mains.FindLast(camera => camera.Priority == 0);      // main cameras with a higher priority are moved by other code
        if (!main.IsAlive() || Active is not { } active)
            return;
        if (!ReferenceEquals(active, _shown))
        {
            _blendLength = _shown.IsAlive() ? Blends.GetValueOrDefault((_shown.Name, active.Name)) : 0;
            _blendTime = 0;
            _fromPosition = main.Transform.Position;
            _fromRotation = main.Transform.Rotation;
            _fromView = main.FieldOfView;
            _shown = active;
            Activated?.Invoke(active);
        }
        _blendTime += time;
        float part = _blendTime >= _blendLength ? 1 : Ease.InOutSine.At(_blendTime / _blendLength);
        main.Transform.Position = Vector3.Lerp(_fromPosition, active.Transform.Position, part);
        main.Transform.Rotation = Quaternion.Slerp(_fromRotation, active.Transform.Rotation, part);
        main.FieldOfView = Maths.Lerp(_fromView, active.FieldOfView, part);
        main.Far = active.Far;
        main.Transform.Rotation *= _spring.Step(time);
        Settled?.Invoke();
    }

    /// <summary>Returns a random number from −1 to 1. Taking it from <see cref="Dice"/> would change the random numbers of the fight.</summary>
    float Luck()
    {
        _luck = _luck * 747796405 + 2891336453;
        return (_luck >> 8) / 8388608f - 1;
    }
}
