namespace Korvel.Engine;

/// <summary>
/// Shows a part of something higher, or wider, than itself, dragged by the finger or turned by a wheel. It goes on for a while when it
/// is let go, and comes back when it was drawn past its end. Put a <see cref="Mask"/> beside it.
/// </summary>
public sealed class ScrollView : Component, IPointerTarget
{
    const float Friction = 4, Return = 14, Resistance = 0.4f;

    /// <summary>Units of a wheel's step.</summary>
    const float Step = 140;

    float _speed;
    double _movedAt;
    float? _glidesTo;
    bool _dragging;

    /// <summary>Hangs from the upper edge of this element, or from the left one.</summary>
    [Authored] public RectTransform? Content;

    /// <summary>Drawn to the left in place of up.</summary>
    [Authored] public bool IsSideways;

    /// <summary>How far the content is drawn, in units.</summary>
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

    public bool TakesDrag(Vector2 way) => Longest > 0 && MathF.Abs(way.X) > MathF.Abs(way.Y) == IsSideways;

    /// <summary>Steps that come while it still glides add up.</summary>
    public bool TakesWheel(float steps)
    {
        if (Longest <= 0)
            return false;
        GlideTo((_glidesTo ?? Offset) + steps * Step);
        return true;
    }

    public void OnPress(Vector2 pixel) => (_dragging, _speed, _glidesTo) = (true, 0, null);

    public void OnDrag(Vector2 way)
    {
        if (GetComponentInParent<Canvas>() is not { } canvas)
            return;
        float units = Along(way) / canvas.ScaleFactor;
        bool isPastEnd = Offset < 0 || Offset > Longest;
        Offset += units * (isPastEnd ? Resistance : 1);
        _movedAt = Host.Current.Clock.UnscaledTime;
        if (Clock.UnscaledDeltaTime > 0)
            _speed = units / Clock.UnscaledDeltaTime;
    }

    /// <summary>A finger that rested before it was lifted throws nothing.</summary>
    public void OnRelease(Vector2 pixel) => (_dragging, _speed) = (false, Host.Current.Clock.UnscaledTime - _movedAt > 0.06 ? 0 : _speed);

    /// <summary>Brings an element of the content into sight. It glides there; a touch ends that.</summary>
    public void Show(RectTransform element)
    {
        var rect = (RectTransform)Transform;
        var middle = rect.ToLocalPoint(element.ToWorldPoint(new(element.Rect.Center, 0)));
        float way = -Along(new Vector2(middle.X, middle.Y) - rect.Rect.Center), hidden = MathF.Abs(way) + (LengthOf(element) - LengthOf(rect)) / 2;
        if (hidden > 0)
            GlideTo(Offset + MathF.Sign(way) * hidden);
        _speed = 0;
    }

    /// <summary>Glides to an offset, at most to one of the ends.</summary>
    public void GlideTo(float offset) => (_glidesTo, _speed) = (Math.Clamp(offset, 0, Longest), 0);

    float Along(Vector2 way) => IsSideways ? -way.X : way.Y;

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
