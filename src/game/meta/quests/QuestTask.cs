using System.Globalization;

namespace Korvel.Vosk;

public interface IProgressionItem
{
    bool IsFull { get; }

    uint GetProgress();

    uint GetTargetProgress();

    float NormalizedProgress();

    bool AddValue(uint value);
}

/// <summary>Counts game events of one type, such as collected stars, up to a target.</summary>
public sealed class QuestTask : IProgressionItem
{
    ConfTaskSpec _confSpec = null!;
    ConfTask _conf = null!;
    EnumProgressItemState _state;
    uint _current;

    QuestTask() { }

    /// <summary>Never raised, because the quest stage checks its tasks by itself.</summary>
    public event Action<QuestTask> OnCompleted { add { } remove { } }

    /// <summary>What the task counts, and up to which target.</summary>
    public ConfTaskSpec ConfSpec
    {
        get => _confSpec;
        set
        {
            _confSpec = value;
            _conf = G.Configs.Get<ConfTask>(value.task);
        }
    }

    /// <summary>Empty until <see cref="CalculateReward"/> is called.</summary>
    public Item Reward { get; set; }

    /// <summary>Amount of the reward if the target is reached.</summary>
    public uint FullReward => _confSpec.reward.amount;

    public string Name => _conf.name;

    public EnumGoalsType Type => _conf.type;

    public string GetDescription() => Localization.Translate(_conf.description, new Dictionary<string, string> { ["COUNT"] = $"{_confSpec.count}" });

    public bool IsFull => _current == _confSpec.count;

    public bool NeedProto => _confSpec.proto_ids.Count > 0;

    public static QuestTask Create(uint id, uint value, ConfItemAmount reward) => Create(new() { task = id, count = value, reward = reward });

    public static QuestTask Create(ConfTaskSpec spec) => new() { ConfSpec = spec };

    public uint GetProgress() => _current;

    public uint GetTargetProgress() => _confSpec.count;

    public float NormalizedProgress() => _confSpec.count == 0 ? 1 : (float)_current / _confSpec.count;

    /// <summary>Adds progress, and returns whether it has changed. To subtract, pass a negative number cast to uint.</summary>
    public bool AddValue(uint value)
    {
        uint before = _current;
        _current = Math.Min(unchecked(_current + value), _confSpec.count);
        return _current != before;
    }

    public void Check(EnumGoalsType type, uint amount, uint proto)
    {
        if (IsValid(type, proto))
            AddValue(amount);
    }

    public bool IsValid(EnumGoalsType type, uint proto)
    {
        bool isRightRecord = !NeedProto || _confSpec.proto_ids.Contains(proto);
        return type == _conf.type && isRightRecord;
    }

    public void CalculateReward() =>
        Reward = LootSpawn.Create(_confSpec.reward.proto_id, Numbers.ToUInt32(MathF.Ceiling(NormalizedProgress() * _confSpec.reward.amount)));

    public void SetNormalizedProgress(int progress)
    {
        if (_confSpec.count > 0 && progress >= _confSpec.count)
            AddValue(1);
    }

    public static string EvaluateProgressString(uint current, uint target, EnumTaskResultType type) => type switch
    {
        EnumTaskResultType.VALUE => current.ToString(CultureInfo.InvariantCulture),
        EnumTaskResultType.VALUE_WITH_TARGET => $"{current}/{target}",
        EnumTaskResultType.PERCENT => $"{(target == 0 ? 100 : 100L * current / target)}%",
        _ => "",
    };

    public string EvaluateProgressString(uint current) => EvaluateProgressString(current, _confSpec.count, _conf.result_type);

    public bool IsActive() => _state == EnumProgressItemState.ACTIVE;

    public void Activate() => _state = EnumProgressItemState.ACTIVE;

    public void Deactivate() => _state = EnumProgressItemState.FINISHED;
}
