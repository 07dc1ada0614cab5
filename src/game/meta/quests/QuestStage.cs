namespace Korvel.Vosk;

/// <summary>Several tasks with one reward, which is chosen at random.</summary>
public sealed class QuestStage
{
    readonly ConfQuestStage _conf;
    readonly List<QuestTask> _tasks = [];
    EnumProgressItemState _state = EnumProgressItemState.ACTIVE;

    public QuestStage(ConfQuestStage conf, uint id, Item? item)
    {
        _conf = conf;
        Id = id;
        RewardItem = item;
        CreateTasks(conf.tasks);
        Update();
    }

    public uint Id { get; }

    public Item? RewardItem { get; set; }

    public uint RewardSheet => _conf.reward;

    public bool IsActive => _state == EnumProgressItemState.ACTIVE;

    public bool IsCompleted => _state == EnumProgressItemState.COMPLETE;

    public bool IsFinished => _state == EnumProgressItemState.FINISHED;

    /// <summary>Adds tasks to the stage.</summary>
    public void CreateTasks(List<ConfTaskSpec> confTasks) => _tasks.AddRange(confTasks.ConvertAll(QuestTask.Create));

    public bool AllTasksIsFinished() => _tasks.TrueForAll(task => task.IsFull);

    public void Check(EnumGoalsType type, uint amount, uint proto)
    {
        _tasks.ForEach(task => task.Check(type, amount, proto));
        Update();
    }

    public void AddTaskProgress(int i, uint progress)
    {
        _tasks[i].AddValue(progress);
        Update();
    }

    public uint GetTaskProgress(int i) => _tasks[i].GetProgress();

    public float GetProgress() => (float)_tasks.Average(task => task.GetProgress());

    public double GetTargetProgress() => _tasks.Sum(task => (double)task.GetTargetProgress());

    public float GetNormalizedProgress() => _tasks.Average(task => task.NormalizedProgress());

    public void SetCompleted() => _state = EnumProgressItemState.COMPLETE;

    public void SetFinished() => _state = EnumProgressItemState.FINISHED;

    public Item GetReward()
    {
        RewardItem ??= LootHelper.GenerateLoot(G.Configs.Get<ConfLootSheet>(_conf.reward))[0];
        return RewardItem.Value;
    }

    void Update()
    {
        if (AllTasksIsFinished())
            SetCompleted();
    }
}
