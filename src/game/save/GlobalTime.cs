using System.Globalization;

namespace Korvel.Vosk;

/// <summary>The part of the saved game that has to be loaded first. Resets the saved game if it is too old for this version.</summary>
public sealed class Migration : IPersistent
{
    public const string MIGRATION_RESET_SAVE_STATE_TO_0_3_0 = "MIGRATION_RESET_SAVE_TO_0.3.0";

    List<string> _tags = [];

    public void Load(DataGame data)
    {
        bool isNew = data.globalTime.firstEntryTime.Length == 0;
        if (!isNew && !data.migration.tags.Contains(MIGRATION_RESET_SAVE_STATE_TO_0_3_0))
        {
            GameData.LeaveOut("The saved game is too old and a new one begins");
            data.Reset();
        }
        _tags = [.. data.migration.tags];
        _tags.AddUnique(MIGRATION_RESET_SAVE_STATE_TO_0_3_0);
    }

    public void Save(DataGame data) => data.migration.tags = [.. _tags];
}

/// <summary>Remembers when the player started the game for the first time, and when he last played.</summary>
public sealed class GlobalTime : IPersistent
{
    public bool IsFirstEntry { get; set; }

    public DateTime FirstEntryTime { get; set; }

    /// <summary>The time at which the loaded game was saved.</summary>
    public DateTime LastEntryTime { get; set; }

    public DateTime LastFocusTime { get; set; }

    static DateTime Now => NetTime.Instance.Time;

    public void Load(DataGame data)
    {
        IsFirstEntry = data.globalTime.firstEntryTime.Length == 0;
        FirstEntryTime = Parse(data.globalTime.firstEntryTime);
        LastEntryTime = Parse(data.globalTime.lastEntryTime);
        UpdateFocusTime();
    }

    public void Save(DataGame data)
    {
        data.globalTime.firstEntryTime = FirstEntryTime.ToString(CultureInfo.InvariantCulture);
        data.globalTime.lastEntryTime = Now.ToString(CultureInfo.InvariantCulture);
    }

    public void UpdateFocusTime() => LastFocusTime = Now;

    public TimeSpan SpentTime() => Since(FirstEntryTime);

    public TimeSpan DeltaAfterLastEntry() => Since(LastEntryTime);

    public TimeSpan DeltaAfterFocus() => Since(LastFocusTime);

    static TimeSpan Since(DateTime time) => Now.ToUniversalTime() - time.ToUniversalTime();

    /// <summary>Reads a saved date; returns the current time if there is none.</summary>
    public static DateTime Parse(string text)
    {
        if (text.Length == 0)
            return Now;
        if (DateTime.TryParse(text, CultureInfo.InvariantCulture, out var time))
            return time;
        Log.Error($"The saved time \"{text}\" is not valid; the current time is used instead");
        return Now;
    }
}
