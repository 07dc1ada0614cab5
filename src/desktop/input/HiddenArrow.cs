// The mouse arrow while the player aims. It is hidden, and jumps from an edge of
// the window back to the middle, so that he can aim further in the same direction.
namespace Korvel.Desktop;

sealed class HiddenArrow
{
    readonly record struct Jump(Vector2 From, Vector2 To)
    {
        /// <summary>Whether the mouse arrow has already jumped.</summary>
        public bool IsDone(Vector2 position) => Vector2.Distance(position, To) <= Vector2.Distance(position, From);
    }

    Vector2 _from, _to;

    /// <summary>The mouse arrow's latest jump to the middle of the window, or null if <see cref="Jumps"/> already contains it.</summary>
    Jump? _jump;

    /// <summary>Add this to the mouse arrow's position to find out where it would be if it had never jumped to the middle of the window.</summary>
    public Vector2 Jumps { get; private set; }

    /// <summary>Sets the corners of the area in which the mouse arrow may move.</summary>
    public void Keep(Vector2 from, Vector2 to) => (_from, _to) = (from, to);

    public void Forget()
    {
        Jumps = default;
        _jump = null;
    }

    /// <summary>Returns where the mouse arrow would be if it had never jumped back to the middle of the window.</summary>
    public Vector2 PlaceOf(Vector2 position)
    {
        var latest = _jump is { } jump && jump.IsDone(position) ? jump.From - jump.To : default;
        return position + Jumps + latest;
    }

    /// <summary>Moves the mouse arrow from an edge back to the middle. Returns where it would be without such jumps. Must be called once per frame.</summary>
    /// <param name="position">Where the mouse arrow is, according to raylib.</param>
    /// <param name="move">Moves the mouse arrow, and returns its new place.</param>
    public Vector2 Follow(Vector2 position, Func<Vector2, Vector2> move)
    {
        var place = PlaceOf(position);
        if (_jump is { } jump)
        {
            if (position == jump.To)
                return place;
            if (!jump.IsDone(position))
            {
                _jump = jump with { From = position };
                return place;
            }
            Jumps = Jumps + jump.From - jump.To;
            _jump = null;
        }
        bool isInWidth = position.X > _from.X + 1 && position.X < _to.X - 2;
        bool isInHeight = position.Y > _from.Y + 1 && position.Y < _to.Y - 2;
        if (!isInWidth || !isInHeight)
            _jump = new(position, move((_from + _to) / 2));
        return place;
    }

    /// <summary>Moves the mouse arrow to the middle after the window was moved or resized. The player still aims at <paramref name="place"/>.</summary>
    /// <param name="place">Where the player aims, measured from the top left corner of the window.</param>
    public void StayAt(Vector2 place, Func<Vector2, Vector2> move) => _jump = new(place - Jumps, move((_from + _to) / 2));
}
