namespace Korvel.Vosk;

/// <summary>Makes the cells of a list appear one after another when their page opens. The player can tap every cell from the start.</summary>
public sealed class Cascade : Component
{
    const float SecondsApart = 0.025f, Rise = 12, Seconds = 0.12f;

    /// <summary>Number of cells that appear one after another. The others are outside of the screen, so they can appear together.</summary>
    const int MostDelayed = 16;

    public void Play()
    {
        int index = 0;
        foreach (var cell in Transform)
            if (cell.Object.ActiveSelf)
            {
                var appearance = cell.Object.GetOrCreate<Appearance>();
                appearance.Rise = Rise;
                appearance.Seconds = Seconds;
                appearance.Delay = SecondsApart * Math.Min(index, MostDelayed);
                appearance.Restart();
                index++;
            }
    }
}
