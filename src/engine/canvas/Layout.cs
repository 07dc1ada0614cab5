namespace Korvel.Engine;

/// <summary>Places the active children; at once when one comes, goes or changes, so that sizes can be read right away.</summary>
public abstract class LayoutGroup : Component
{
    [Authored] public Vector2 Spacing;

    /// <summary>Free room at the left, bottom, right and top.</summary>
    [Authored] public float MarginLeft, MarginBottom, MarginRight, MarginTop;

    /// <summary>Grows the element to what its children need.</summary>
    [Authored] public bool FitsContent;

    bool _arranging;

    public void Arrange()
    {
        if (_arranging || Transform is not RectTransform rect)
            return;
        _arranging = true;
        var children = new List<RectTransform>();
        foreach (var child in rect)
            if (child is RectTransform { Object.ActiveSelf: true, Object.IsLeaving: false } active)
                children.Add(active);
        var needed = Arrange(rect, children) + new Vector2(MarginLeft + MarginRight, MarginBottom + MarginTop);
        if (FitsContent)
            Fit(rect, needed);
        _arranging = false;
    }

    protected internal override void OnEnabled() => Arrange();

    protected abstract Vector2 Arrange(RectTransform rect, List<RectTransform> children);

    protected abstract void Fit(RectTransform rect, Vector2 needed);

    /// <summary>Places a child by its upper left corner, from that of the group.</summary>
    protected static void Put(RectTransform child, float x, float y, float scale = 1)
    {
        child.AnchorMin = child.AnchorMax = new(0, 1);
        child.AnchoredPosition = new(x + child.Pivot.X * child.SizeDelta.X * scale, -y - (1 - child.Pivot.Y) * child.SizeDelta.Y * scale);
    }
}

public enum Alignment { Start, Middle, End }

public sealed class RowLayout : LayoutGroup
{
    [Authored] public bool Vertical;
    [Authored] public Alignment Alignment = Alignment.Start;

    /// <summary>Makes the children smaller when they would not fit side by side.</summary>
    [Authored] public bool Shrinks;

    /// <summary>A column that becomes a row on a screen that is wider than high.</summary>
    [Authored] public bool TurnsWhenWide;

    protected override Vector2 Arrange(RectTransform rect, List<RectTransform> children)
    {
        bool isVertical = Vertical && !(TurnsWhenWide && Canvas.IsWide);
        float spacing = isVertical ? Spacing.Y : Spacing.X, length = -spacing, thickness = 0;
        foreach (var child in children)
        {
            length += (isVertical ? child.SizeDelta.Y : child.SizeDelta.X) + spacing;
            thickness = MathF.Max(thickness, isVertical ? child.SizeDelta.X : child.SizeDelta.Y);
            if (TurnsWhenWide)
                child.LocalScale = Vector3.One;
        }
        length = MathF.Max(length, 0);
        if (Shrinks && !isVertical)
            return ArrangeSmaller(rect, children, length, thickness);
        float free = (isVertical ? rect.Height - MarginTop - MarginBottom : rect.Width - MarginLeft - MarginRight) - length;
        float at = (isVertical ? MarginTop : MarginLeft) + (FitsContent ? 0 : free * (int)Alignment / 2);
        foreach (var child in children)
        {
            if (isVertical)
                Put(child, MarginLeft, at);
            else
                Put(child, at, MarginTop);
            at += (isVertical ? child.SizeDelta.Y : child.SizeDelta.X) + spacing;
        }
        return isVertical ? new(thickness, length) : new(length, thickness);
    }

    Vector2 ArrangeSmaller(RectTransform rect, List<RectTransform> children, float length, float thickness)
    {
        float scale = MathF.Min(1, (rect.Width - MarginLeft - MarginRight) / MathF.Max(length, 1));
        float at = MarginLeft + (rect.Width - MarginLeft - MarginRight - length * scale) * (int)Alignment / 2;
        foreach (var child in children)
        {
            child.LocalScale = new(scale);
            Put(child, at, MarginTop + thickness * (1 - scale) / 2, scale);
            at += (child.SizeDelta.X + Spacing.X) * scale;
        }
        return new(length * scale, thickness);
    }

    protected override void Fit(RectTransform rect, Vector2 needed) =>
        rect.Size = Vertical ? rect.Size with { Y = needed.Y } : rect.Size with { X = needed.X };
}

public sealed class GridLayout : LayoutGroup
{
    [Authored] public int Columns = 4;
    [Authored] public Vector2 CellSize = new(132, 124);

    /// <summary>Height of each row.</summary>
    [Authored] public Alignment Alignment = Alignment.Start;

    protected override Vector2 Arrange(RectTransform rect, List<RectTransform> children)
    {
        for (int i = 0; i < children.Count; i++)
        {
            children[i].SizeDelta = CellSize;
            int inRow = Math.Min(Columns, children.Count - i / Columns * Columns);
            float free = rect.Width - MarginLeft - MarginRight - inRow * (CellSize.X + Spacing.X) + Spacing.X;
            Put(children[i], MarginLeft + free * (int)Alignment / 2 + i % Columns * (CellSize.X + Spacing.X), MarginTop + i / Columns * (CellSize.Y + Spacing.Y));
        }
        int rows = (children.Count + Columns - 1) / Columns;
        return new(Columns * (CellSize.X + Spacing.X) - Spacing.X, rows * (CellSize.Y + Spacing.Y) - Spacing.Y);
    }

    protected override void Fit(RectTransform rect, Vector2 needed) => rect.Size = rect.Size with { Y = needed.Y };
}
