// Spreads long work, such as copying to the graphics card, over several frames.
namespace Korvel.Desktop;

sealed class PieceWork
{
    /// <summary>Bytes that are copied to the graphics card in one frame. This takes about a millisecond.</summary>
    public const int Piece = 2 << 20;

    readonly Queue<IEnumerator<bool>> _open = [];

    public void Add(IEnumerable<bool> pieces) => _open.Enqueue(pieces.GetEnumerator());

    /// <summary>Does the next piece of work; must be called once per frame. Returns false if there is none.</summary>
    public bool Step()
    {
        if (!_open.TryPeek(out var first))
            return false;
        if (!first.MoveNext())
            _open.Dequeue();
        return true;
    }
}
