// Health, and the bars that show it.
// Scripts use the public members by name, so do not rename them.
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

/// <summary>Damage cannot reduce the unit's health below HealthForActivate.</summary>
public struct ImmortalHealthActivator
{
    public float HealthForActivate;
}

public struct HealthView
{
    [NotForScripts] public List<BaseStatBar>? Views;

    /// <summary>Returns the bars that still exist, and removes the others from Views.</summary>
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

/// <summary>Moves and scales the health bar of an object with an unusual size.</summary>
[AuthoredRecord]
public struct HealthBarOffsets
{
    [Authored] public Vector3 Position, Scale;
}

/// <summary>Portrait that follows a unit, with bars for the unit's health and charge.</summary>
public struct HeroUIView : IRemovable
{
    [NotForScripts] public HeroView? view;

    /// <summary>Offset from the unit to its portrait, in metres.</summary>
    public Vector3 worldOffset;

    /// <summary>Additional offset of the unit's portrait, in canvas units.</summary>
    public Vector3 canvasOffset;

    [NotForScripts]
    public void OnRemoved()
    {
        if (view.IsAlive())
            EngineObject.Destroy(view.Object);
        view = null;
    }
}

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

/// <summary>Effects that the unit's body shows when it is hit.</summary>
public struct UnitFeedbacks
{
    public UnitFeedbacksManager? Manager;
}

/// <summary>Makes a unit's body show its hit effects once.</summary>
[NotInUse]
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
