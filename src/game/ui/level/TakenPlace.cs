namespace Korvel.Vosk;

/// <summary>
/// A place on the screen that something to be read in a fight has for itself. Templates give it to whatever is written there. What can
/// move asks for the way to a free place, and so nobody has to know who else is shown.
/// </summary>
public sealed class TakenPlace : Component
{
    const float Margin = 24, Gap = 6;

    /// <summary>What is fainter can be written over.</summary>
    const float Faint = 0.35f;

    /// <summary>All of them in the order in which they came, and a list to work with.</summary>
    sealed class Register
    {
        public readonly List<TakenPlace> All = [];
        public readonly List<Rect> Taken = [];
    }

    /// <summary>Whoever has a higher one gives way; of two with the same one, who came later.</summary>
    [Authored] public int Rank;

    /// <summary>How much further than aside a way up or down seems.</summary>
    [Authored] public float Up = 1.5f, Down = 1.5f;

    /// <summary>The way that it will still go. What lies there is in its way already now.</summary>
    public Vector2 Ahead;

    /// <summary>So much above it is taken by something that goes with it.</summary>
    public float Crown;

    static Register Places => Host.Current.Store<Register>();

    bool IsSeen => Object.GetComponent<Label>() is not { } label || label.Color.A > Faint && label.Text.Length > 0;

    /// <summary>On the canvas. Of a text it is only what is written.</summary>
    Rect Area
    {
        get
        {
            var element = (RectTransform)Transform;
            Vector3 middle = element.ToWorldPoint(new(element.Rect.Center, 0)), scale = element.WorldScale;
            var half = (Object.GetComponent<Label>()?.Written ?? element.Size) * new Vector2(scale.X, scale.Y) / 2 + new Vector2(Gap / 2);
            Vector2 at = new(middle.X, middle.Y), low = Vector2.Min(at, at + Ahead) - half, high = Vector2.Max(at, at + Ahead) + half + new Vector2(0, Crown);
            return new(low.X, low.Y, high.X - low.X, high.Y - low.Y);
        }
    }

    protected override void OnEnabled() => Places.All.Add(this);

    protected override void OnDisabled() => Places.All.Remove(this);

    /// <summary>The shortest way to where nobody is who goes before it; none where there is no room at all.</summary>
    public Vector2 FindWayOut()
    {
        var taken = Places.Taken;
        taken.Clear();
        bool isLater = false;
        foreach (var other in Places.All)
        {
            isLater |= other == this;
            if (other.IsSeen && (other.Rank < Rank || other.Rank == Rank && !isLater))
                taken.Add(other.Area);
        }
        var area = Area;
        if (IsFree(default))
            return default;

        // A free place begins where another one ends, or at an edge of the screen: only those are tried.
        var edge = UI.Canvas.Size / 2 - new Vector2(Margin);
        List<float> aside = [0, -edge.X - area.X, edge.X - area.Right], up = [0, -edge.Y - area.Y, edge.Y - area.Top];
        foreach (var other in taken)
        {
            aside.AddRange([other.X - area.Right, other.Right - area.X]);
            up.AddRange([other.Y - area.Top, other.Top - area.Y]);
        }
        return aside.SelectMany(x => up.Select(y => new Vector2(x, y))).OrderBy(way => MathF.Abs(way.X) + MathF.Max(Up * way.Y, -Down * way.Y)).FirstOrDefault(IsFree);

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
