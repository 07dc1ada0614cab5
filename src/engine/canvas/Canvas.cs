// The area on which windows are drawn. It has at least 1080 x 1920 units, or 2080 x 1170 on a screen
// that is wider than high. Its middle is the point (0, 0). Later elements in the tree are drawn on top.
namespace Korvel.Engine;

public sealed class Canvas : Component
{
    static readonly Vector2 Upright = new(1080, 1920), Lying = new(2080, 1170);

    Vector2 _size;

    [Authored] public float PlaneDistance = 1;
    [Authored] public int SortingOrder;

    /// <summary>Whether this canvas hides all canvases with a lower <see cref="SortingOrder"/>.</summary>
    [Authored] public bool HidesOthers;

    /// <summary>Canvas units per metre, for a canvas in the world such as a health bar. 0 for a canvas that fills the screen.</summary>
    [Authored] public float UnitsInMetre;

    [Authored] public Camera? Camera;

    public static bool IsWide => Host.Current.ScreenSize.X > Host.Current.ScreenSize.Y;

    /// <summary>Pixels per canvas unit.</summary>
    public float ScaleFactor
    {
        get
        {
            var smallest = IsWide ? Lying : Upright;
            return MathF.Min(Host.Current.ScreenSize.X / smallest.X, Host.Current.ScreenSize.Y / smallest.Y);
        }
    }

    public Vector2 Size => Host.Current.ScreenSize / ScaleFactor;

    /// <summary>Converts a pixel, counted from the lower left corner of the screen, into a position on the canvas.</summary>
    public Vector3 FromScreen(Vector2 pixel) => new((pixel - Host.Current.ScreenSize / 2) / ScaleFactor, 0);

    /// <summary>Converts a viewport point (0 to 1) into a position on the canvas.</summary>
    public Vector3 FromViewport(Vector3 point) => new((point.X - 0.5f) * Size.X, (point.Y - 0.5f) * Size.Y, 0);

    public Vector2 ToScreen(Vector3 point) => new Vector2(point.X, point.Y) * ScaleFactor + Host.Current.ScreenSize / 2;

    protected internal override void OnEnabled() => Host.Current.Store<ActiveList<Canvas>>().Items.Add(this);

    protected internal override void OnDisabled() => Host.Current.Store<ActiveList<Canvas>>().Items.Remove(this);

    /// <summary>Arranges the elements again if the size of the screen has changed.</summary>
    protected internal override void OnUpdate()
    {
        if (_size == Size)
            return;
        _size = Size;
        Transform.Outdate();
        foreach (var group in Object.GetComponentsInChildren<LayoutGroup>())
            group.Arrange();
    }

    /// <summary>Prevents a health bar from turning with the enemy below it.</summary>
    protected internal override void OnLateUpdate()
    {
        if (UnitsInMetre > 0)
            Transform.Rotation = Quaternion.Identity;
    }

    public void Draw(ICanvasPainter painter)
    {
        if (UnitsInMetre > 0)
        {
            DrawInWorld(painter);
            return;
        }
        Draw(Transform, painter, 1);
    }

    void DrawInWorld(ICanvasPainter painter)
    {
        if (Engine.Camera.Main is not { } camera)
            return;
        var seen = camera.WorldToViewport(Transform.Position);
        if (seen.Z <= camera.Near)
            return;
        float scale = Size.Y / (2 * camera.HalfSize.Y * seen.Z) / UnitsInMetre;
        painter.BeginMove(FromViewport(seen) - Transform.Position with { Z = 0 }, scale, Transform.Position);
        for (int i = 0; i < Transform.ChildCount; i++)
            if (Transform.GetChild(i) is RectTransform { Object.ActiveSelf: true } child)
                Draw(child, painter, 1);
        painter.EndMove();
    }

    static void Draw(Transform at, ICanvasPainter painter, float strength)
    {
        var subject = at.Object;
        var components = subject.ComponentList;
        Appearance? appearance = null;
        bool clips = false;
        foreach (var component in components)
            if (component is CanvasGroup { Enabled: true } group)
                strength = group.IgnoresParents ? group.Alpha : strength * group.Alpha;
            else if (component is Appearance { Enabled: true } found)
                appearance = found;
            else if (component is Mask { Enabled: true })
                clips = true;
        if (strength <= 0.003f && !HasOwnStrength(at))
            return;

        var rect = (RectTransform)at;
        if (clips)
            painter.BeginClip(rect);
        float shown = strength * (appearance?.Strength ?? 1);
        var moved = appearance?.Moved ?? Vector3.Zero;
        if (moved != Vector3.Zero || appearance is { Scale: not 1 })
            painter.BeginMove(moved, appearance!.Scale, at.Position);
        foreach (var component in components)
            if (component is Graphic { Enabled: true } graphic)
            {
                painter.Matrix = MatrixOf(rect);
                painter.Strength = shown * (1 - 0.4f * (graphic.PressedWith?.Pressed ?? 0));
                graphic.Draw(painter, rect.Size);
            }
        for (int i = 0; i < at.ChildCount; i++)
            if (at.GetChild(i) is RectTransform { Object.ActiveSelf: true } child)
                Draw(child, painter, shown);
        if (moved != Vector3.Zero || appearance is { Scale: not 1 })
            painter.EndMove();
        if (clips)
            painter.EndClip();
    }

    /// <summary>Whether any child has its own opacity, and stays visible when its parents are transparent.</summary>
    static bool HasOwnStrength(Transform at)
    {
        for (int i = 0; i < at.ChildCount; i++)
        {
            var child = at.GetChild(i);
            if (!child.Object.ActiveSelf)
                continue;
            if (child.GetComponent<CanvasGroup>() is { IgnoresParents: true } || HasOwnStrength(child))
                return true;
        }
        return false;
    }

    /// <summary>Returns the value of <see cref="ICanvasPainter.Matrix"/> for an element.</summary>
    static Matrix3x2 MatrixOf(RectTransform rect)
    {
        var (position, scale) = (rect.Position, rect.WorldScale);
        float turn = rect.Rotation.Z == 0 ? 0 : Maths.ToEuler(rect.Rotation).Z * Maths.DegreesToRadians;
        var corner = new Vector2(-rect.Pivot.X, rect.Pivot.Y - 1) * rect.Size;
        return Matrix3x2.CreateTranslation(corner) * Matrix3x2.CreateScale(scale.X, scale.Y)
            * Matrix3x2.CreateRotation(-turn) * Matrix3x2.CreateTranslation(position.X, -position.Y);
    }
}

/// <summary>Settings for an element and everything that it contains.</summary>
public sealed class CanvasGroup : Component
{
    [Authored] public float Alpha = 1;
    [Authored] public bool Interactable = true;
    [Authored] public bool BlocksPointer = true;

    [Authored] public bool IgnoresParents;
}

/// <summary>Hides the parts of an element's children that are outside its rectangle.</summary>
public sealed class Mask : Component;

/// <summary>Makes an element rise, fade in or pop up when it becomes active.</summary>
public sealed class Appearance : Component
{
    double _since;

    [Authored] public float Rise = 40, Seconds = 0.18f, Delay;

    /// <summary>Size of the element at the start of its animation. 1 is its normal size.</summary>
    [Authored] public float From = 1;

    internal float Strength => Part;

    internal Vector3 Moved => Part >= 1 ? Vector3.Zero : new(0, -Rise * (1 - Ease.OutCubic.At(Part)), 0);

    internal float Scale => Part >= 1 || From == 1 ? 1 : From + (1 - From) * Ease.OutBack.At(Part);

    float Part => Maths.Clamp01((float)(Host.Current.Clock.UnscaledTime - _since - Delay) / Seconds);

    protected internal override void OnEnabled() => Restart();

    public void Restart() => _since = Host.Current.Clock.UnscaledTime;
}
