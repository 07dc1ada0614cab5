// What only the thread of the game may do, above all copying into the memory of the graphics card, is cut into pieces of a frame each.
namespace Korvel.Desktop;

sealed class PieceWork
{
    /// <summary>What is copied in one frame, in bytes: about a millisecond.</summary>
    public const int Piece = 2 << 20;

    readonly Queue<IEnumerator<bool>> _open = [];

    public void Add(IEnumerable<bool> pieces) => _open.Enqueue(pieces.GetEnumerator());

    /// <summary>Does the next piece; has to be called once a frame. False when there is none.</summary>
    public bool Step()
    {
        if (!_open.TryPeek(out var first))
            return false;
        if (!first.MoveNext())
            _open.Dequeue();
        return true;
    }
}
