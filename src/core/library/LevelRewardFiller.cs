using System.Globalization;
using Korvel.Autogen;

namespace Korvel.Vosk.Core;

/// <summary>Shows a reward whose icon fills with color as the player wins levels. The methods expect the progress in percent. Not in use.</summary>
public sealed class LevelRewardFiller : Component
{
    [Authored] float _fillingTime = 2;

    float _startProgress;
    Image _backgroundImage = null!, _fillingImage = null!;
    Label _progressText = null!;

    public event Action? OnCompletedFilling;

    public void SetItem(ConfLevelRewardItem item, float startProgress)
    {
        _startProgress = startProgress;
        _backgroundImage.Sprite = Assets.Load<Sprite>(item.hidedPreviewIcon);
        _fillingImage.Sprite = Assets.Load<Sprite>(item.openPreviewIcon);
        _fillingImage.FillAmount = startProgress / 100;
        SetProgressText(startProgress);
    }

    public void SetProgressText(float progress) => _progressText.Text = string.Create(CultureInfo.InvariantCulture, $"{progress:F0}%");

    public void FillTo(float progress) => new Sequence()
        .Append(Tweens.Float(() => _fillingImage.FillAmount, value => _fillingImage.FillAmount = value, progress / 100, _fillingTime).Eased(Ease.OutQuad))
        .Join(Tweens.Float(_startProgress, progress, _fillingTime, SetProgressText).Eased(Ease.OutQuad))
        .Call(() => OnCompletedFilling?.Invoke())
        .OwnedBy(this);

    protected override void OnCreated()
    {
        _backgroundImage = Find<Image>("BackgroundImg");
        _fillingImage = Find<Image>("FilledImg");
        _fillingImage.Fill = FillKind.Straight;
        _progressText = Find<Label>("ProgressText");
    }

    protected override void OnDestroyed() => Tweens.KillAll(this);

    T Find<T>(string name) where T : class => (Transform.FindRecursive(name)?.Object
        ?? throw new NullReferenceException($"{Transform.GetFullPath()} has no \"{name}\"")).AsComponent<T>();
}
