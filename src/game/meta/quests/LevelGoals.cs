// Not in use: the script goals.quill makes the goals of all levels.
using Korvel.Vosk.EntityConversion;

namespace Korvel.Vosk;

public abstract class LevelGoal
{
    public event Action<LevelGoal>? OnCompleted, OnStatusChanged;

    /// <summary>Raised when the goal can no longer be reached.</summary>
    public event Action? OnDefeat;

    public virtual bool IsCompleted => false;

    public abstract string GetStatusText();

    protected void StatusChanged() => OnStatusChanged?.Invoke(this);

    protected void Completed() => OnCompleted?.Invoke(this);

    protected void Failed() => OnDefeat?.Invoke();
}

/// <summary>A goal that is completed when all enemies in a list have died. Removes dead enemies from the caller's list.</summary>
public sealed class EnemyLevelGoal : LevelGoal
{
    readonly List<UnitObject> _enemies;

    public EnemyLevelGoal(EnumEnemyType type, List<UnitObject> enemies)
    {
        Type = type;
        _enemies = enemies;
        MaxCount = enemies.Count;
        foreach (var enemy in enemies)
            enemy.OnDeath += CheckCompletion;
    }

    public EnumEnemyType Type { get; }

    public int MaxCount { get; }

    public int CurrentCount => _enemies.Count;

    public override bool IsCompleted => _enemies.Count == 0;

    public override string GetStatusText() => $"{CurrentCount}/{MaxCount}";

    void CheckCompletion(UnitObject died)
    {
        if (!_enemies.Remove(died))
            return;
        died.OnDeath -= CheckCompletion;
        StatusChanged();
        if (IsCompleted)
            Completed();
    }
}

/// <summary>A goal that fails when a friend dies.</summary>
public sealed class TeammateLevelGoal : LevelGoal
{
    bool _isCompleted;

    public TeammateLevelGoal(UnitObject teammate)
    {
        teammate.OnDeath += OnTeammateDeath;
        teammate.GetComponent<EntityProvider>()!.Entity.Get<ecs.TeammateLevelGoalLink>().Goal = this;
    }

    public override bool IsCompleted => _isCompleted;

    public override string GetStatusText() => "";

    public void Complete()
    {
        Completed();
        _isCompleted = true;
        StatusChanged();
    }

    void OnTeammateDeath(UnitObject teammate)
    {
        Failed();
        StatusChanged();
    }
}
