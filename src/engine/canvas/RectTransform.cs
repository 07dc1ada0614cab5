// A rectangle of the interface, placed against its parent's: anchors are points of the parent, from 0 to 1; the pivot is the
// element's own point that stands there. Sizes are worked out when somebody asks, so they are right within the same frame.
namespace Korvel.Engine;

public sealed class RectTransform : Transform
{
    Vector2 _anchorMin = new(0.5f), _anchorMax = new(0.5f), _pivot = new(0.5f), _position, _sizeDelta = new(100), _size;
    Vector3 _placed;

    public Vector2 AnchorMin { get => _anchorMin; set { _anchorMin = value; Outdate(); } }

    public Vector2 AnchorMax { get => _anchorMax; set { _anchorMax = value; Outdate(); } }

    public Vector2 Pivot { get => _pivot; set { _pivot = value; Outdate(); } }

    /// <summary>Position of the pivot against the anchors.</summary>
    public Vector2 AnchoredPosition { get => _position; set { _position = value; Outdate(); } }

    /// <summary>The size beyond the distance of the anchors; the size itself where they are one point.</summary>
    public Vector2 SizeDelta { get => _sizeDelta; set { _sizeDelta = value; Outdate(); } }

    /// <summary>From the lower left anchor to the lower left corner.</summary>
    public Vector2 OffsetMin
    {
        get => _position - _sizeDelta * _pivot;
        set
        {
            var max = OffsetMax;
            _sizeDelta = max - value;
            _position = value + _sizeDelta * _pivot;
            Outdate();
        }
    }

    /// <summary>From the upper right anchor to the upper right corner.</summary>
    public Vector2 OffsetMax
    {
        get => _position + _sizeDelta * (Vector2.One - _pivot);
        set
        {
            var min = OffsetMin;
            _sizeDelta = value - min;
            _position = min + _sizeDelta * _pivot;
            Outdate();
        }
    }

    public Vector2 Size
    {
        get { Refresh(); return _size; }
        set { SizeDelta += value - Size; }
    }

    public float Width => Size.X;

    public float Height => Size.Y;

    /// <summary>The rectangle around its own pivot.</summary>
    public Rect Rect => new(-Size.X * _pivot.X, -Size.Y * _pivot.Y, Size.X, Size.Y);

    public override Vector3 LocalPosition
    {
        get { Refresh(); return _placed; }
        set { var way = value - LocalPosition; AnchoredPosition += new Vector2(way.X, way.Y); }
    }

    public bool Contains(Vector3 worldPoint)
    {
        var local = ToLocalPoint(worldPoint);
        return Rect.Contains(new(local.X, local.Y));
    }

    protected override Vector3 Place()
    {
        if (Object.GetComponent<Canvas>() is { } canvas)
        {
            _size = canvas.Size;
            return _placed = Vector3.Zero;
        }
        var above = Parent as RectTransform;
        Vector2 size = above?._size ?? Vector2.Zero, corner = -size * (above?._pivot ?? Vector2.Zero);
        Vector2 low = corner + _anchorMin * size, high = corner + _anchorMax * size;
        _size = high - low + _sizeDelta;
        return _placed = new(low + (high - low) * _pivot + _position, 0);
    }

    protected internal override void ChildrenChanged() => GetComponent<LayoutGroup>()?.Arrange();

    internal override void CopyFrom(Transform template)
    {
        base.CopyFrom(template);
        var from = (RectTransform)template;
        (_anchorMin, _anchorMax, _pivot, _position, _sizeDelta) = (from._anchorMin, from._anchorMax, from._pivot, from._position, from._sizeDelta);
    }
}
