namespace Korvel.Engine;

public sealed partial class Host
{
    readonly Queue<(Action<Component, bool> Call, bool State)> _applicationEvents = new();

    public bool HasQuit { get; private set; }

    public bool HasFocus { get; private set; } = true;

    /// <summary>Raised when a web page has to be opened in the player's browser.</summary>
    public event Action<Uri>? AddressOpened;

    /// <summary>Only web pages are allowed, because other addresses could start a program.</summary>
    public void OpenAddress(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var page) || !IsWebPage(page))
            throw new ArgumentException($"\"{address}\" is not the address of a web page");
        AddressOpened?.Invoke(page);
    }

    static bool IsWebPage(Uri address) => address.Scheme == Uri.UriSchemeHttp || address.Scheme == Uri.UriSchemeHttps;

    public void Pause(bool paused) => _applicationEvents.Enqueue((static (part, state) => part.OnApplicationPaused(state), paused));

    public void Focus(bool focused)
    {
        HasFocus = focused;
        _applicationEvents.Enqueue((static (part, state) => part.OnApplicationFocus(state), focused));
    }

    /// <summary>Tells all components that the game ends, and saves the preferences.</summary>
    public void Quit()
    {
        if (HasQuit)
            return;
        HasQuit = true;
        Lifecycle.CallAll(static (part, _) => part.OnApplicationQuit(), true);
        Storage.Current.Preferences.Flush();
    }

    void DeliverApplicationEvents()
    {
        while (_applicationEvents.TryDequeue(out var next))
        {
            Lifecycle.CallAll(next.Call, next.State);
            Storage.Current.Preferences.Flush();
        }
    }
}
