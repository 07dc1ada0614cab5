namespace Korvel.Vosk;

/// <summary>Lets the cells of a list come one after another whenever its page opens. They can be touched from the start.</summary>
public sealed class Cascade : Component
{
    const float Apart = 0.025f, Rise = 12, Seconds = 0.12f;

    /// <summary>Those further down lie outside the list, and come with the last one.</summary>
    const int Most = 16;

    public void Play()
    {
        int index = 0;
        foreach (var cell in Transform)
            if (cell.Object.ActiveSelf)
            {
                var appearance = cell.Object.GetOrCreate<Appearance>();
                (appearance.Rise, appearance.Seconds, appearance.Delay) = (Rise, Seconds, Apart * Math.Min(index++, Most));
                appearance.Restart();
            }
    }
}
