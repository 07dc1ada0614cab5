namespace Korvel.Vosk;

/// <summary>Reserves the place of an element that the player has to read. Elements that can move keep away from reserved places.</summary>
public sealed class TakenPlace : Component
{
    const float Margin = 24, Gap = 6;

    /// <summary>Canvas units by which two areas may overlap, because of rounding.</summary>
    const float Touch = 0.5f;

    /// <summary>Other elements may cover a text whose opacity is this or lower.</summary>
    const float Faint = 0.35f;

    sealed class Register
    {
        /// <summary>All reserved places. The oldest comes first.</summary>
        public readonly List<TakenPlace> All = [];

        /// <summary>The areas that <see cref="FindWayOut"/> has to avoid. Kept between calls, so that the list is allocated only once.</summary>
        public readonly List<Rect> Taken = [];
    }

    /// <summary>Of two elements in the same place, the one with the higher rank moves.</summary>
    [Authored] public int Rank;

    /// <summary>Cost of moving the element up and down. Moving it to the side costs 1, and the element takes the cheapest way.</summary>
    [Authored] public float Up = 1.5f, Down = 1.5f;

    /// <summary>How far the element can move to the side at once, in canvas units.</summary>
    [Authored] public float Aside = float.MaxValue;

    /// <summary>How far the element still has to move, in canvas units. Other elements keep away from its whole path.</summary>
    public Vector2 NextMove;

    /// <summary>Size of another element directly above this one, in canvas units. Its place is reserved, too.</summary>
    public Vector2 Above;

    static Register Places => Host.Current.Store<Register>();

    bool IsSeen
    {
        get
        {
            if (Object.GetComponent<Label>() is not { } label)
                return true;
            return label.Color.A > Faint && label.Text.Length > 0;
        }
    }

    /// <summary>The reserved place in canvas units. For a text, only the part that has letters.</summary>
    Rect Area
    {
        get
        {
            var element = (RectTransform)Transform;
            Vector3 middle = element.ToWorldPoint(new(element.Rect.Center, 0)), scale = element.WorldScale;
            var half = (Object.GetComponent<Label>()?.Written ?? element.Size) * new Vector2(scale.X, scale.Y) / 2 + new Vector2(Gap / 2);
            half.X = MathF.Max(half.X, (Above.X + Gap) / 2);
            var at = new Vector2(middle.X, middle.Y);
            var low = Vector2.Min(at, at + NextMove) - half;
            var high = Vector2.Max(at, at + NextMove) + half + new Vector2(0, Above.Y);
            return new(low.X, low.Y, high.X - low.X, high.Y - low.Y);
        }
    }

    protected override void OnEnabled() => Places.All.Add(this);

    protected override void OnDisabled() => Places.All.Remove(this);

    /// <summary>Returns the shortest move to a free place. Zero if the element need not move, or if there is no free place.</summary>
    public Vector2 FindWayOut()
    {
        var taken = Places.Taken;
        taken.Clear();
        bool isLater = false;
        foreach (var other in Places.All)
        {
            isLater |= other == this;
            bool hasPrecedence = other.Rank == Rank ? !isLater : other.Rank < Rank;
            if (hasPrecedence && other.IsSeen)
                taken.Add(other.Area);
        }
        var area = Area;
        if (IsFree(default))
            return default;

        // The nearest free place always touches a reserved place or the edge of the screen, so the element tries only such places.
        var edge = UI.Canvas.Size / 2 - new Vector2(Margin);
        List<float> aside = [0, -edge.X - area.X, edge.X - area.Right], up = [0, -edge.Y - area.Y, edge.Y - area.Top];
        foreach (var other in taken)
        {
            aside.AddRange([other.X - area.Right, other.Right - area.X]);
            up.AddRange([other.Y - area.Top, other.Top - area.Y]);
        }
        var moves = aside.SelectMany(x => up.Select(y => new Vector2(x, y)));
        return moves.OrderBy(LengthOf).FirstOrDefault(IsFree);

        float LengthOf(Vector2 move) => MathF.Abs(move.X) + MathF.Max(Up * move.Y, -Down * move.Y);

        bool IsFree(Vector2 move)
        {
            var moved = area with { X = area.X + move.X, Y = area.Y + move.Y };
            var room = UI.Canvas.Size / 2 - new Vector2(Margin - Touch);
            bool fitsInWidth = moved.X >= -room.X && moved.Right <= room.X;
            bool fitsInHeight = moved.Y >= -room.Y && moved.Top <= room.Y;
            if (!fitsInWidth || !fitsInHeight || MathF.Abs(move.X) > Aside)
                return false;
            foreach (var other in taken)
                if (Overlap(moved, other))
                    return false;
            return true;
        }

        static bool Overlap(Rect one, Rect other)
        {
            bool inWidth = one.X < other.Right - Touch && other.X < one.Right - Touch;
            bool inHeight = one.Y < other.Top - Touch && other.Y < one.Top - Touch;
            return inWidth && inHeight;
        }
    }
}
