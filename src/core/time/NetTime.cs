namespace Korvel.Vosk.Core;

/// <summary>The clock for rewards that depend on time. It gets the correct time from a web server.</summary>
public sealed class NetTime : LazySingleton<NetTime>
{
    const string Server = "https://www.example.com/", ShortName = "the time server";

    static readonly HttpClient Client = new() { Timeout = TimeSpan.FromSeconds(5) };

    TimeSpan _timeDelta;

    /// <summary>Whether a web server has corrected the time. False while the player uses another program, because he could change the clock there.</summary>
    public Watched<bool> IsAvailable { get; } = new(false);

    public IObservable<bool> IsAvailableAsObservable => IsAvailable;

    public DateTime Time => DateTime.Now + _timeDelta;

    public static async Task<DateTime> GetTimeAsync()
    {
        using var answer = await Client.GetAsync(Server, HttpCompletionOption.ResponseHeadersRead).ConfigureAwait(false);
        answer.EnsureSuccessStatusCode();
        return answer.Headers.Date?.LocalDateTime ?? throw new HttpRequestException("The answer has no date");
    }

    protected override void OnCreated() => CacheTimeAsync().Forget();

    protected override void OnApplicationFocus(bool focused)
    {
        if (focused)
            CacheTimeAsync().Forget();
        else
            IsAvailable.Value = false;
    }

    async Task CacheTimeAsync()
    {
        if (Host.Current.Options.AskTime is not { } ask)
            return;
        try
        {
            var time = await Task.Run(ask);
            _timeDelta = time - DateTime.Now;
            IsAvailable.Value = Host.Current.HasFocus;
        }
        catch (Exception)
        {
            Log.Error($"Can't connect with {ShortName}.");
        }
    }
}
