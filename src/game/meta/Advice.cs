namespace Korvel.Vosk;

/// <summary>What the player should improve now. Marks lead there, from the window of a result to the button, and go out when it is done.</summary>
public static class Advice
{
    const string FreeImprovement = "FreeImprovement";

    /// <summary>The first improvement costs nothing, whatever it is that he improves.</summary>
    public static bool IsImprovementFree => !Save.Tutorial.IsCompleted(FreeImprovement);

    /// <summary>The free one has been had.</summary>
    public static void EndFreeImprovement() => Save.Tutorial.AddCompleted(FreeImprovement);

    /// <summary>
    /// Where he wears it: the rifle while that is free, then whatever he can pay, a weapon before clothes and the strongest first. What
    /// something better lies ready for comes last.
    /// </summary>
    public static EquipmentSlot? FindSlotToImprove()
    {
        var worn = G.Character.Equipment;
        if (IsImprovementFree && worn.FindSlot(EnumUnitEquipmentSlot.WEAPON_2) is { Occupied: true } rifle && !rifle.Item.IsMaxCraftLevel())
            return rifle;
        return worn.Slots.Where(static slot => slot.GetProtoEquipment() is { upgrade_resource: not 0 } && G.Character.CanImprove(slot.Item, isFree: false))
            .MaxBy(slot => (G.Character.Inventory.GetBestItemForEquip(slot.Conf.name, worn).IsSame(slot.Item), slot.Item.Weapon != null, slot.Item.CalculatePower()));
    }
}
