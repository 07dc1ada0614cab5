using quill;

namespace Korvel.Vosk;

public static class ConfQuillExtensions
{
    public static VM.Fiber Start(this ConfQuill script, params ReadOnlySpan<Val> args) => Script.Request(script, args);

    /// <summary>Runs a script function that must not wait. The caller has to release the returned fiber, which holds the results.</summary>
    public static VM.Fiber Execute(this ConfQuill script, params ReadOnlySpan<Val> args)
    {
        var fiber = script.Start(args);
        fiber.Retain();
        try
        {
            if (!G.VM.Tick(fiber))
                return fiber;
            G.VM.Stop(fiber);
            throw new Exception($"Still running [{script.module}/{script.fn}]");
        }
        catch
        {
            fiber.Release();
            throw;
        }
    }

    public static bool IsEmpty(ConfQuill? script) => script == null || string.IsNullOrEmpty(script.module) || string.IsNullOrEmpty(script.fn);

    /// <summary>Wraps an object in a value for scripts. The caller has to release the value.</summary>
    public static Val GetVal(this ITyped subject) => Val.NewObj(G.VM, subject, subject.GetIType()!);

    public static float GetValue(this ConfAffix affix, EnumItemQuality quality, uint level) =>
        affix.affixes_info.AtLevel(level + (long)ItemHelper.ConvertQualityToLevel(quality))?.value ?? 0;

    public static Vector3 GetVector(this ConfVec3 vector) => new(vector.x, vector.y, vector.z);

    public static ProtoOutfitEquipment GetOutfitProtoByTier(EnumUnitEquipmentSlot slot, EnumItemTier tier)
    {
        var row = G.Configs.Get<ConfEquipmentOutfitTiersInfo>("@equipment/outfit/equipment_tiers_info")
            .equipments_info.Find(row => row.equipment_type == slot)?.tiers_info.Find(row => row.tier == tier);
        return G.Configs.Get<ProtoOutfitEquipment>((row ?? throw new KeyNotFoundException($"There is no outfit for {slot} of {tier}")).proto);
    }

    public static ProtoWeapon GetWeaponProtoByTier(EnumWeaponType weaponType, EnumItemTier tier)
    {
        var row = G.Configs.Get<ConfWeaponsTiersInfo>("@weapons/weapons_tier_infos")
            .weapons_info.Find(row => row.weapon_type == weaponType)?.tiers_info.Find(row => row.tier == tier);
        return G.Configs.Get<ProtoWeapon>((row ?? throw new KeyNotFoundException($"There is no {weaponType} of {tier}")).proto);
    }
}
