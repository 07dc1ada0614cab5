namespace Korvel.Vosk.Core;

/// <summary>Makes currency icons fly from the last touched point to a counter. Ends early if another window opens.</summary>
public sealed class FlyStockScreen : Component
{
    const float MAX_X = 400, MAX_Y = 865, Burst = 150, BurstSeconds = 0.2f;

    readonly List<LootStock> _loots = [];
    IReadOnlyCollection<Window> _under = [];
    Action? _arrived;

    public IEnumerator Fly(int count, ProtoStock stock, Transform target, Action arrived)
    {
        Clear();
        (_under, _arrived) = ([.. UI.GetVisibleStack()], arrived);
        var parent = Transform.FindRecursive("Loots")!;
        var template = Assets.Load<LootStock>("UI/LootStock");
        var center = parent.Position + UI.Canvas.ScreenToCanvasPosition(Pointer.Current.Position);
        center.X = Math.Clamp(center.X, parent.Position.X - MAX_X, parent.Position.X + MAX_X);
        center.Y = Math.Clamp(center.Y, parent.Position.Y - MAX_Y, parent.Position.Y + MAX_Y);
        for (int i = 0; i < count; i++)
        {
            var loot = Assets.Create(template, parent);
            loot.Transform.Position = center;
            loot.Init(stock, target, false, false, 0, false);
            loot.OnTaken += arrived;
            loot.Object.SetLayer(Layers.IndexOf("UI"));
            Tweens.MoveLocal(loot.Transform, loot.Transform.LocalPosition + Dice.InSphere() * new Vector3(Burst, Burst, 0), BurstSeconds)
                .Eased(Ease.OutCubic).OwnedBy(loot);
            _loots.Add(loot);
        }
        yield return new WaitSeconds(0.3f);
        StartRoutine(MoveStock());
        yield return new WaitSeconds(1);
    }

    protected override void OnUpdate()
    {
        if (!_loots.Exists(static loot => loot.IsAlive()) || UI.GetVisibleStack().All(_under.Contains))
            return;
        Clear();
        _arrived?.Invoke();
    }

    protected override void OnDisabled() => Clear();

    IEnumerator MoveStock()
    {
        foreach (var loot in _loots.ToArray())
        {
            if (!loot.IsAlive())
                continue;
            loot.MoveToTarget();
            yield return new WaitFrames(Dice.Int(1, 5));
        }
    }

    void Clear()
    {
        foreach (var loot in _loots)
            if (loot.IsAlive())
                Destroy(loot.Object);
        _loots.Clear();
    }
}
