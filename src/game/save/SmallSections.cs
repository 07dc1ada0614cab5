namespace Korvel.Vosk;

public sealed class Tutorial : IPersistent
{
    List<string> _completed = [];

    public bool PlayButton { get; set; }

    public bool UpgradesButton { get; set; }

    public bool FirstUpgrade { get; set; }

    public bool LocationDescription { get; set; }

    public void Load(DataGame data)
    {
        var saved = data.tutorial;
        PlayButton = saved.play_button;
        UpgradesButton = saved.upgrades_button;
        FirstUpgrade = saved.first_upgrade;
        LocationDescription = saved.location_description;
        _completed = [.. saved.completed];
    }

    public void Save(DataGame data) => data.tutorial = new()
    {
        play_button = PlayButton, upgrades_button = UpgradesButton, first_upgrade = FirstUpgrade,
        location_description = LocationDescription, completed = [.. _completed],
    };

    public bool IsCompleted(string name) => _completed.Contains(name);

    public void AddCompleted(string name) => _completed.AddUnique(name);
}

public sealed class Upgrades : IPersistent
{
    readonly List<DataUpgrade> _upgrades = [];

    public void Load(DataGame data)
    {
        _upgrades.Clear();
        _upgrades.AddRange(data.upgrades.upgrades);
    }

    public void Save(DataGame data) => data.upgrades.upgrades = [.. _upgrades];

    public uint GetLevel(uint id) => _upgrades.Find(upgrade => upgrade.id == id).level;

    public void SetLevel(uint id, uint level)
    {
        int known = _upgrades.FindIndex(upgrade => upgrade.id == id);
        var changed = new DataUpgrade { id = id, level = level };
        if (known >= 0)
            _upgrades[known] = changed;
        else
            _upgrades.Add(changed);
    }
}

public sealed class TechSave : IPersistent
{
    public string CloudMessageToken { get; set; } = "";

    public bool WasAskedToReview { get; set; }

    public bool WasAskedNotificationPermission { get; set; }

    public void Load(DataGame data)
    {
        CloudMessageToken = data.tech.cloud_message_token;
        WasAskedToReview = data.tech.was_asked_to_review;
        WasAskedNotificationPermission = data.tech.was_asked_notification_permission;
    }

    public void Save(DataGame data) => data.tech = new()
    {
        cloud_message_token = CloudMessageToken, was_asked_to_review = WasAskedToReview,
        was_asked_notification_permission = WasAskedNotificationPermission,
    };
}
