namespace Korvel.Vosk;

/// <summary>Makes the cells of a list appear one after another.</summary>
public sealed class Cascade : Component
{
    const float SecondsApart = 0.025f, Rise = 12, Seconds = 0.12f;

    /// <summary>Number of cells that appear one after another. All others appear together.</summary>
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
