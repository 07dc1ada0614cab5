// How much a unit, a cover or a piece of clothing can still take, and the bars that show it.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

public struct Health
{
    public float Current;
    public float Max;
    public bool IsImmortal;

    public readonly bool IsAlive => Current > 0;

    public readonly bool IsFull => Current == Max;

    public readonly float Normalize => Current / Max;
}

/// <summary>Hits leave so much, for what he does next.</summary>
public struct ImmortalHealthActivator
{
    public float HealthForActivate;
}

public struct HealthView
{
    [NotForScripts] public List<BaseStatBar>? Views;

    /// <summary>A bar may go before the unit, with its window; it is dropped here.</summary>
    readonly List<BaseStatBar> Bars
    {
        get
        {
            Views?.RemoveAll(bar => !bar.IsAlive());
            return Views ?? [];
        }
    }

    [NotForScripts]
    public void AddView(BaseStatBar? view)
    {
        if (view.IsAlive())
            (Views ??= []).Add(view);
    }

    /// <summary>The bar over the unit, where it has one.</summary>
    [NotForScripts]
    public readonly StatBar? GetHPBar() => Bars.OfType<StatBar>().FirstOrDefault();

    public readonly void Set(int value)
    {
        foreach (var bar in Bars)
            bar.SetValue(value);
    }

    public readonly void SetBack(float value)
    {
        foreach (var bar in Bars)
            bar.SetBack(value);
    }

    public readonly void HitBack()
    {
        foreach (var bar in Bars)
            bar.HitBack();
    }

    public readonly void Show()
    {
        foreach (var bar in Bars)
            bar.Show();
    }

    public readonly void Hide()
    {
        foreach (var bar in Bars)
            bar.Hide();
    }
}

/// <summary>Moves and scales the bar of an object that is not of the usual size.</summary>
[AuthoredRecord]
public struct HealthBarOffsets
{
    [Authored] public Vector3 Position, Scale;
}

/// <summary>A unit's picture with bars for health and stamina, which floats over it.</summary>
public struct HeroUIView : IRemovable
{
    [NotForScripts] public HeroView? view;

    /// <summary>How far the bar stands over the unit in the world, and beside that on the canvas.</summary>
    public Vector3 worldOffset, canvasOffset;

    [NotForScripts]
    public void OnRemoved()
    {
        if (view.IsAlive())
            EngineObject.Destroy(view.Object);
        view = null;
    }
}

/// <summary>Follows hits and what comes back by itself.</summary>
public sealed class HealthBarUpdateSystem : EntitySystem
{
    Filter _seen = null!;

    public override void Init() => _seen = new FilterQuery().With<Health>().With<HeroUIView>().In(World);

    public override void Run()
    {
        foreach (var unit in _seen)
            if (unit.Get<HeroUIView>().view is { } view && view.IsAlive())
                view.HealthBar.Follow(unit.Get<Health>().Normalize);
    }
}

public sealed class StaminaBarUpdateSystem : EntitySystem
{
    Filter _seen = null!;

    public override void Init() => _seen = new FilterQuery().With<Stamina>().With<HeroUIView>().In(World);

    public override void Run()
    {
        foreach (var unit in _seen)
            if (unit.Get<HeroUIView>().view is { } view && view.IsAlive() && unit.Get<Stamina>().max > 0)
                view.ManaBar.Follow(unit.Get<Stamina>().normalized);
    }
}

public sealed class HeroUIViewPositionSystem : EntitySystem
{
    Filter _seen = null!;

    public override void Init()
    {
        UI.Show<HeroViewWindow>();
        _seen = new FilterQuery().With<HeroUIView>().With<TRS>().In(World);
    }

    public override void Run()
    {
        foreach (var unit in _seen)
        {
            var shown = unit.Get<HeroUIView>();
            if (shown.view.IsAlive() && unit.Get<TRS>().tfm is { } body && body.IsAlive())
                shown.view.SetPosition(body.Position + shown.worldOffset, shown.canvasOffset);
        }
    }
}

/// <summary>What the unit's body shows when it is hit.</summary>
public struct UnitFeedbacks
{
    public UnitFeedbacksManager? Manager;
}

/// <summary>Shows that the unit was hit, once.</summary>
public struct VisualBlink;

public sealed class VisualBlinksSystem : EntitySystem
{
    Filter _hit = null!;

    public override void Init() => _hit = new FilterQuery().With<VisualBlink>().With<UnitFeedbacks>().In(World);

    public override void Run()
    {
        foreach (var unit in _hit)
        {
            unit.Get<UnitFeedbacks>().Manager.OrNull()?.PlayGetHit();
            unit.Remove<VisualBlink>();
        }
    }
}
