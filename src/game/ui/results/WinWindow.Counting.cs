// Shows the parts of the victory window one after another: the tasks, the offer of a video, and the chest.
using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

public sealed partial class WinWindow
{
    /// <summary>Seconds in which the progress and the reward of one task count up.</summary>
    const float TaskSeconds = 0.45f;

    /// <summary>Seconds before another window covers this one, so that the player first sees the coins fly to their counter.</summary>
    const float CoinsFlySeconds = 2;

    /// <summary>Factor by which the pitch of the star sound rises with each star.</summary>
    const float StarPitch = 1.26f;
    const float ShakeSize = 6, ShakeSeconds = 0.2f, FlashSeconds = 0.35f, FlashSize = 2.2f;

    /// <summary>Factor for the speed of the game while the player holds a finger on the window.</summary>
    const float HurrySpeed = 4;

    /// <summary>Number of click sounds while the progress of a task counts up.</summary>
    const int Ticks = 5;

    /// <summary>Added to the pitch with each click sound. The normal pitch is 1.</summary>
    const float TickPitch = 0.06f;

    /// <summary>The stars of the three tasks. For each task, either the won or the missing star is visible.</summary>
    [Authored] SceneObject[] _stars = [], _missingStars = [];

    /// <summary>Flashes behind a star that the player has just won.</summary>
    [Authored] CanvasGroup _flash = null!;

    bool _isAppearing, _isHurried, _areStarsCounted, _isChestCounted;

    void Appear((QuestTask Task, TaskResultView View)[] tasks, int levelInLocation, StockCountersWindow? counters)
    {
        PrepareExits();
        GroupOf(_reward).Alpha = 0;
        _isAppearing = true;
        _areStarsCounted = _isChestCounted = false;
        _reward.Object.SetActive(Ads.CanShow());
        var group = GroupOf(this);
        group.Alpha = 0;
        var sequence = new Sequence().OwnedBy(this)
            .Append(Tweens.Fade(group, 1, 0.5f))
            .Pause(0.3f)
            .Call(() => _locationProgress.ChangeCurrentLevel(levelInLocation + 1))
            .Pause(0.3f);
        for (int i = 0; i < tasks.Length; i++)
        {
            int index = i;
            var (task, view) = tasks[i];
            sequence.Append(CountUp(task, view))
                .Call(() => ShowResult(index, task, view))
                .Pause(i < tasks.Length - 1 ? 0.1f : 0.15f);
        }

        sequence.Call(() => OfferMore(counters))
            .Append(Tweens.Fade(GroupOf(_reward), 1, 0.35f))
            .Call(EndCounting);
    }

    static Tween CountUp(QuestTask task, TaskResultView view)
    {
        int ticks = 0;
        return Tweens.Float(0, 1, TaskSeconds, part =>
        {
            FillTask(task, view, part);
            bool isTickDue = (int)(part * Ticks) > ticks;
            if (isTickDue && task.GetProgress() > 1)
                Tick(++ticks);
        });
    }

    /// <summary>Shows the progress and the reward of a task while they count up.</summary>
    /// <param name="part">How far the numbers have counted up, from 0 to 1.</param>
    static void FillTask(QuestTask task, TaskResultView view, float part)
    {
        view.SetProgress(task.EvaluateProgressString((uint)MathF.Floor(task.GetProgress() * part)));
        view.SetReward((uint)MathF.Floor(task.Reward.Amount * part), task.IsFull ? 0 : task.FullReward);
    }

    static void Tick(int number)
    {
        Sound.SetPitch("count", 1 + TickPitch * number);
        Sound.PlayOneShot("count");
    }

    void ShowResult(int index, QuestTask task, TaskResultView view)
    {
        view.SetDone(task.IsFull, G.TaskTracker.Held[index]);
        if (task.IsFull && index < _stars.Length)
            LandStar(index);
    }

    void LandStar(int index)
    {
        ShowStar(index, true);
        Sound.SetPitch("star", MathF.Pow(StarPitch, index));
        Sound.PlayOneShot("star");
        _flash.Object.SetActive(true);
        _flash.Transform.LocalPosition = _stars[index].Transform.LocalPosition;
        Tweens.Float(0, 1, FlashSeconds, part =>
        {
            _flash.Alpha = 1 - part;
            _flash.Transform.LocalScale = new(1 + (FlashSize - 1) * part);
        }).Eased(Ease.OutQuad).OwnedBy(_flash);
        var window = (RectTransform)Transform;
        Tweens.Float(0, 1, ShakeSeconds, part => window.AnchoredPosition = new(0, ShakeSize * (1 - part) * MathF.Sin(part * 5 * MathF.PI))).OwnedBy(this);
    }

    void ShowStar(int index, bool isWon)
    {
        if (index >= _stars.Length)
            return;
        _stars[index].SetActive(isWon);
        _missingStars[index].SetActive(!isWon);
    }

    void OfferMore(StockCountersWindow? counters)
    {
        counters?.ShowScreenCoins();
        _reward.SetCalculateRewardFunc(power => power * TotalReward);
        if (_reward.Object.ActiveSelf)              // false if the advertising service was not ready when the window appeared
            _reward.Begin();
    }

    void EndCounting()
    {
        float pause = _isChestCounted && IsCoveredSoon() ? CoinsFlySeconds : 0;
        new Sequence().OwnedBy(this).Pause(pause).Call(() =>
        {
            _areStarsCounted = true;
            OpenChest();
        });
    }

    /// <summary>Whether another window opens next, for example because a chest is full or the player has reached a new profile level.</summary>
    bool IsCoveredSoon()
    {
        bool isFirstVictory = !G.TaskTracker.Held.Contains(true);           // a level that was won before has at least one star
        bool hasNewProfileLevel = G.Character.GetTotalExpCount() >= G.Character.GetRequiredExpForLevel();
        return _chestProgress.IsFull || isFirstVictory || hasNewProfileLevel;
    }

    /// <summary>Opens the chest if it is full. Waits for the stars, because the open chest covers them.</summary>
    void OpenChest()
    {
        if (!_areStarsCounted || !_isChestCounted)
            return;
        _isChestCounted = false;
        GameEventsService.MakeEvent("LevelWinWnd_OpenChest");
    }

    void EndAppearing()
    {
        SetHurry(false);
        _isAppearing = false;
    }

    void SetHurry(bool isHurried)
    {
        if (isHurried != _isHurried)
            TimeService.Instance!.SetTimeScale(isHurried ? HurrySpeed : 1);
        _isHurried = isHurried;
    }
}
