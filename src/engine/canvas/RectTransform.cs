// The rectangle of an element on a canvas. The anchors are points of its parent, and the pivot is a point of the element itself:
// (0, 0) is the lower left corner, (1, 1) the upper right one. If the parent changes its size, the element moves with the anchors.
namespace Korvel.Engine;

public sealed class RectTransform : Transform
{
    RectLayout _layout = new(new(0.5f), new(0.5f), new(0.5f), Vector2.Zero, new(100));

    /// <summary>The layout to use after the screen is turned. Null if the element has only one layout.</summary>
    RectLayout? _other;

    bool _isWide;
    Vector2 _size;
    Vector3 _found;

    public Vector2 AnchorMin { get => Now.AnchorMin; set { Now.AnchorMin = value; Outdate(); } }

    public Vector2 AnchorMax { get => Now.AnchorMax; set { Now.AnchorMax = value; Outdate(); } }

    public Vector2 Pivot { get => Now.Pivot; set { Now.Pivot = value; Outdate(); } }

    /// <summary>Position of the pivot, relative to the anchors.</summary>
    public Vector2 AnchoredPosition { get => Now.Position; set { Now.Position = value; Outdate(); } }

    /// <summary>The size minus the distance between the anchors. If the anchors are the same point, this is the size itself.</summary>
    public Vector2 SizeDelta { get => Now.SizeDelta; set { Now.SizeDelta = value; Outdate(); } }

    /// <summary>The lower left corner of the element, relative to the lower left anchor.</summary>
    public Vector2 OffsetMin { get => Now.OffsetMin; set { Now.SetOffsets(value, Now.OffsetMax); Outdate(); } }

    /// <summary>The upper right corner of the element, relative to the upper right anchor.</summary>
    public Vector2 OffsetMax { get => Now.OffsetMax; set { Now.SetOffsets(Now.OffsetMin, value); Outdate(); } }

    public Vector2 Size
    {
        get { Refresh(); return _size; }
        set { SizeDelta += value - Size; }
    }

    public float Width => Size.X;

    public float Height => Size.Y;

    public Rect Rect => new(-Size.X * Pivot.X, -Size.Y * Pivot.Y, Size.X, Size.Y);

    public override Vector3 LocalPosition
    {
        get { Refresh(); return _found; }
        set { var change = value - LocalPosition; AnchoredPosition += new Vector2(change.X, change.Y); }
    }

    /// <summary>The layout for a screen that is higher than wide.</summary>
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

    /// <summary>The layout for a screen that is wider than high. Null to use <see cref="Upright"/> there, too.</summary>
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

    /// <summary>The layout for the current screen. Swaps _layout and _other if the screen was turned since the last call.</summary>
    ref RectLayout Now
    {
        get
        {
            if (_other is { } other && _isWide != Canvas.IsWide)
            {
                LocalScale *= other.Scale / _layout.Scale;
                _other = _layout;
                _layout = other;
                _isWide = !_isWide;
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
        _layout = from._layout;
        _other = from._other;
        _isWide = from._isWide;
    }
}

struct RectLayout(Vector2 anchorMin, Vector2 anchorMax, Vector2 pivot, Vector2 position, Vector2 sizeDelta)
{
    public Vector2 AnchorMin = anchorMin, AnchorMax = anchorMax, Pivot = pivot, Position = position, SizeDelta = sizeDelta;

    /// <summary>Factor for the size of the element and its content. If the element is as large as its parent, only the content changes.</summary>
    public float Scale = 1;

    public readonly Vector2 OffsetMin => Position - SizeDelta * Pivot;

    public readonly Vector2 OffsetMax => Position + SizeDelta * (Vector2.One - Pivot);

    public void SetOffsets(Vector2 min, Vector2 max) => (SizeDelta, Position) = (max - min, min + (max - min) * Pivot);
}
