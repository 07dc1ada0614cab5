namespace Korvel.Engine;

public sealed partial class Host
{
    readonly Queue<(Action<Component, bool> Call, bool State)> _applicationEvents = new();

    /// <summary>Once nothing is left to do and the program can end.</summary>
    public bool HasQuit { get; private set; }

    public void Pause(bool paused) => _applicationEvents.Enqueue((static (part, state) => part.OnApplicationPaused(state), paused));

    public void Focus(bool focused) => _applicationEvents.Enqueue((static (part, state) => part.OnApplicationFocus(state), focused));

    /// <summary>Tells everybody at once and writes the preferences; afterwards the process may end.</summary>
    public void Quit()
    {
        if (HasQuit)
            return;
        HasQuit = true;
        Life.TellAll(static (part, _) => part.OnApplicationQuit(), true);
        Storage.Current.Preferences.Flush();
    }

    void DeliverApplicationEvents()
    {
        while (_applicationEvents.TryDequeue(out var next))
        {
            Life.TellAll(next.Call, next.State);
            Storage.Current.Preferences.Flush();
        }
    }
}
