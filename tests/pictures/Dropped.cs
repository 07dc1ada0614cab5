using Korvel.Autogen;
using Korvel.Vosk;

namespace Korvel.Pictures;

/// <summary>Shows an item that an enemy has dropped and that flies to the player.</summary>
public sealed class Dropped : Component
{
    [Authored] public string Model = "";
    [Authored] public EnumItemQuality Quality;
    [Authored] public Transform To = null!;

    /// <summary>Whether the item flies to the player at once, instead of lying on the ground first.</summary>
    [Authored] public bool IsFast;

    protected override void OnFirstRun()
    {
        var drop = GetComponent<DropLoot>()!;
        drop.SetPosition(Transform.Position);
        drop.SetItem(new() { prefab = Model });
        drop.SetQuality(Quality);
        drop.SetPlayerTransform(To);
        drop.StartAnimation(IsFast);
    }
}
