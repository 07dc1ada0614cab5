namespace Korvel.Engine;

public sealed partial class Host
{
    readonly Queue<(Action<Component, bool> Call, bool State)> _applicationEvents = new();

    /// <summary>Whether nothing is left to do and the program can end.</summary>
    public bool HasQuit { get; private set; }

    /// <summary>Whether the player is with the game, and not with another program.</summary>
    public bool HasFocus { get; private set; } = true;

    /// <summary>Asked to show an address in the player's browser; the window does, tests listen.</summary>
    public event Action<Uri>? AddressOpened;

    /// <summary>Opens a page of the web; anything else could start a program and is refused.</summary>
    public void OpenAddress(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var page) || page.Scheme != Uri.UriSchemeHttp && page.Scheme != Uri.UriSchemeHttps)
            throw new ArgumentException($"\"{address}\" is no page of the web");
        AddressOpened?.Invoke(page);
    }

    public void Pause(bool paused) => _applicationEvents.Enqueue((static (part, state) => part.OnApplicationPaused(state), paused));

    public void Focus(bool focused)
    {
        HasFocus = focused;
        _applicationEvents.Enqueue((static (part, state) => part.OnApplicationFocus(state), focused));
    }

    /// <summary>Tells everybody at once and writes the preferences; afterwards the process may end.</summary>
    public void Quit()
    {
        if (HasQuit)
            return;
        HasQuit = true;
        Lifecycle.TellAll(static (part, _) => part.OnApplicationQuit(), true);
        Storage.Current.Preferences.Flush();
    }

    void DeliverApplicationEvents()
    {
        while (_applicationEvents.TryDequeue(out var next))
        {
            Lifecycle.TellAll(next.Call, next.State);
            Storage.Current.Preferences.Flush();
        }
    }
}
