using System.Globalization;

namespace Korvel.Vosk;

/// <summary>Shows the progress toward a new item, and how much more progress the player gets if he watches a video.</summary>
public sealed class LevelRewardFiller : Component
{
    [Authored] Image _fillingImage = null!, _possibleProgressFillingImage = null!;
    [Authored] Label _itemNameText = null!;
    [Authored] float _fillingTime = 2;

    float _startProgress;
    string _name = "";

    public event Action? OnCompletedFilling;

    public void SetItem(ConfLevelReward item, float startProgress)
    {
        _name = LocalizationHelper.GetTranslationOrTerm(G.Configs.Get<ProtoEquipment>(item.item).name);
        _startProgress = _fillingImage.FillAmount = startProgress;
        SetProgressText(startProgress);
    }

    public void SetProgressText(float progress) =>
        _itemNameText.Text = string.Create(CultureInfo.InvariantCulture, $"{LocalizationHelper.GetTranslationOrTerm("NewItem")} {progress * 100:F0}%");

    /// <param name="possibleAdditionalProgress">Despite its name, the total progress after watching a video, or 0 if there is no video.</param>
    /// <param name="fillingTime">Seconds in which the bar fills, or 0 for the usual time.</param>
    public void FillTo(float mainProgressResult, float possibleAdditionalProgress, bool hidePossibleProgress, float fillingTime)
    {
        float seconds = fillingTime == 0 ? _fillingTime : fillingTime;
        var filling = new Sequence().OwnedBy(this)
            .Append(Tweens.Float(_fillingImage.FillAmount, mainProgressResult, seconds, part => _fillingImage.FillAmount = part).Eased(Ease.OutQuad))
            .Join(Tweens.Float(_startProgress, mainProgressResult, seconds, SetProgressText).Eased(Ease.OutQuad));
        if (hidePossibleProgress)
            _possibleProgressFillingImage.FillAmount = 0;
        else if (possibleAdditionalProgress != 0 && possibleAdditionalProgress != _possibleProgressFillingImage.FillAmount)
            filling.Append(Tweens.Float(mainProgressResult, possibleAdditionalProgress, seconds / 2, part => _possibleProgressFillingImage.FillAmount = part)
                .Eased(Ease.InQuad));
        filling.Call(() => OnCompletedFilling?.Invoke());
    }

    protected override void OnDestroyed() => Tweens.KillAll(this);
}
