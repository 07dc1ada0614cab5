namespace Korvel.Engine;

public readonly record struct Ray(Vector3 Origin, Vector3 Direction)
{
    public Vector3 At(float distance) => Origin + Direction * distance;

    /// <summary>The distance to a plane ahead, or none.</summary>
    public float? Meet(Vector3 point, Vector3 normal)
    {
        float toward = Vector3.Dot(Direction, normal);
        if (MathF.Abs(toward) < 1e-6f)
            return null;
        float distance = Vector3.Dot(point - Origin, normal) / toward;
        return distance > 0 ? distance : null;
    }
}

/// <summary>What a camera draws into instead of the screen; a <see cref="RawImage"/> shows it. Its ground is see-through.</summary>
/// <param name="file">Of the content: a picture that was made beforehand and that no camera draws.</param>
public sealed class RenderTexture(int width = 256, int height = 256, string file = "")
{
    public string File => file;

    public int Width => width;

    public int Height => height;
}

/// <summary>
/// Screen points count pixels from the lower left corner, viewport points from 0 to 1; z is the distance ahead of the
/// camera. Behind it z is negative, and x and y are mirrored.
/// </summary>
public sealed class Camera : Component
{
    /// <summary>The one that takes the pose of the active virtual camera.</summary>
    [Authored] public bool IsMain;

    /// <summary>
    /// Of several main cameras the highest is seen: one above 0 covers the game, as a loading screen does, and virtual
    /// cameras do not move it.
    /// </summary>
    [Authored] public int Priority;

    /// <summary>Vertical angle of view in degrees.</summary>
    [Authored] public float FieldOfView = 43;
    [Authored] public bool IsOrthographic;
    [Authored] public float OrthographicSize = 5;
    [Authored] public float Near = 0.15f, Far = 420;

    /// <summary>The picture that the camera draws into; without one it draws the screen, if it is the main camera.</summary>
    public RenderTexture? Target { get; set; }

    /// <summary>With a target: a place that it sees instead of the world. It has to be ready, see <see cref="PlaceList.UpcomingPlaces"/>.</summary>
    public Place? Backdrop { get; set; }

    /// <summary>The layers that the camera draws, a bit each.</summary>
    [Authored] public int Layers = -1;

    /// <summary>The camera draws neither it nor what hangs below it.</summary>
    public Transform? Unseen { get; set; }

    /// <summary>Sees warmth: outlines show through it also while they are hidden from everybody else.</summary>
    [Authored] public bool IsThermal;

    /// <summary>The game's view of the world; none before its rig stands.</summary>
    public static Camera? Main => Host.Current.Store<CameraDirector>().Main;

    public float Aspect => Target is { } target ? (float)target.Width / target.Height
        : Host.Current.ScreenSize.X / Host.Current.ScreenSize.Y;

    /// <summary>Half of what is seen at one unit ahead; of an orthographic camera, at any distance.</summary>
    public Vector2 HalfSize
    {
        get
        {
            float height = IsOrthographic ? OrthographicSize : MathF.Tan(FieldOfView * Maths.DegreesToRadians / 2);
            return new(height * Aspect, height);
        }
    }

    public Vector3 WorldToViewport(Vector3 point)
    {
        var local = Vector3.Transform(point - Transform.Position, Quaternion.Inverse(Transform.Rotation));
        var half = HalfSizeAt(local.Z);
        return new(0.5f + local.X / half.X / 2, 0.5f + local.Y / half.Y / 2, local.Z);
    }

    public Vector3 WorldToScreen(Vector3 point) => WorldToViewport(point) * new Vector3(Host.Current.ScreenSize, 1);

    /// <summary>The point at so many units ahead of the camera.</summary>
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
        if (IsMain)
            director.Mains.Add(this);
    }

    protected internal override void OnDisabled() => Host.Current.Store<CameraDirector>().Cameras.Remove(this);

    protected internal override void OnDestroyed() => Host.Current.Store<CameraDirector>().Mains.Remove(this);

    Vector2 HalfSizeAt(float depth) => IsOrthographic ? HalfSize : HalfSize * (depth == 0 ? 1e-6f : depth);
}

/// <summary>
/// A view that the main camera can take. It takes part while its object is active; the one that became active last counts.
/// </summary>
public sealed class VirtualCamera : Component
{
    [Authored] public Transform? Follow;
    [Authored] public Transform? LookAt;
    [Authored] public float FieldOfView = 43;
    [Authored] public float Far = 420;

    /// <summary>Whether it also turns like what it follows.</summary>
    [Authored] public bool TakesRotation = true;

    /// <summary>Seconds that it lags behind what it follows; 0 is stuck to it.</summary>
    [Authored] public float Damping;

    /// <summary>Distance behind what the camera follows.</summary>
    [Authored] public float Distance;

    /// <summary>Where the camera stands whatever its target does: it only looks at that.</summary>
    public Vector3? Seat { get; set; }

    bool _jumps = true;

    /// <summary>Lets the next update jump to where it belongs, without damping.</summary>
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
        if (LookAt.IsAlive() && (Seat != null || !ReferenceEquals(LookAt, Follow)))
            Transform.LookAt(LookAt.Position);
        _jumps = false;
    }
}

/// <summary>Moves the main camera to the active virtual one: by a cut, or by a blend where the table names one.</summary>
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

    /// <summary>All cameras that are switched on.</summary>
    public List<Camera> Cameras { get; } = [];

    /// <summary>Seconds of a blend by the names of both cameras' objects; it lasts for the process.</summary>
    public Dictionary<(string From, string To), float> Blends { get; } = [];

    public VirtualCamera? Active => _active.Count > 0 ? _active[^1] : null;

    /// <summary>Length of the running blend; 0 when none runs.</summary>
    public float RunningBlend => _blendTime < _blendLength ? _blendLength : 0;

    public event Action<VirtualCamera>? Activated;

    /// <summary>Raised in each frame when the view stands as it will be drawn.</summary>
    public event Action? Settled;

    /// <summary>The view jumps up by so many degrees, a little aside by chance, and comes back.</summary>
    public void Kick(float degrees, float seconds = 0.15f) => Kick(new Vector3(1, 0.37f * Luck(), 0) * degrees, seconds);

    /// <param name="degrees">Up, to the right, and rolled.</param>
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
        var main = Mains.FindLast(camera => camera.Priority == 0);
        if (!main.IsAlive() || Active is not { } active)
            return;
        if (!ReferenceEquals(active, _shown))
        {
            _blendLength = _shown.IsAlive() ? Blends.GetValueOrDefault((_shown.Name, active.Name)) : 0;
            (_blendTime, _fromPosition, _fromRotation, _fromView) =
                (0, main.Transform.Position, main.Transform.Rotation, main.FieldOfView);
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

    /// <summary>Draws a number from −1 to 1. The game's own chance is not touched by what is only seen.</summary>
    float Luck()
    {
        _luck = _luck * 747796405 + 2891336453;
        return (_luck >> 8) / 8388608f - 1;
    }
}
