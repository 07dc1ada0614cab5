namespace Korvel.Vosk;

/// <summary>What the player should improve now. Marks lead there, from the window of a result to the button, and go out when it is done.</summary>
public static class Advice
{
    /// <summary>
    /// Scripts set it at the end of each level: he has lost it, or the next one is meant for somebody stronger. An improvement ends it too,
    /// so that nobody is urged to spend all that he has.
    /// </summary>
    public static readonly VarName IsWeak = new("IsWeak");

    const string FreeImprovement = "FreeImprovement";

    /// <summary>The first improvement costs nothing, whatever it is that he improves.</summary>
    public static bool IsImprovementFree => !Save.Tutorial.IsCompleted(FreeImprovement);

    /// <summary>The free one has been had.</summary>
    public static void EndFreeImprovement() => Save.Tutorial.AddCompleted(FreeImprovement);

    /// <summary>
    /// Where he wears it: the rifle while that is free, and what he can pay when he is too weak, a weapon before clothes and the strongest
    /// first. Nothing for which something better lies ready.
    /// </summary>
    public static EquipmentSlot? FindSlotToImprove()
    {
        var worn = G.Character.Equipment;
        if (IsImprovementFree)
            return worn.FindSlot(EnumUnitEquipmentSlot.WEAPON_2) is { Occupied: true } rifle && !rifle.Item.IsMaxCraftLevel() ? rifle : null;
        if (!G.LMemory.GetOrBool(IsWeak, false))
            return null;
        EquipmentSlot? best = null;
        foreach (var slot in worn.Slots)
            if (slot.GetProtoEquipment() is { upgrade_resource: not 0 } && G.Character.CanImprove(slot.Item, isFree: false)
                && (best == null || RankOf(slot).CompareTo(RankOf(best)) > 0)
                && G.Character.Inventory.GetBestItemForEquip(slot.Conf.name, worn).IsSame(slot.Item))
                best = slot;
        return best;
    }

    static (bool, int) RankOf(EquipmentSlot slot) => (slot.Item.Weapon != null, slot.Item.CalculatePower());
}
