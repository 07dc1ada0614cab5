namespace Korvel.Engine;

/// <summary>Shows a part of a long list, which the player can scroll. Needs a <see cref="Mask"/> on the same object.</summary>
public sealed class ScrollView : Component, IPointerTarget
{
    const float Friction = 4, Return = 14, Resistance = 0.4f;

    /// <summary>Canvas units for one step of the mouse wheel.</summary>
    const float Step = 140;

    float _speed;
    double _movedAt;
    float? _glidesTo;
    bool _dragging;

    /// <summary>The element that scrolls. It must be anchored to the upper edge of the view, or to the left edge if the view scrolls sideways.</summary>
    [Authored] public RectTransform? Content;

    [Authored] public bool IsSideways;

    /// <summary>How far the content is scrolled, in canvas units.</summary>
    public float Offset
    {
        get => Content.IsAlive() ? Along(Content.AnchoredPosition) : 0;
        set
        {
            if (Content.IsAlive() && Offset != value)
                Content.AnchoredPosition = IsSideways ? Content.AnchoredPosition with { X = -value } : Content.AnchoredPosition with { Y = value };
        }
    }

    public float Longest => Content.IsAlive() ? MathF.Max(0, LengthOf(Content) - LengthOf((RectTransform)Transform)) : 0;

    public bool LetsDragGo => true;

    public bool TakesDrag(Vector2 movement) => Longest > 0 && MathF.Abs(movement.X) > MathF.Abs(movement.Y) == IsSideways;

    /// <summary>Scrolls the content. Returns false if the content is too short to scroll.</summary>
    public bool TakesWheel(float steps)
    {
        if (Longest <= 0)
            return false;
        GlideTo((_glidesTo ?? Offset) + steps * Step);
        return true;
    }

    public void OnPress(Vector2 pixel)
    {
        _dragging = true;
        _speed = 0;
        _glidesTo = null;
    }

    public void OnDrag(Vector2 movement)
    {
        if (GetComponentInParent<Canvas>() is not { } canvas)
            return;
        float units = Along(movement) / canvas.ScaleFactor;
        bool isPastEnd = Offset < 0 || Offset > Longest;
        Offset += units * (isPastEnd ? Resistance : 1);
        _movedAt = Host.Current.Clock.UnscaledTime;
        if (Clock.UnscaledDeltaTime > 0)
            _speed = units / Clock.UnscaledDeltaTime;
    }

    /// <summary>Lets the list keep moving, unless the player stopped his finger before he lifted it.</summary>
    public void OnRelease(Vector2 pixel) => (_dragging, _speed) = (false, Host.Current.Clock.UnscaledTime - _movedAt > 0.06 ? 0 : _speed);

    /// <summary>Scrolls until an element of the content is visible.</summary>
    public void Show(RectTransform element)
    {
        var rect = (RectTransform)Transform;
        var middle = rect.ToLocalPoint(element.ToWorldPoint(new(element.Rect.Center, 0)));
        float distance = -Along(new Vector2(middle.X, middle.Y) - rect.Rect.Center), hidden = MathF.Abs(distance) + (LengthOf(element) - LengthOf(rect)) / 2;
        if (hidden > 0)
            GlideTo(Offset + MathF.Sign(distance) * hidden);
        _speed = 0;
    }

    public void GlideTo(float offset) => (_glidesTo, _speed) = (Math.Clamp(offset, 0, Longest), 0);

    float Along(Vector2 movement) => IsSideways ? -movement.X : movement.Y;

    float LengthOf(RectTransform rect) => IsSideways ? rect.Width : rect.Height;

    protected internal override void OnLateUpdate()
    {
        float time = Clock.UnscaledDeltaTime;
        if (_dragging)
            return;
        if (_glidesTo is { } target)
        {
            Offset = MathF.Abs(target - Offset) < 0.5f ? target : Maths.Lerp(Offset, target, 1 - MathF.Exp(-Return * time));
            if (Offset == target)
                _glidesTo = null;
            return;
        }
        Offset += _speed * time;
        _speed = MathF.Abs(_speed) < 1 ? 0 : _speed * MathF.Exp(-Friction * time);
        float rest = Math.Clamp(Offset, 0, Longest);
        if (rest == Offset)
            return;
        _speed = 0;
        Offset = MathF.Abs(rest - Offset) < 0.5f ? rest : Maths.Lerp(Offset, rest, 1 - MathF.Exp(-Return * time));
    }
}
