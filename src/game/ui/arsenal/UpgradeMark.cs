namespace Korvel.Vosk;

/// <summary>Stands beside what the player should improve now, and leads there with one touch.</summary>
public sealed class UpgradeMark : Component
{
    [Authored] SceneObject _view = null!;
    [Authored] Button _button = null!;
    [Authored] Localize _text = null!;
    [Authored] EquipmentView _equipment = null!;

    SlotData? _slot;
    bool _isFree;

    protected override void OnCreated() => _button.Clicked.Add(() => _slot?.View.ShowInfo());

    protected override void OnUpdate()
    {
        var worn = Advice.FindSlotToImprove();
        var slot = worn == null ? null : _equipment.FindSlot(worn.Conf.name);
        if ((slot, Advice.IsImprovementFree) == (_slot, _isFree))
            return;
        (_slot, _isFree) = (slot, Advice.IsImprovementFree);
        _view.SetActive(slot != null);
        if (slot == null)
            return;
        _text.Term = _isFree ? "Arsenal/FreeUpgrade" : "Arsenal/Upgrade";
        StandBeside(slot);
    }

    /// <summary>On the side of the character; it must not cover the muzzle of a rifle, also while it pulses.</summary>
    void StandBeside(SlotData slot)
    {
        const float Gap = 12;
        bool isLeft = ((RectTransform)slot.Root).AnchoredPosition.X < 0;
        var rect = (RectTransform)Transform;
        rect.SetParent(slot.Root, keepWorldPose: false);
        rect.AnchorMin = rect.AnchorMax = new(isLeft ? 1 : 0, 0.5f);
        rect.Pivot = new(isLeft ? 0 : 1, 0.5f);
        rect.AnchoredPosition = new(isLeft ? Gap : -Gap, 0);
    }
}
