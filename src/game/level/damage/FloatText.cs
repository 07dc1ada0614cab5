namespace ecs;

/// <summary>Shows a short text that rises from a point in the level, such as the damage of a hit.</summary>
public struct FloatTextEvent
{
    public Vector3 worldPos;

    /// <summary>Metres above worldPos at which the text starts.</summary>
    public float offset;
    public string text;
    public float fontSize;
    public Color color;
    public bool worldSpace;

    /// <summary>Point in the level to which the text flies. If zero, the text only rises.</summary>
    public Vector3 target;
    public bool isCritical;
    public float duration;

    /// <summary>Moves the text up, together with its target if it has one.</summary>
    internal void Raise(float metres)
    {
        worldPos += metres * Vector3.UnitY;
        if (target != Vector3.Zero)
            target += metres * Vector3.UnitY;
    }
}

/// <summary>Shows the damage of each hit, and "Headshot" after a deadly head shot. Leaves out hits on the player.</summary>
public sealed class SendDamageFloatTextEventsSystem : EntitySystem
{
    static readonly Color Critical = new(1, 0.388124f, 0.0941176f), Ordinary = new(1, 0.7975f, 0), Headshot = new(1, 0.1650943f, 0.2129552f);

    Filter _hits = null!;
    readonly HashSet<Entity> _shotInTheHead = [];

    public override void Init() => _hits = new FilterQuery().With<DamageEvent>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        _shotInTheHead.Clear();
        foreach (var hit in _hits)
        {
            var (receiver, data) = (hit.Get<DamageEvent>().receiver, hit.Get<DamageEvent>().data);
            if (!receiver.Has<Unit>() || receiver.Has<IsPlayerControlTag>() || data.Amount == 0)
                continue;
            var bar = receiver.TryGet(out HealthView view) ? view.GetHPBar().OrNull() : null;
            var text = new FloatTextEvent
            {
                fontSize = 55, color = data.IsCritical ? Critical : Ordinary, text = $"{(int)MathF.Round(data.Amount)}",
                worldPos = data.Point, isCritical = data.IsCritical, duration = data.IsCritical ? 0.9f : 0.7f,
                target = bar?.Transform.Position ?? default,
            };
            hit.Set(text);
            if (!IsDeadlyHeadShot(receiver, data.Collider))
                continue;
            if (!_shotInTheHead.Add(receiver))      // a shotgun can hit the head several times, but "Headshot" appears once
                continue;
            var word = new FloatTextEvent
            {
                fontSize = 60, color = Headshot, text = $"{Localization.Translate("Headshot")} <sprite=0 color=#{Headshot.ToHex()}>",
                worldPos = text.worldPos, target = text.target, duration = 1.5f,
            };
            word.Raise(1.8f);
            World.NewEntity().Set(word);
        }
    }

    static bool IsDeadlyHeadShot(Entity receiver, Collider? collider)
    {
        if (receiver.Get<Health>().IsAlive || collider is null)
            return false;
        return receiver.Get<UnitView>().Model?.IsColliderHead(collider) == true;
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
            text.text = Localization.Translate("crit!");
            text.Raise(0.9f);
            text.duration += 0.8f;
            _window.ShowUIText(text);
        }
    }
}
