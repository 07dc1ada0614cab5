// Every hit is an event that lives for one run of the level's systems: it lowers the health of whom it meets, shows its
// number and answers the scripts that wait for it, in this order.
using Korvel.Engine.Entities;
using Korvel.Vosk;

namespace ecs;

public sealed class DamageSystem : EntitySystem
{
    Filter _hits = null!;

    public override void Init() => _hits = new FilterQuery().With<DamageEvent>().Without<NeedDestroy>().In(World);

    public override void Run()
    {
        foreach (var hit in _hits)
        {
            var (receiver, data) = (hit.Get<DamageEvent>().receiver, hit.Get<DamageEvent>().data);
            if (!receiver.IsAlive)
                continue;
            if (!receiver.Get<Health>().IsImmortal)
            {
                receiver.Get<LastDamageData>().Data = data;
                ref var health = ref receiver.Get<Health>();
                health.Current = health.Current < data.Amount ? 0 : health.Current - (int)MathF.Round(data.Amount);
            }
            hit.Get<NeedDestroy>();
        }
    }
}

/// <summary>The number of each hit on somebody else than the player, and a word for a deadly one on the head.</summary>
public sealed class SendDamageFloatTextEventsSystem : EntitySystem
{
    static readonly Colour Critical = new(1, 0.388124f, 0.0941176f), Ordinary = new(1, 0.7975f, 0), Headshot = new(1, 0.1650943f, 0.2129552f);

    Filter _hits = null!;

    public override void Init() => _hits = new FilterQuery().With<DamageEvent>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        foreach (var hit in _hits)
        {
            var (receiver, data) = (hit.Get<DamageEvent>().receiver, hit.Get<DamageEvent>().data);
            if (!receiver.Has<Unit>() || receiver.Has<IsPlayerControlTag>() || data.Amount == 0)
                continue;
            var bar = receiver.Has<HealthView>() ? receiver.Get<HealthView>().GetHPBar().OrNull() : null;
            var text = new FloatTextEvent
            {
                fontSize = 55, color = data.IsCritical ? Critical : Ordinary, text = $"{(int)MathF.Round(data.Amount)}",
                worldPos = data.Point, isCritical = data.IsCritical, duration = data.IsCritical ? 0.9f : 0.7f,
                target = bar?.Transform.Position ?? default,
            };
            hit.Set(text);
            if (receiver.Get<Health>().IsAlive || data.Collider is not { } collider || receiver.Get<UnitView>().Model?.IsColliderHead(collider) != true)
                continue;
            World.NewEntity().Set(new FloatTextEvent
            {
                fontSize = 60, color = Headshot, text = $"Headshot <sprite=0 color=#{Headshot.ToHex()}>",
                worldPos = text.worldPos + 1.8f * Vector3.UnitY, target = text.target + 1.8f * Vector3.UnitY, duration = 1.5f,
            });
        }
    }
}

public sealed class FloatTextSystem : EntitySystem
{
    FloatTextWindow _window = null!;
    Filter _texts = null!;

    public override void Init()
    {
        _window = UI.Show<FloatTextWindow>();
        _texts = new FilterQuery().With<FloatTextEvent>().In(World);
    }

    public override void Run()
    {
        foreach (var entity in _texts)
        {
            ref var text = ref entity.Get<FloatTextEvent>();
            if (text.worldSpace)
                _window.ShowWorldText(text);
            else
                _window.ShowUIText(text);
            if (!text.isCritical)
                continue;
            text.text = "crit!";
            text.worldPos += 0.9f * Vector3.UnitY;
            text.target += 0.9f * Vector3.UnitY;
            text.duration += 0.8f;
            _window.ShowUIText(text);
        }
    }
}

public sealed class DamageWaitSystem : EntitySystem
{
    Filter _waits = null!, _hits = null!;

    public override void Init()
    {
        _waits = new FilterQuery().With<DamageWaitRequest>().Without<DoneTag>().In(World);
        _hits = new FilterQuery().With<DamageEvent>().In(World);
    }

    public override void Run()
    {
        if (_hits.Count == 0)
            return;
        foreach (var wait in _waits)
        {
            ref var request = ref wait.Get<DamageWaitRequest>();
            bool isHit = false;
            foreach (var hit in _hits)
            {
                ref var damage = ref hit.Get<DamageEvent>();
                if (!damage.receiver.SameAs(request.waiter))
                    continue;
                (request.result_inflictor, request.Data, isHit) = (damage.inflictor, damage.data, true);
            }
            if (isHit)
                wait.Get<DoneTag>();
        }
    }
}

public sealed class WaitShootEventSystem : EntitySystem
{
    Filter _waits = null!, _shots = null!;

    public override void Init()
    {
        _waits = new FilterQuery().With<WaitShootEventRequest>().Without<DoneTag>().In(World);
        _shots = new FilterQuery().With<ShootEvent>().In(World);
    }

    public override void Run()
    {
        if (_waits.Count == 0)
            return;
        foreach (var shot in _shots)
            foreach (var wait in _waits)
                if (wait.Get<WaitShootEventRequest>().TargetShooter is var wanted && (wanted.IsNull || wanted.SameAs(shot.Get<ShootEvent>().Shooter)))
                    wait.Get<DoneTag>();
    }
}
