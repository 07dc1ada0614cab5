// Clothes of units, and the hits that they take instead of who wears them.
namespace Korvel.Vosk.Bindings;

[Natives]
public static class Clothes
{
    static readonly EnumUnitEquipmentSlot[] Slots = Enum.GetValues<EnumUnitEquipmentSlot>();

    public static void AddUnitDresses(Entity unit, List<ProtoUnitEquipment> dresses)
    {
        foreach (var proto in dresses)
        {
            if (unit.Get<ecs.Dresses>().Wears(proto))
                throw new ArgumentException($"The unit wears {proto.strid} already");
            unit.Get<ecs.Dresses>().AddDress(proto, Make(unit, proto));
        }
    }

    /// <summary>Starts the script of a piece that the unit's last hit has worn out.</summary>
    public static void DamageUnitCloth(quill.VM vm, Entity unit)
    {
        ScriptValue.Require(unit);
        foreach (var (proto, dress) in Hit(unit, unit.Has<ecs.LastDamageData>() ? unit.Get<ecs.LastDamageData>().Data.Collider : null))
            if (dress.Has<ecs.Health>() && dress.Get<ecs.Health>().Current <= 0)
            {
                Worlds.Level.NewEntity().Get<ecs.RunScript>().script = proto.script.Start(unit.ToVal(vm), dress.ToVal(vm));
                return;
            }
    }

    /// <summary>Shares a hit among the clothes where it lands: one request for each, for a script to pass on.</summary>
    public static List<Entity> ResolveDressesDamage(Entity unitWithDresses, Entity inflictor, DamageData damageData)
    {
        ScriptValue.Require(unitWithDresses);
        var requests = new List<Entity>();
        float remaining = damageData.Amount;
        foreach (var (_, dress) in Hit(unitWithDresses, damageData.Collider))
        {
            float health = dress.Get<ecs.Health>().Current;
            if (health <= 0)
                continue;
            var share = damageData;
            share.Amount = MathF.Min(health, remaining);
            var request = Worlds.Level.NewEntity();
            request.Set(new ecs.DamageRequest { receiver = dress, inflictor = inflictor, data = share });
            requests.Add(request);
            remaining -= share.Amount;
            if (remaining == 0)
                break;
        }
        return requests;
    }

    static IEnumerable<(ProtoUnitEquipment Proto, Entity Dress)> Hit(Entity unit, Collider? collider)
    {
        if (!unit.Has<ecs.Dresses>() || !collider.IsAlive())
            yield break;
        foreach (var slot in Slots)
            if (unit.Get<ecs.Dresses>().GetProtoDressWithType(slot) is { } proto && unit.Get<ecs.UnitView>().Model!.IsColliderByBodyPart(collider, slot))
                yield return (proto, unit.Get<ecs.Dresses>().GetClothesWithType(slot));
    }

    /// <summary>On the bone of its slot, with a health of its own where it can wear out.</summary>
    static Entity Make(Entity unit, ProtoUnitEquipment proto)
    {
        var bone = unit.Get<ecs.UnitView>().Model!.GetTransformFromEffectorByBodyPart(proto.equipment_slot.FirstOrDefault());
        var piece = Assets.Create<SceneObject>(proto.prefab, bone).Transform;
        piece.LocalPosition = proto.add_transform.t.GetVector();
        var entity = Worlds.Level.NewEntity();
        entity.Set(new ecs.TRS(piece));
        if (proto.maxHp > 0)
            entity.Set(new ecs.Health { Current = proto.maxHp, Max = proto.maxHp });
        return entity;
    }
}
