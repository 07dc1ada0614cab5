using Korvel.Vosk.Core;

namespace Korvel.Vosk.Core
{
    public interface ITimeReward
    {
        bool IsAvailable { get; }

        bool TryGetReward(out ConfRewardItem? reward);
    }

    /// <summary>For a reward that this build does not have.</summary>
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
    /// <summary>Rewards for coming back. This build has none.</summary>
    public sealed class TimeRewards
    {
        public ITimeReward Offline { get; } = new NullTimeReward();

        public ITimeReward Daily { get; } = new NullTimeReward();
    }
}
