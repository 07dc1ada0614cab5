// Interfaces to services that send messages or links to the game. The game uses no such service yet.
using Korvel.Vosk.Outside;

namespace Korvel.Vosk;

public interface IMessageService : IOutsideService
{
    /// <summary>Raised with the token for sending messages to this installation. Never log the token: it is secret.</summary>
    event Action<string>? TokenReceived;

    /// <summary>Raised when a message arrives. Passes the sender, but not the text.</summary>
    event Action<string>? MessageReceived;
}

public interface ILinkService : IOutsideService
{
    event Action<Uri>? LinkReceived;
}

public sealed class RemoteCloudMessage(IMessageService? service)
{
    public void Init()
    {
        if (service == null)
        {
            Log.Info("[Korvel] Messages from outside are not available");
            return;
        }
        OutsideServices.WhenMayStart(service, () =>
        {
            service.TokenReceived += OnTokenReceived;
            service.MessageReceived += sender => Log.Info($"Received a new message from: {sender}");
        });
        if (Save.Tech.CloudMessageToken.Length > 0)
            Log.Info("[Korvel] A registration token is stored");
    }

    static void OnTokenReceived(string token)
    {
        Log.Info("[Korvel] A registration token was received");
        Save.Tech.CloudMessageToken = token;
    }
}

public sealed class RemoteDynamicLink(ILinkService? service)
{
    public void Init()
    {
        if (service == null)
            Log.Info("[Korvel] Links from outside are not available");
        else
            OutsideServices.WhenMayStart(service, () => service.LinkReceived += link => Log.Info($"Received dynamic link {link.OriginalString}"));
    }
}
