using System.Diagnostics.CodeAnalysis;

namespace Korvel.Vosk;

/// <summary>Draws one model into a small image. All elements that show this model share the image.</summary>
public sealed class RenderObjectCamera : Component
{
    sealed class Known
    {
        public readonly Dictionary<string, RenderObjectCamera> Cameras = [];
        public int Made;
    }

    const int PictureSize = 256;
    const float SecondsOfTurn = 0.4f, Punch = 0.5f;

    /// <summary>Metres between two models, so that each camera sees only one.</summary>
    const float ModelDistance = 50;

    /// <summary>Index of the only layer that the camera draws. Not a mask, in spite of the name.</summary>
    [Authored] int _cullingMask;

    Transform _view = null!;
    Camera _camera = null!;
    Quaternion _startRotation = Quaternion.Identity;
    Tween? _animation;

    public RenderTexture RenderTexture { get; } = new(PictureSize, PictureSize);

    public static bool TryGetExists(string path, [NotNullWhen(true)] out RenderObjectCamera? camera) =>
        Host.Current.Store<Known>().Cameras.TryGetValue(path, out camera) && camera.IsAlive();

    public void Init(string path)
    {
        var known = Host.Current.Store<Known>();
        if (TryGetExists(path, out _))
            throw new ArgumentException($"There is a camera for {path} already: TryGetExists returns it");
        known.Cameras[path] = this;
        Transform.Position += new Vector3(ModelDistance * known.Made++, 0, 0);
        _camera.Layers = 1 << _cullingMask;
        _camera.Target = RenderTexture;
        var model = Assets.Create<SceneObject>(path, _view);
        model.SetLayer(_cullingMask);
        model.Transform.RestoreLocalSettingsToDefault();
        AlignModelToParentCenter(model, _camera, 1);
    }

    /// <summary>Scales a model until its longest side takes this share of the image's height, and moves its center to its parent.</summary>
    public static void AlignModelToParentCenter(SceneObject model, Camera camera, float percent)
    {
        var whole = model.Transform;
        whole.LocalPosition = Vector3.Zero;
        whole.LocalScale = Vector3.One;
        var box = CalculateModelBounds(model.GetComponentsInChildren<Renderer>(), whole.Parent!);
        if (box == Box.Empty)
            return;
        float distance = camera.IsOrthographic ? 1 : Vector3.Distance(camera.Transform.Position, whole.Position);
        float visibleHeight = 2 * camera.HalfSize.Y * distance;
        float scale = visibleHeight * percent / MathF.Max(box.Size.X, MathF.Max(box.Size.Y, box.Size.Z));
        whole.LocalScale = new(scale);
        whole.LocalPosition = -box.Center * scale;
    }

    /// <summary>Returns the smallest box around all these shapes, in the local coordinates of <paramref name="space"/>.</summary>
    public static Box CalculateModelBounds(IEnumerable<Renderer> rends, Transform space)
    {
        var corners =
            from part in rends
            where part.ShapeBox != null
            let shape = part.ShapeBox!.Value
            from x in new[] { shape.Min.X, shape.Max.X }
            from y in new[] { shape.Min.Y, shape.Max.Y }
            from z in new[] { shape.Min.Z, shape.Max.Z }
            select space.ToLocalPoint(part.Transform.ToWorldPoint(new(x, y, z)));
        return corners.Aggregate(Box.Empty, static (box, corner) => box.Including(corner));
    }

    /// <summary>Turns the model to these angles, in degrees.</summary>
    public void SetStartRotation(Vector3 startRotation) => _view.LocalRotation = Maths.FromEuler(startRotation);

    /// <summary>Saves the present rotation. <see cref="RotateView"/> starts from it and returns to it.</summary>
    public void SetupAnimation() => _startRotation = _view.LocalRotation;

    /// <summary>Turns the model around once, and makes it larger for a moment.</summary>
    public void RotateView()
    {
        _animation?.Kill(complete: true);
        _animation = new Sequence()
            .Append(Tweens.Float(0, 360, SecondsOfTurn, angle => _view.LocalRotation = _startRotation * Maths.FromEuler(new(0, angle, 0))))
            .Join(Tweens.PunchScale(_view, Punch, SecondsOfTurn)).OwnedBy(this).Tween;
    }

    protected override void OnCreated() => (_view, _camera) = (Object.GetChild("View").Transform, GetComponent<Camera>()!);
}
