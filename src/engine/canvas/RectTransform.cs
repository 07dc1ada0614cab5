// A rectangle of the interface, placed against its parent's: anchors are points of the parent, from 0 to 1; the pivot is the
// element's own point that stands there. Sizes are worked out when somebody asks, so they are right within the same frame.
namespace Korvel.Engine;

public sealed class RectTransform : Transform
{
    RectLayout _layout = new(new(0.5f), new(0.5f), new(0.5f), Vector2.Zero, new(100));

    /// <summary>The layout on the other shape of screens, for an element that has one of its own there.</summary>
    RectLayout? _other;

    bool _isWide;
    Vector2 _size;
    Vector3 _found;

    public Vector2 AnchorMin { get => Now.AnchorMin; set { Now.AnchorMin = value; Outdate(); } }

    public Vector2 AnchorMax { get => Now.AnchorMax; set { Now.AnchorMax = value; Outdate(); } }

    public Vector2 Pivot { get => Now.Pivot; set { Now.Pivot = value; Outdate(); } }

    /// <summary>Position of the pivot against the anchors.</summary>
    public Vector2 AnchoredPosition { get => Now.Position; set { Now.Position = value; Outdate(); } }

    /// <summary>The size beyond the distance of the anchors; the size itself where they are one point.</summary>
    public Vector2 SizeDelta { get => Now.SizeDelta; set { Now.SizeDelta = value; Outdate(); } }

    /// <summary>From the lower left anchor to the lower left corner.</summary>
    public Vector2 OffsetMin { get => Now.OffsetMin; set { Now.SetOffsets(value, Now.OffsetMax); Outdate(); } }

    /// <summary>From the upper right anchor to the upper right corner.</summary>
    public Vector2 OffsetMax { get => Now.OffsetMax; set { Now.SetOffsets(Now.OffsetMin, value); Outdate(); } }

    public Vector2 Size
    {
        get { Refresh(); return _size; }
        set { SizeDelta += value - Size; }
    }

    public float Width => Size.X;

    public float Height => Size.Y;

    /// <summary>The rectangle around its own pivot.</summary>
    public Rect Rect => new(-Size.X * Pivot.X, -Size.Y * Pivot.Y, Size.X, Size.Y);

    public override Vector3 LocalPosition
    {
        get { Refresh(); return _found; }
        set { var way = value - LocalPosition; AnchoredPosition += new Vector2(way.X, way.Y); }
    }

    /// <summary>How it stands on an upright screen.</summary>
    internal RectLayout Upright
    {
        get => _isWide ? _other!.Value : _layout;
        set
        {
            if (_isWide)
                _other = value;
            else
                _layout = value;
            Outdate();
        }
    }

    /// <summary>How it stands on a screen that is wider than high; none stands as on an upright one.</summary>
    internal RectLayout? Wide
    {
        get => _isWide ? _layout : _other;
        set
        {
            if (_isWide)
                _layout = value!.Value;
            else
                _other = value;
            Outdate();
        }
    }

    /// <summary>The layout for the screen as it is. The two are exchanged as soon as somebody asks after the screen was turned.</summary>
    ref RectLayout Now
    {
        get
        {
            if (_other is { } other && _isWide != Canvas.IsWide)
            {
                LocalScale *= other.Scale / _layout.Scale;
                (_layout, _other, _isWide) = (other, _layout, !_isWide);
                Outdate();
            }
            return ref _layout;
        }
    }

    public bool Contains(Vector3 worldPoint)
    {
        var local = ToLocalPoint(worldPoint);
        return WorldScale is not ({ X: 0 } or { Y: 0 }) && Rect.Contains(new(local.X, local.Y));
    }

    protected override Vector3 FindLocalPosition()
    {
        if (Object.GetComponent<Canvas>() is { } canvas)
        {
            _size = canvas.Size;
            return _found = Vector3.Zero;
        }
        var above = Parent as RectTransform;
        var layout = Now;
        Vector2 size = above?._size ?? Vector2.Zero, corner = -size * (above?._layout.Pivot ?? Vector2.Zero);
        Vector2 low = corner + layout.AnchorMin * size, high = corner + layout.AnchorMax * size;
        _size = (high - low) / layout.Scale + layout.SizeDelta;
        return _found = new(low + (high - low) * layout.Pivot + layout.Position, 0);
    }

    protected internal override void ChildrenChanged() => GetComponent<LayoutGroup>()?.Arrange();

    internal override void CopyFrom(Transform template)
    {
        base.CopyFrom(template);
        var from = (RectTransform)template;
        (_layout, _other, _isWide) = (from._layout, from._other, from._isWide);
    }
}

/// <summary>How a rectangle stands against its parent's.</summary>
struct RectLayout(Vector2 anchorMin, Vector2 anchorMax, Vector2 pivot, Vector2 position, Vector2 sizeDelta)
{
    public Vector2 AnchorMin = anchorMin, AnchorMax = anchorMax, Pivot = pivot, Position = position, SizeDelta = sizeDelta;

    /// <summary>Of a whole part of a window that would not fit otherwise. What is stretched still covers its area.</summary>
    public float Scale = 1;

    public readonly Vector2 OffsetMin => Position - SizeDelta * Pivot;

    public readonly Vector2 OffsetMax => Position + SizeDelta * (Vector2.One - Pivot);

    public void SetOffsets(Vector2 min, Vector2 max) => (SizeDelta, Position) = (max - min, min + (max - min) * Pivot);
}
