namespace Korvel.Vosk;

/// <summary>Reserves the place of an element that the player has to read in a fight. Elements that can move use it to find a free place.</summary>
public sealed class TakenPlace : Component
{
    const float Margin = 24, Gap = 6;

    /// <summary>Opacity below which a text may be covered.</summary>
    const float Faint = 0.35f;

    /// <summary>All reserved places, the oldest first, and the areas that the present search has to avoid.</summary>
    sealed class Register
    {
        public readonly List<TakenPlace> All = [];
        public readonly List<Rect> Taken = [];
    }

    /// <summary>Of two elements in the same place, the one with the higher rank moves. If they are equal, the newer one does.</summary>
    [Authored] public int Rank;

    /// <summary>Factors that make a move up or down seem longer than one to the side, so that it is chosen less often.</summary>
    [Authored] public float Up = 1.5f, Down = 1.5f;

    /// <summary>The move that the element is still going to make. Everything on this path is reserved, too.</summary>
    public Vector2 NextMove;

    /// <summary>Height above the element that is reserved for something that moves with it.</summary>
    public float HeightAbove;

    static Register Places => Host.Current.Store<Register>();

    bool IsSeen => Object.GetComponent<Label>() is not { } label || label.Color.A > Faint && label.Text.Length > 0;

    /// <summary>The reserved place in canvas units. For a text, only the part that has letters.</summary>
    Rect Area
    {
        get
        {
            var element = (RectTransform)Transform;
            Vector3 middle = element.ToWorldPoint(new(element.Rect.Center, 0)), scale = element.WorldScale;
            var half = (Object.GetComponent<Label>()?.Written ?? element.Size) * new Vector2(scale.X, scale.Y) / 2 + new Vector2(Gap / 2);
            var at = new Vector2(middle.X, middle.Y);
            var low = Vector2.Min(at, at + NextMove) - half;
            var high = Vector2.Max(at, at + NextMove) + half + new Vector2(0, HeightAbove);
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
            bool hasPrecedence = other.Rank < Rank || (other.Rank == Rank && !isLater);
            if (hasPrecedence && other.IsSeen)
                taken.Add(other.Area);
        }
        var area = Area;
        if (IsFree(default))
            return default;

        // A free place begins where a reserved one ends, or at the edge of the screen. So only those moves are tried.
        var edge = UI.Canvas.Size / 2 - new Vector2(Margin);
        List<float> aside = [0, -edge.X - area.X, edge.X - area.Right], up = [0, -edge.Y - area.Y, edge.Y - area.Top];
        foreach (var other in taken)
        {
            aside.AddRange([other.X - area.Right, other.Right - area.X]);
            up.AddRange([other.Y - area.Top, other.Top - area.Y]);
        }
        var moves = aside.SelectMany(x => up.Select(y => new Vector2(x, y)));
        return moves.OrderBy(LengthOf).FirstOrDefault(IsFree);

        float LengthOf(Vector2 way) => MathF.Abs(way.X) + MathF.Max(Up * way.Y, -Down * way.Y);

        bool IsFree(Vector2 way)
        {
            const float Touch = 0.5f;
            var (moved, room) = (area with { X = area.X + way.X, Y = area.Y + way.Y }, UI.Canvas.Size / 2 - new Vector2(Margin - Touch));
            if (moved.X < -room.X || moved.Right > room.X || moved.Y < -room.Y || moved.Top > room.Y)
                return false;
            foreach (var other in taken)
                if (moved.X < other.Right - Touch && other.X < moved.Right - Touch && moved.Y < other.Top - Touch && other.Y < moved.Top - Touch)
                    return false;
            return true;
        }
    }
}
