using System.Text.Json;
using System.Text.Json.Serialization;

namespace Korvel.Vosk.Outside;

/// <summary>
/// Keeps in a file what is to be shown, and says by the clock whether its time has come. Nothing appears on the screen: that needs
/// somebody who watches while the game is off.
/// </summary>
public sealed class LocalNotifications : INotificationPlatform
{
    const string FileName = "notifications.json";

    static readonly JsonSerializerOptions Written = new() { WriteIndented = true, Converters = { new JsonStringEnumConverter() } };

    sealed record Entry(int Id, string Channel, PlatformNotification Notification);

    sealed class Book
    {
        public int LastId { get; set; }

        public List<NotificationChannel> Channels { get; set; } = [];

        public List<Entry> Entries { get; set; } = [];
    }

    Book? _book;

    public bool HandsDataOn => false;

    /// <summary>The version of this platform.</summary>
    public int Level => 1;

    Book Current => _book ??= Read();

    static string File => Path.Combine(Storage.Current.Root, FileName);

    public Task<bool?> RequestPermission() => Task.FromResult<bool?>(null);

    public NotificationChannel? FindChannel(string id) => Current.Channels.Find(channel => channel.Id == id);

    public void RegisterChannel(NotificationChannel channel)
    {
        Current.Channels.RemoveAll(other => other.Id == channel.Id);
        Current.Channels.Add(channel);
        Write();
    }

    public int Send(PlatformNotification notification, string channelId)
    {
        Current.Entries.Add(new(++Current.LastId, channelId, notification));
        Write();
        return Current.LastId;
    }

    public NotificationStatus GetStatus(int id) => Current.Entries.Find(entry => entry.Id == id) is not { } found ? NotificationStatus.Unknown
        : IsToCome(found) ? NotificationStatus.Scheduled : NotificationStatus.Delivered;

    public void Cancel(int id) => Remove(entry => entry.Id == id);

    public void CancelScheduled() => Remove(IsToCome);

    public void CancelAll() => Remove(static _ => true);

    static bool IsToCome(Entry entry) => entry.Notification.FireTime > DateTime.Now;

    void Remove(Predicate<Entry> which)
    {
        if (Current.Entries.RemoveAll(which) > 0)
            Write();
    }

    static Book Read()
    {
        try
        {
            return Files.ReadText(File) is { Length: > 0 } text ? JsonSerializer.Deserialize<Book>(text, Written) ?? new() : new();
        }
        catch (Exception failure) when (failure is JsonException || Files.IsFailure(failure))
        {
            Log.Error($"{FileName} cannot be read and starts anew: {failure.Message}");
            return new();
        }
    }

    /// <summary>What cannot be written still counts in this run.</summary>
    void Write()
    {
        if (Storage.Current.IsTaken)
            return;
        try
        {
            Files.Write(File, stream => JsonSerializer.Serialize(stream, _book, Written));
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            Log.Error($"{FileName} cannot be written: {failure.Message}");
        }
    }
}
