namespace Korvel.Vosk;

public enum RewardStatus
{
    PlayerNeedsReward,
    PlayerRefused,
}

public delegate void RewardWindowResult(RewardStatus status);

/// <summary>Offers an item, and shows its 3D model. SetCallback and SetItem have to be called before the window opens.</summary>
public sealed class ItemRewardWindow : ParameterlessWindow
{
    const string Stage = "UI/ItemPreviews/RewardPreviewContainer";

    [Authored] Localize _titleParams = null!;
    [Authored] Button _nextButton = null!;
    [Authored] RawImage _picture = null!;

    PreviewContainer _itemPreviewContainer = null!;
    BaseItemPreviewer? _itemPreviewer;
    RewardWindowResult? _callback;

    public override int ZOrder => -1;

    public void SetCallback(RewardWindowResult callback) => _callback = callback;

    public void SetItem(uint reward)
    {
        var proto = G.Configs.Get<ProtoEquipment>(reward);
        var previewer = GetOrCreatePreviewerForItem();
        previewer.SetCamera(_itemPreviewContainer.Camera);
        previewer.ChangeItem(proto.preview_path.Length > 0 ? proto.preview_path : proto.prefab);
        string kind = LocalizationHelper.GetItemTermByType(proto.type);
        _titleParams.SetParameter("Weapon", (LocalizationHelper.GetTranslation(kind) ?? Localization.Translate(proto.name)).InCapitals());
    }

    public BaseItemPreviewer GetOrCreatePreviewerForItem()
    {
        if (_itemPreviewer == null)
        {
            _itemPreviewer = FactorySectionItemPreview.CreateDefaultPreview();
            _itemPreviewer.SetContainer(_itemPreviewContainer);
        }
        return _itemPreviewer;
    }

    public void OnRewardSectionResult(EnumRewardResult result) => result.Call(OnPlayerSkipReward, OnPlayerFailReward, OnPlayerNeedReward);

    public void OnPlayerSkipReward() => _callback?.Invoke(RewardStatus.PlayerRefused);

    /// <summary>Does nothing: the window stays open, so the player can try again.</summary>
    public void OnPlayerFailReward() { }

    public void OnPlayerNeedReward() => _callback?.Invoke(RewardStatus.PlayerNeedsReward);

    protected override void OnInit()
    {
        _nextButton.Clicked.Add(OnPlayerNeedReward);
        _itemPreviewContainer = Assets.Create<PreviewContainer>(Stage);
        _picture.Source = _itemPreviewContainer.Picture;
        OnClose += _ => Destroy(_itemPreviewContainer.Object);
    }
}
