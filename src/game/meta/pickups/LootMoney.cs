namespace Korvel.Vosk.Core;

/// <summary>A coin that flies out of a defeated enemy. Does not change the player's coins.</summary>
public sealed class LootMoney : LootBase
{
    public enum MoveTarget
    {
        PLAYER,
        COUNTER,
    }

    [Authored] MoveTarget _target = MoveTarget.COUNTER;
    int _coinAmount = 1;

    public void SetAmount(int amount) => _coinAmount = amount;

    /// <summary>Sets how the coin moves. Must be called before its first frame.</summary>
    public void Init(MoveTarget target, bool doJump, bool onGround, float delay, bool autoMove)
    {
        _target = target;
        JumpType = JumpFor(doJump, onGround);
        MoveToPicker = false;
        DropDelay = delay;
        AutoMove = autoMove;
    }

    protected override void OnFirstRun()
    {
        var counters = UI.GetOrCreate<StockCountersWindow>();
        if (_target == MoveTarget.COUNTER)
        {
            (Target, TargetType) = (counters.MoneyFlyTarget, MoveTargetType.UI);
            OnTaken += () => counters.SyncCounters(skip_animation: false);
        }
        else
        {
            (Target, TargetType) = (Bindings.UnitNatives.GetPlayer().Get<ecs.UnitView>().Model?.Transform, MoveTargetType.World);
            TargetOffset = Vector3.UnitY;
            OnTaken += () => Sound.PlayOneShot("coins_fly");
        }
        Begin();
    }
}
