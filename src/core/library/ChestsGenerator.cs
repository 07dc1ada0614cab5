namespace Korvel.Vosk.Core;

/// <summary>Distributes rewards among nine chests at random. Not in use.</summary>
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
