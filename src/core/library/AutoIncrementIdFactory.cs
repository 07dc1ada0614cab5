namespace Korvel.Vosk.Core;

/// <summary>Creates the ids 1, 2, 3 and so on. Call Recognize for each id that was loaded, so that it is not used again.</summary>
public sealed class AutoIncrementIdFactory
{
    uint _currentID;

    public uint NextId() => ++_currentID;

    public uint PeekId() => _currentID;

    public void Recognize(uint existing_id) => _currentID = Math.Max(_currentID, existing_id);

    public void Reset() => _currentID = 0;
}
