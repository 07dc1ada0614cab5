using Korvel.Vosk.Bindings;

namespace ecs;

/// <summary>What a unit wears: each piece is an entity of its own, in the order in which they were put on.</summary>
public partial struct Dresses
{
    List<(ProtoUnitEquipment Proto, Entity Entity)>? _worn;

    /// <summary>The first in this slot, or none.</summary>
    public readonly Entity GetClothesWithType(EnumUnitEquipmentSlot type) => Find(type).Entity;

    public readonly ProtoUnitEquipment? GetProtoDressWithType(EnumUnitEquipmentSlot type) => Find(type).Proto;

    public readonly bool Has(Entity item) => _worn?.Exists(dress => dress.Entity == item) == true;

    [NotForScripts]
    public readonly bool Wears(ProtoUnitEquipment proto) => _worn?.Exists(dress => ReferenceEquals(dress.Proto, proto)) == true;

    public void AddDress(ProtoUnitEquipment dress, Entity dressEntity)
    {
        if (Wears(dress))
            throw new ArgumentException($"The unit wears {dress.strid} already");
        (_worn ??= []).Add((dress, dressEntity));
    }

    /// <summary>Forgets the piece, and leaves it where it is.</summary>
    public readonly void Remove(Entity item)
    {
        if (_worn?.RemoveAll(dress => dress.Entity.SameAs(item)) is null or 0)
            throw new ArgumentException($"The unit does not wear {item}");
    }

    public readonly void DeleteDress(ProtoUnitEquipment proto)
    {
        int known = _worn?.FindIndex(dress => ReferenceEquals(dress.Proto, proto)) ?? -1;
        if (known < 0)
            throw new ArgumentException($"The unit does not wear {proto.strid}");
        Integration.DestroyEntity(_worn![known].Entity);
        _worn.RemoveAt(known);
    }

    readonly (ProtoUnitEquipment Proto, Entity Entity) Find(EnumUnitEquipmentSlot type) =>
        _worn?.Find(dress => dress.Proto.equipment_slot.FirstOrDefault() == type) ?? default;
}
