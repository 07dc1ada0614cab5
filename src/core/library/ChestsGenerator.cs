namespace Korvel.Vosk.Core;

/// <summary>Creates the rewards of nine chests in random order: 50, 150 and 300, three times each.</summary>
public sealed class ChestsGenerator
{
    const int Chests = 9;

    readonly int[] _avaibles = [50, 150, 300];

    public ChestsGenerator()
    {
        Rewards = [.. Enumerable.Range(0, Chests).Select(chest => _avaibles[chest % _avaibles.Length])];
        Rewards.Shuffle();
    }

    public List<int> Rewards { get; set; }
}
