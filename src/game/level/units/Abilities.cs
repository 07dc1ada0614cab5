// Abilities of a unit. An ability runs a script and costs some of the unit's charge.
using quill;

namespace ecs;

public struct Abilities
{
    public enum Intention { OK, TOGGLE, BUSY, NO_STAMINA, COOLDOWN }

    [NotForScripts] public List<Ability>? items;

    [NotForScripts]
    public void Add(ConfAbility conf) => (items ??= []).Add(new(conf, 0));

    [NotForScripts]
    public readonly Ability? GetActive() => items?.Find(ability => ability.State != EnumAbilityState.NONE);

    [NotForScripts]
    public readonly Ability? GetAbility(ConfAbility conf) => items?.Find(ability => ReferenceEquals(ability.Conf, conf));

    [NotForScripts]
    public readonly Ability? Find(string name) => items?.Find(ability => ability.Conf.name == name);

    public readonly ConfAbility? FindAbility(string name) => Find(name)?.Conf;

    public readonly void SetState(ConfAbility conf, EnumAbilityState state)
    {
        if (GetAbility(conf) is { } ability)
            ability.State = state;
    }

    public readonly EnumAbilityState GetState(ConfAbility conf) => GetAbility(conf)?.State ?? EnumAbilityState.NONE;

    [NotForScripts]
    public readonly Intention CheckNewAbilityIntention(ConfAbility conf, uint stamina, double time)
    {
        var asked = GetAbility(conf) ?? throw new ArgumentException($"The unit has no ability \"{conf.name}\"");
        if (asked.GetCooldownFraction(time) > 0)
            return Intention.COOLDOWN;
        if (conf.stamina_cost > stamina)
            return Intention.NO_STAMINA;
        if (GetActive() is not { } active)
            return Intention.OK;
        if (!active.Conf.can_toggle)
            return Intention.BUSY;
        return ReferenceEquals(active, asked) ? Intention.TOGGLE : Intention.OK;
    }

    public readonly bool CanApplyAbility(Entity self, ConfAbility conf) =>
        CheckNewAbilityIntention(conf, self.Get<Stamina>().current, Clock.Time) == Intention.OK;

    public readonly void ApplyAbility(Entity self, ConfAbility conf) => self.Set(new ApplyAbilityEvent { conf = conf });

    public readonly void StopActive(Entity self) => self.Add<StopActiveAbilityEvent>();
}

public sealed class Ability(ConfAbility conf, double time)
{
    public ConfAbility Conf { get; } = conf;

    /// <summary>Entity that runs the ability's script. It is not the unit.</summary>
    public Entity ScriptEntity { get; set; }

    public EnumAbilityState State { get; set; }

    public double CooldownEnd { get; private set; } = time;

    /// <summary>Starts the waiting time until the ability can be used again.</summary>
    public void CalcCooldownEndStamp(double time) => CooldownEnd = time + Conf.cooldown;

    public void ClearCooldownEndStamp(double time) => CooldownEnd = time;

    /// <summary>Returns how much of the waiting time is left: 1 just after use, 0 when the ability is ready.</summary>
    public float GetCooldownFraction(double time)
    {
        float left = (float)(CooldownEnd - time);
        if (Conf.cooldown > 0)
            return Maths.Clamp01(left / Conf.cooldown);
        return left >= 0 && CooldownEnd > 0 ? 1 : 0;
    }
}

public struct ApplyAbilityEvent
{
    public ConfAbility conf;
}

public struct StopActiveAbilityEvent;

/// <summary>Starts and stops abilities when a script asks for it.</summary>
public sealed class ApplyAbilitySystem : EntitySystem
{
    Filter _all = null!, _starts = null!, _stops = null!;

    public override void Init()
    {
        _all = new FilterQuery().With<Abilities>().In(World);
        _starts = new FilterQuery().With<Abilities>().With<ApplyAbilityEvent>().With<Stamina>().Without<DisabledTag>().In(World);
        _stops = new FilterQuery().With<Abilities>().With<StopActiveAbilityEvent>().In(World);
    }

    public override void Run()
    {
        foreach (var unit in _all)
            if (unit.Get<Abilities>().GetActive() is { ScriptEntity: { IsNull: false, IsAlive: false } } ended)
                (ended.State, ended.ScriptEntity) = (EnumAbilityState.NONE, default);
        foreach (var unit in _stops)
            if (unit.Get<Abilities>().GetActive() is { } active)
            {
                active.State = EnumAbilityState.NONE;
                StopScript(active);
            }
        foreach (var unit in _starts)
            Apply(unit, unit.Get<ApplyAbilityEvent>().conf);
    }

    void Apply(Entity unit, ConfAbility conf)
    {
        ref var stamina = ref unit.Get<Stamina>();
        var abilities = unit.Get<Abilities>();
        var intention = abilities.CheckNewAbilityIntention(conf, stamina.current, Clock.Time);
        if (intention is not (Abilities.Intention.OK or Abilities.Intention.TOGGLE))
            return;
        if (abilities.GetActive() is { } active)
            StopScript(active);
        if (intention == Abilities.Intention.TOGGLE)
            return;
        var asked = abilities.GetAbility(conf)!;
        asked.CalcCooldownEndStamp(Clock.Time);
        asked.State = EnumAbilityState.PREPARE;
        stamina.current -= conf.stamina_cost;
        unit.Add<StaminaChangeEvent>();
        asked.ScriptEntity = World.NewEntity();
        var type = (IType)G.VM.types.ResolveNamedByPath("ConfAbility")!;
        asked.ScriptEntity.Get<RunScript>().script = conf.script.Start(unit.ToVal(G.VM), Val.NewObj(G.VM, conf, type));
    }

    static void StopScript(Ability ability)
    {
        if (ability.ScriptEntity.IsAlive)
            ability.ScriptEntity.Get<RunScript>().force_stop = true;
    }
}
