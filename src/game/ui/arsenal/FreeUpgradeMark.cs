namespace Korvel.Vosk;

/// <summary>Leads to the improvement that costs nothing, until the player has had it.</summary>
public sealed class FreeUpgradeMark : Component
{
    const string Lesson = "FreeImprovement";

    [Authored] SceneObject _view = null!;
    [Authored] Button _button = null!;
    [Authored] InventoryItemView _item = null!;

    public static bool IsWaiting => !Save.Tutorial.IsCompleted(Lesson);

    protected override void OnCreated() => _button.Clicked.Add(() => _item.ShowInfo());

    protected override void OnUpdate()
    {
        bool isSeen = IsWaiting && _item.Owner.IsValid();
        if (_view.ActiveSelf != isSeen)
            _view.SetActive(isSeen);
    }
}
