namespace Korvel.Vosk;

[ScriptType]
public sealed class Chest
{
    public uint ProtoId { get; internal set; }

    public EnumChestPlacement Placement { get; internal set; }

    public uint LocationId { get; internal set; }

    public uint Progress { get; internal set; }

    public uint MaxProgress { get; internal set; }

    public void Load(DataChest data)
    {
        ProtoId = data.proto_id;
        Placement = data.placement;
        LocationId = data.location;
        Progress = data.progress;
        MaxProgress = data.max_progress;
    }

    public DataChest Save() => new()
    {
        proto_id = ProtoId, placement = Placement, location = LocationId, progress = Progress, max_progress = MaxProgress,
    };
}

/// <summary>The chests that the player has not opened yet.</summary>
public sealed class ChestsSave : IPersistent
{
    readonly List<Chest> _chests = [];

    /// <summary>Raised when a chest was added or changed.</summary>
    public event Action<Chest>? OnDataChanged;

    public event Action<Chest>? OnDataRemoved;

    public uint SagaChestIndex { get; private set; }

    public void Load(DataGame data)
    {
        _chests.Clear();
        foreach (var saved in data.chests.chests)
        {
            if (G.Configs.Find<ConfLootChest>(saved.proto_id) == null)
            {
                GameData.LeaveOut($"There is no chest {saved.proto_id}");
                continue;
            }
            var chest = new Chest();
            chest.Load(saved);
            _chests.Add(chest);
        }
        SagaChestIndex = data.chests.saga_chest_idx;
    }

    public void Save(DataGame data)
    {
        data.chests.chests = _chests.ConvertAll(chest => chest.Save());
        data.chests.saga_chest_idx = SagaChestIndex;
    }

    public void SaveChest(EnumChestPlacement placement, uint protoId, uint location, uint progress, uint max_progress)
    {
        if (protoId == 0)
            throw new ArgumentException("chest id is 0");
        var chest = placement == EnumChestPlacement.SAGA_PROGRESS ? GetChest(placement, location) : null;
        if (chest == null)
            _chests.Add(chest = new());
        chest.ProtoId = protoId;
        chest.Placement = placement;
        chest.LocationId = location;
        chest.Progress = progress;
        chest.MaxProgress = max_progress;
        OnDataChanged?.Invoke(chest);
    }

    public Chest? GetChest(EnumChestPlacement placement, uint location) =>
        _chests.Find(chest => chest.Placement == placement && chest.LocationId == location);

    public List<Chest> GetLootChests() => _chests.FindAll(chest => chest.Placement == EnumChestPlacement.LOOT);

    public void RemoveChest(Chest chest)
    {
        if (_chests.Remove(chest))
            OnDataRemoved?.Invoke(chest);
    }

    public void IncSagaChestIndex() => SagaChestIndex++;
}
