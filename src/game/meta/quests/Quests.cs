// Each location has a quest with two stages. For each stage, the player has to collect stars.
using Korvel.Vosk.Progress;

namespace Korvel.Vosk;

public sealed class LocationStarQuest
{
    readonly ConfQuest _conf;
    readonly VarName _key;
    readonly List<QuestStage> _stages = [];
    long _activeStage;

    public LocationStarQuest(Location location, DataGame data)
    {
        _conf = G.Configs.Get<ConfQuest>(location.Conf.quest_id);
        _key = new($"StarQuestActiveStage_{_conf.id}");
        _activeStage = G.LMemory.GetOrInt(_key, 0);
        AddStage(CreateStage(_conf.stage_1_task, _conf.stage_1_value, _conf.stage_1_proto_ids, _conf.stage_1_reward));
        AddStage(CreateStage(_conf.stage_2_task, _conf.stage_2_value, _conf.stage_2_proto_ids, _conf.stage_2_reward));
        GameEventsService.OnEventSent += Check;

        void AddStage(ConfQuestStage conf)
        {
            uint id = ConfId + (uint)_stages.Count;
            int saved = data.items.FindIndex(item => item.list == (uint)EnumItemList.STAR_REWARD && item.id == id);
            bool hasReward = saved >= 0 && Inventory.IsKnown(data.items[saved]);
            var stage = new QuestStage(conf, id, hasReward ? Item.Load(data.items[saved], true) : null);
            if (_stages.Count < _activeStage)
                stage.SetFinished();
            else
                stage.AddTaskProgress(0, (uint)location.GetStars());
            _stages.Add(stage);
        }
    }

    public ConfQuest Conf => _conf;

    public uint ConfId => _conf.id;

    public int StagesCount => _stages.Count;

    public bool IsFinished => _activeStage >= _stages.Count;

    public bool HasReward => !IsFinished && GetActiveStage().IsCompleted;

    /// <summary>Makes a stage with one task.</summary>
    public static ConfQuestStage CreateStage(uint task, uint count, List<uint> protoIds, uint reward) =>
        new() { tasks = [new() { task = task, count = count, proto_ids = protoIds }], reward = reward };

    public void Check(EnumGoalsType type, uint amount, uint proto)
    {
        foreach (var stage in _stages)
            if (!IsFinished && stage.IsActive)
                stage.Check(type, amount, proto);
    }

    /// <summary>Returns the index of the first stage whose reward was not collected, or -1 if there is none.</summary>
    public int GetActiveStageIndex() => _stages.FindIndex(stage => !stage.IsFinished);

    public QuestStage GetStage(int i) => _stages[i];

    public QuestStage GetActiveStage() => _stages[GetActiveStageIndex()];

    public void FinishActiveStage()
    {
        GetActiveStage().SetFinished();
        _activeStage++;
        G.LMemory.SetInt(_key, _activeStage);
    }

    public void Save(DataGame data)
    {
        foreach (var stage in _stages)
        {
            if (stage.RewardItem is not { Amount: > 0 } reward)
                continue;
            var saved = reward.Save(0, EnumItemList.STAR_REWARD);
            saved.id = stage.Id;
            data.items.Add(saved);
        }
    }
}

public sealed class Quests : IPersistent
{
    readonly List<LocationStarQuest> _quests = [];

    public void AddQuest(LocationStarQuest quest) => _quests.Add(quest);

    public LocationStarQuest? GetQuest(uint proto) => _quests.Find(quest => quest.ConfId == proto);

    public void Load(DataGame data)
    {
        Vosk.Save.Progress.OnCreateLocation += Add;
        foreach (var location in Vosk.Save.Progress.Locations)
            Add(location);

        void Add(Location location) => AddQuest(new(location, data));
    }

    public void Save(DataGame data) => _quests.ForEach(quest => quest.Save(data));
}
