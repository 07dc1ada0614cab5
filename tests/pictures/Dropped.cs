using Korvel.Autogen;
using Korvel.Vosk;

namespace Korvel.Pictures;

/// <summary>An item on its way, as an enemy leaves it behind.</summary>
public sealed class Dropped : Component
{
    [Authored] public string Model = "";
    [Authored] public EnumItemQuality Quality;
    [Authored] public Transform To = null!;

    /// <summary>Otherwise it lies there first.</summary>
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
