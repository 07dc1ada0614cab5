using System.Globalization;
using Korvel.Settings;

namespace Korvel.Vosk.Core
{
    public interface ITimeReward
    {
        bool IsAvailable { get; }

        bool TryGetReward(out ConfRewardItem? reward);
    }

    /// <summary>Takes the place of a reward that is switched off in <see cref="BuildSettings"/>.</summary>
    public sealed class NullTimeReward : ITimeReward, IPersistent
    {
        public bool IsAvailable => false;

        public bool TryGetReward(out ConfRewardItem? reward)
        {
            reward = null;
            return false;
        }

        public void Load(DataGame data) { }

        public void Save(DataGame data) { }
    }
}

namespace Korvel.Vosk
{
    /// <summary>The rewards for returning to the game.</summary>
    public sealed class TimeRewards
    {
        public ITimeReward Offline { get; private set; } = new NullTimeReward();

        public ITimeReward Daily { get; private set; } = new NullTimeReward();

        /// <summary>Creates the rewards. Must be called before the saved game is loaded.</summary>
        public void Init()
        {
            InitOfflineReward();
            InitDailyReward();
        }

        public void InitOfflineReward()
        {
            if (!BuildSettings.OFFLINE_REWARD_ENABLE)
                return;
            Offline = new OfflineReward(G.Configs.Get<ConfOfflineReward>("@time_rewards/offline_reward"));
            Log.Info("TimeRewards: Offline reward initiated.");
        }

        public void InitDailyReward()
        {
            if (!BuildSettings.DAILY_REWARD_ENABLE)
                return;
            Daily = new DailyReward(G.Configs.Get<ConfDailyReward>("@time_rewards/daily_reward"));
            Log.Info("TimeRewards: Daily reward initiated.");
        }
    }

    /// <summary>One reward a day. A player who is more than a day late begins again with the first day.</summary>
    public sealed class DailyReward : ITimeReward, IPersistent
    {
        static readonly TimeSpan Wait = TimeSpan.FromDays(1);

        readonly ConfDailyReward _rewards;
        DateTime _lastEntryTime, _nextRewardTime;
        DateTime? _enterTime;

        public DailyReward(ConfDailyReward rewards)
        {
            _rewards = rewards;
            // The time comes from a web server, because the player could change the clock of his computer.
            NetTime.Instance.IsAvailable.Watch(isAvailable => _enterTime = isAvailable ? NetTime.Instance.Time : null);
        }

        public bool IsAvailable => _enterTime != null;

        /// <summary>The day whose reward comes next, beginning at 0.</summary>
        public int DayIndex { get; set; }

        public int DaysCount => _rewards.days.Count;

        /// <summary>Whether a reward can be collected. The reward of the first day is always available.</summary>
        public bool HasRewardNotReceived() => _enterTime >= _nextRewardTime || DayIndex < 1;

        public bool RewardIsWasted() => _enterTime is { } entered && entered.ToUniversalTime() - _nextRewardTime.ToUniversalTime() > Wait;

        /// <summary>Returns the day's reward. Skips unique items that the player already owns.</summary>
        public ConfRewardItem GetItemForTheDay(int dayIndex)
        {
            var items = _rewards.days[dayIndex].items;
            return items.uniqueItems.Find(reward => G.Character.Inventory.GetTotalAmount(reward.item.proto_id) <= 0) ?? items.reserveItem;
        }

        public void Claim()
        {
            DayIndex = Math.Min(DayIndex + 1, DaysCount - 1);
            ResetTime();
        }

        /// <summary>Returns the reward that is due now. Call <see cref="Claim"/> after giving it to the player.</summary>
        public bool TryGetReward(out ConfRewardItem? reward)
        {
            reward = null;
            if (RewardIsWasted())
                ResetReward();
            else if (HasRewardNotReceived())
                reward = GetItemForTheDay(DayIndex);
            return reward != null;
        }

        public void ResetReward()
        {
            DayIndex = 0;
            ResetTime();
        }

        public void ResetTime()
        {
            _lastEntryTime = NetTime.Instance.Time;
            _nextRewardTime = _lastEntryTime + Wait;
        }

        public void Load(DataGame data)
        {
            var saved = data.timeRewards.daily;
            DayIndex = (int)Math.Min(saved.dayIndex, Math.Max(DaysCount - 1, 0));
            ResetTime();
            if (saved.lastEntryTime.Length > 0)
                (_lastEntryTime, _nextRewardTime) = (GlobalTime.Parse(saved.lastEntryTime), GlobalTime.Parse(saved.nextRewardTime));
        }

        public void Save(DataGame data)
        {
            data.timeRewards.daily.dayIndex = (uint)DayIndex;
            data.timeRewards.daily.lastEntryTime = _lastEntryTime.ToString(CultureInfo.InvariantCulture);
            data.timeRewards.daily.nextRewardTime = _nextRewardTime.ToString(CultureInfo.InvariantCulture);
        }
    }

    /// <summary>Measures how long the player was away. Gives no reward.</summary>
    public sealed class OfflineReward : ITimeReward, IPersistent
    {
        DateTime? _lastEntryTime;

        public OfflineReward(ConfOfflineReward config)
        {
            Config = config;
            NetTime.Instance.IsAvailable.Watch(isAvailable => _lastEntryTime = isAvailable ? NetTime.Instance.Time : null);
        }

        public ConfOfflineReward Config { get; }

        public bool IsAvailable => _lastEntryTime != null;

        public TimeSpan CalculateOfflineTime() => NetTime.Instance.Time - _lastEntryTime ?? TimeSpan.Zero;

        public bool TryGetReward(out ConfRewardItem? reward)
        {
            reward = null;
            return false;
        }

        public void ResetTime() => _lastEntryTime = NetTime.Instance.Time;

        public void Load(DataGame data)
        {
            string saved = data.timeRewards.offline.lastEntryTime;
            _lastEntryTime = saved.Length > 0 ? GlobalTime.Parse(saved) : NetTime.Instance.Time;
        }

        public void Save(DataGame data) =>
            data.timeRewards.offline.lastEntryTime = _lastEntryTime?.ToString(CultureInfo.InvariantCulture) ?? "";
    }
}
