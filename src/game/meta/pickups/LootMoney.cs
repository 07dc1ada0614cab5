namespace Korvel.Vosk.Core;

/// <summary>A coin that hops out of somebody who fell and flies away: to the counter of money, or to the player. It only shows; the money itself is given elsewhere.</summary>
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

    /// <summary>Says how the coin moves; has to be called before its first frame.</summary>
    public void Init(MoveTarget target, bool doJump, bool onGround, float delay, bool autoMove)
    {
        _target = target;
        JumpType = !doJump ? LootJumpType.None : onGround ? LootJumpType.JumpOnGround : LootJumpType.JumpSingle;
        (MoveToPicker, DropDelay, AutoMove) = (false, delay, autoMove);
    }

    protected override void OnFirstRun()
    {
        var counters = UI.GetOrCreate<StockCountersWindow>();
        if (_target == MoveTarget.COUNTER)
        {
            // The counter lies on the canvas and the coin in the level, so the way is reckoned through the camera.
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
