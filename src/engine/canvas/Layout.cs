namespace Korvel.Engine;

/// <summary>Arranges its active children each time that one is added, removed, shown or hidden.</summary>
public abstract class LayoutGroup : Component
{
    [Authored] public Vector2 Spacing;

    /// <summary>Free space around the children, in canvas units.</summary>
    [Authored] public float MarginLeft, MarginBottom, MarginRight, MarginTop;

    /// <summary>Whether the element changes its size to that of its children.</summary>
    [Authored] public bool FitsContent;

    bool _arranging;

    public void Arrange()
    {
        if (_arranging || Transform is not RectTransform rect)
            return;
        _arranging = true;
        var children = new List<RectTransform>();
        foreach (var child in rect)
            if (child is RectTransform { Object.ActiveSelf: true, Object.IsBeingDestroyed: false } active)
                children.Add(active);
        var needed = Arrange(rect, children) + new Vector2(MarginLeft + MarginRight, MarginBottom + MarginTop);
        if (FitsContent)
            Fit(rect, needed);
        _arranging = false;
    }

    protected internal override void OnEnabled() => Arrange();

    protected abstract Vector2 Arrange(RectTransform rect, List<RectTransform> children);

    protected abstract void Fit(RectTransform rect, Vector2 needed);

    /// <summary>Moves the upper left corner of a child to (x, y). (0, 0) is the upper left corner of the group, and y points down.</summary>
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

    /// <summary>Whether children become smaller if they do not fit into a row.</summary>
    [Authored] public bool Shrinks;

    /// <summary>Largest number of rows if <see cref="Shrinks"/> is true.</summary>
    [Authored] public int MostRows = 1;

    /// <summary>Whether a column becomes a row on a screen that is wider than high.</summary>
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
        float width = rect.Width - MarginLeft - MarginRight, row = length, scale = MathF.Min(1, width / MathF.Max(length, 1));
        int inRow = children.Count;
        for (int rows = 2; rows <= MostRows; rows++)
        {
            int fewer = (children.Count + rows - 1) / rows;
            float shorter = (length + Spacing.X) * fewer / children.Count - Spacing.X;
            float larger = MathF.Min(width / shorter, rect.Height / (rows * (thickness + Spacing.Y) - Spacing.Y));
            if (larger > scale)
            {
                inRow = fewer;
                row = shorter;
                scale = larger;
            }
        }
        float at = 0, top = MarginTop + (row == length ? thickness * (1 - scale) / 2 : 0);
        for (int i = 0; i < children.Count; i++)
        {
            if (i % inRow == 0)
                (at, top) = (MarginLeft + (width - row * scale) * (int)Alignment / 2, i == 0 ? top : top + (thickness + Spacing.Y) * scale);
            children[i].LocalScale = new(scale);
            Put(children[i], at, top, scale);
            at += (children[i].SizeDelta.X + Spacing.X) * scale;
        }
        return new(row * scale, thickness);
    }

    protected override void Fit(RectTransform rect, Vector2 needed) =>
        rect.Size = Vertical ? rect.Size with { Y = needed.Y } : rect.Size with { X = needed.X };
}

public sealed class GridLayout : LayoutGroup
{
    [Authored] public int Columns = 4;
    [Authored] public Vector2 CellSize = new(132, 124);

    /// <summary>Horizontal position of a row that is not as wide as the element.</summary>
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
