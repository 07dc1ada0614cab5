// While the player aims, only the way of his hand counts, and the arrow is hidden. Before it comes to an edge it jumps back into the middle, or the
// hand's way would end there. A finger on a touch screen, a pen and a remote desktop take no part in that: the arrow stays with them.
namespace Korvel.Desktop;

sealed class HiddenArrow
{
    Vector2 _from, _to, _jumpedTo;

    /// <summary>Where the arrow was seen last, until it is known whether it has jumped.</summary>
    Vector2? _before;

    /// <summary>The way of all its jumps: so much further the hand has gone.</summary>
    public Vector2 Jumps { get; private set; }

    /// <summary>It moves between these corners from now on.</summary>
    public void Keep(Vector2 from, Vector2 to) => (_from, _to) = (from, to);

    public void Forget() => (Jumps, _before) = (default, null);

    /// <summary>Returns where the hand would have brought the arrow that is seen here now.</summary>
    public Vector2 PlaceOf(Vector2 position) => position + Jumps + (_before is { } before && HasJumped(position, before) ? before - _jumpedTo : default);

    /// <summary>Returns the same, once a frame.</summary>
    /// <param name="position">Where the arrow is, or where it was told to jump as long as nothing has moved since.</param>
    /// <param name="jump">Brings it to another place, and returns where that is.</param>
    public Vector2 Follow(Vector2 position, Func<Vector2, Vector2> jump)
    {
        var place = PlaceOf(position);
        if (_before is { } before)
        {
            if (position == _jumpedTo)
                return place;
            if (!HasJumped(position, before))
            {
                _before = position;
                return place;
            }
            (Jumps, _before) = (Jumps + before - _jumpedTo, null);
        }
        if (position.X <= _from.X + 1 || position.Y <= _from.Y + 1 || position.X >= _to.X - 2 || position.Y >= _to.Y - 2)
            (_before, _jumpedTo) = (position, jump((_from + _to) / 2));
        return place;
    }

    /// <summary>
    /// The window lies elsewhere or has another size. The library tells the arrow's old place until it moves again, so it jumps into the
    /// middle, which is known, and the hand stays where it was.
    /// </summary>
    /// <param name="place">Where that is in the window as it is now.</param>
    public void StayAt(Vector2 place, Func<Vector2, Vector2> jump) => (_before, _jumpedTo) = (place - Jumps, jump((_from + _to) / 2));

    /// <summary>Otherwise this was before the jump, or it stays with a finger.</summary>
    bool HasJumped(Vector2 position, Vector2 before) => Vector2.Distance(position, _jumpedTo) <= Vector2.Distance(position, before);
}
