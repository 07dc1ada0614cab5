using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

/// <summary>Offers a second life to the player who has fallen. If he does not take it in time, the fight is lost.</summary>
[ScriptType]
public sealed class ReviveWindow : ParameterlessWindow
{
    [Authored] Slider _timerSlider = null!;
    [Authored] Label _timerText = null!, _emptyLootText = null!;
    [Authored] SceneObject _lootCaption = null!;
    [Authored] RewardsInfo _loot = null!;
    [Authored] RewardButton _reviveButton = null!;
    [Authored] Button _freeReviveButton = null!, _noThanksButton = null!;
    [Authored] float _timerStartValue = 5, _showNoThanksAfterSeconds = 2;

    float _timer;
    bool _isFreeRevive;

    public override int ZOrder => -10;

    /// <summary>Sets whether the player gets the second life without watching a video.</summary>
    public void SetFreeRevive(bool isFree) => _isFreeRevive = isFree;

    /// <summary>Sets the items that the player loses if he does not take the second life.</summary>
    public void SetItems(List<Item> items)
    {
        _loot.Clear();
        _loot.AddElements(items);
    }

    protected override void OnInit()
    {
        _reviveButton.SetPlacement("ReviveWindow");
        _reviveButton.SetHandler(received =>
        {
            if (received)
                GameEventsService.MakeEvent("Revive_Accept");
        });
        _freeReviveButton.Clicked.Add(() => GameEventsService.MakeEvent("Revive_Accept"));
        _noThanksButton.Clicked.Add(() => GameEventsService.MakeEvent("Revive_Cancel"));
    }

    protected override void OnShowed()
    {
        StopAllRoutines();
        Object.GetOrCreate<CanvasGroup>().Alpha = 1;
        StartRoutine(CountDown());
        _noThanksButton.Object.SetActive(false);
        _emptyLootText.Object.SetActive(_loot.IsEmpty);
        _lootCaption.SetActive(!_loot.IsEmpty);
        bool isFree = _isFreeRevive || !Ads.CanShow();
        _freeReviveButton.Object.SetActive(isFree);
        _reviveButton.Object.SetActive(!isFree);
        if (!isFree)
            _reviveButton.Begin();
    }

    IEnumerator CountDown()
    {
        bool canAnswer = false;                 // a finger that is still down from the fight has to be lifted first
        _timer = _timerStartValue;
        while (_timer > 0)
        {
            canAnswer |= !Pointer.Current.IsDown;
            _timerSlider.Normalized = _timer / _timerStartValue;
            _timerText.Text = $"{(int)_timer}";
            if (!_noThanksButton.Object.ActiveSelf && _showNoThanksAfterSeconds < _timerStartValue - _timer)
                _noThanksButton.Object.SetActive(true);
            yield return null;
            if (canAnswer && Host.Current.HasFocus)
                _timer -= Clock.DeltaTime;
        }
        // Hides the window, but waits some frames for a tap that the player made at the last moment.
        var offer = Object.GetOrCreate<CanvasGroup>();
        offer.Alpha = 0;
        for (int frame = 0; frame < 4 && !IsAnswered; frame++)
            yield return null;
        offer.Alpha = IsAnswered ? 1 : 0;
        while (IsAnswered)
            yield return null;
        GameEventsService.MakeEvent("Revive_Cancel");
    }

    /// <summary>Whether the player touches a button or watches a video. During a video, Clock.Scale is 0.</summary>
    bool IsAnswered => Clock.Scale == 0 || GetComponentsInChildren<Button>().Exists(static button => button.Pressed > 0);
}
