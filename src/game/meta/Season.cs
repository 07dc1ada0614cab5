// Begins and ends seasons, and gives their rewards. Save.BattlePass stores the progress.
using System.Globalization;
using Korvel.Vosk.Remote;

namespace Korvel.Vosk;

public sealed class Season
{
    public const int WinExp = 10, StarExp = 5, OperationExp = 20;

    /// <summary>The variable in which scripts count the operations that the player has won.</summary>
    public static readonly VarName Operations = new("OperationsWon");

    readonly List<Item> _given = [];
    readonly HashSet<string> _unreadable = [];
    BattlePassSection? _page;
    (uint?, DateTime) _shown;
    long _operations;

    static BattlePassSave Saved => Save.BattlePass;

    static List<ConfBattlePassVariants> All => G.Configs.Get<ConfGameBattlePasses>("@game_battle_passes").all;

    ConfBattlePass? Conf => Saved.IsActiveState() ? G.Configs.Find<ConfBattlePass>(Saved.GetBattlePassId()) : null;

    /// <summary>Id and end of the current season, or null and the start of the next one.</summary>
    (uint?, DateTime) Shown => Conf is { } conf ? (conf.id, Saved.EndTimestamp) : (null, Saved.RollTimestamp);

    public int Level => Conf is { } conf ? TiersReached(conf) : 0;

    public bool HasRewards => Enumerable.Range(1, Level).Any(static tier => !IsCollected(tier, isFree: true) || !IsCollected(tier, isFree: false));

    /// <summary>The season to start next. After the last season, the first one comes again.</summary>
    static ConfBattlePass Next
    {
        get
        {
            int last = All.FindIndex(season => season.variants.Contains(Saved.GetBattlePassId()));
            var variants = All[(last + 1) % All.Count].variants;
            long variant = G.RemoteConfigs.GetValue(RemoteConfigs.BATTLE_PASS_SEASON_VARIANT)!.LongValue;
            return G.Configs.Get<ConfBattlePass>(variants[(int)Math.Clamp(variant, 0, variants.Count - 1)]);
        }
    }

    /// <summary>Starts to count the season's experience. Must be called after the saved game is loaded.</summary>
    public void Begin()
    {
        _operations = G.LMemory.GetOrInt(Operations, 0);
        GameEventsService.OnEventSent += (type, amount, _) =>
        {
            if (type == EnumGoalsType.LOCATION_COLLECT_STAR)
                AddExp((int)amount * StarExp);
        };
        G.LMemory.OnSet += (key, value) =>
        {
            if (key.n != Operations.n)
                return;
            long won = Numbers.ToInt64(value.num);
            if (won > _operations)
                AddExp((int)(won - _operations) * OperationExp);
            _operations = won;
        };
        if (G.Configs.Find<ConfBattlePass>(Saved.GetBattlePassId()) is { } conf)
            Saved.SetBattlePass(conf, Saved.RollTimestamp, Saved.StartTimestamp, Saved.EndTimestamp, resetProgress: false);
        Roll();
    }

    public void AddExp(int exp)
    {
        Roll();
        if (Conf == null)
            return;
        Saved.AddExp(exp);
        Refresh(isAnimate: true);
    }

    /// <summary>Ends the season when its time is over, and begins the next one.</summary>
    public void Roll()
    {
        var now = DateTime.UtcNow;
        if (Saved.IsBackupRunning(now))
        {
            // If a season has started too early because of a wrong clock, it ends now, and the season before it continues.
            // A rescheduled season does not end: it only gets its original times back.
            if (!Saved.IsRescheduled)
                GiveWhatIsLeft();
            Saved.Restore();
        }
        else if (Saved.StartTimestamp > now)        // the clock was ahead when the current season began
        {
            Saved.Backup();
            Saved.RollTimestamp = now + Duration + Pause;
            Saved.StartTimestamp = now;
            Saved.EndTimestamp = now + Duration;
        }
        else if (!Saved.IsActiveState())
        {
            GiveWhatIsLeft();
            Saved.ForgetOriginalTimes();
            BeginNext(now);
        }
        if (_shown != Shown)
            Refresh(isAnimate: false);
    }

    void BeginNext(DateTime now)
    {
        var latest = now + (Saved.GetBattlePassId() == 0 ? UntilFirst : Pause);
        if (Saved.RollTimestamp == DateTime.FromFileTimeUtc(0) || Saved.RollTimestamp > latest)
            Saved.RollTimestamp = latest;
        if (now < Saved.RollTimestamp)
            return;
        // Skips the seasons that the player has missed.
        var (duration, round) = (Duration, Duration + Pause);
        long missed = (now - Saved.RollTimestamp).Ticks / round.Ticks;
        var start = Saved.RollTimestamp + new TimeSpan(missed * round.Ticks);
        if (now < start + duration)
        {
            Saved.Backup();
            Saved.SetBattlePass(Next, start + round, start, start + duration, resetProgress: true);
        }
        else
            Saved.RollTimestamp = start + round;
    }

    /// <summary>Gives the player a reward if he has reached its tier.</summary>
    public void Collect(int tier, bool isFree)
    {
        Roll();
        if (Conf is not { } conf || tier < 1 || tier > Level)
            return;
        if (IsCollected(tier, isFree))
            return;
        Mark(tier, isFree);
        var item = Make(conf.tiers[tier - 1], isFree);
        G.Character.Inventory.AddItem(item);
        G.SaveGameState();
        _page.OrNull()?.ShowCollectAnimation(tier, isFree, item);
        Refresh(isAnimate: true);
    }

    public void Fill(BattlePassSection page)
    {
        _page = page;
        page.Unlock();
        Roll();
        Refresh(isAnimate: false);
    }

    /// <summary>Shows the rewards that the player got automatically when a season ended.</summary>
    public void ShowWhatWasLeft()
    {
        if (_given.Count == 0)
            return;
        UI.Prepare<RewardOpenWindow>().SetReason("Pass/Left");
        Bindings.WindowNatives.ShowRewards(_given);
        _given.Clear();
    }

    public void Leave(BattlePassSection page)
    {
        if (ReferenceEquals(_page, page))
            _page = null;
    }

    public static Item Make(ConfBattlePassTier tier, bool isFree) => Make(isFree ? tier.free_reward : tier.pass_reward, tier.level);

    /// <summary>Makes a reward. Equipment gets its quality, affixes and color from the design data.</summary>
    public static Item Make(ConfItemAmount config, uint level = 0)
    {
        var item = LootSpawn.Create(config);
        if (item.Equipment is not { } proto)
            return item;
        item.Level = level;
        item.Grade = proto.quality;
        item.SetAffixes([.. proto.affixes.Select(id => new AffixInfo(id, proto.quality, item.GetEffectiveLevel()))]);
        item.Color = Enum.TryParse(proto.tags.FirstOrDefault(), out EnumColorMarkType color) ? color : EnumColorMarkType.NONE;
        return item;
    }

    static bool IsCollected(int tier, bool isFree) => isFree ? Saved.IsFreeRewardCollected(tier) : Saved.IsPassRewardCollected(tier);

    static void Mark(int tier, bool isFree)
    {
        if (isFree)
            Saved.SetFreeRewardCollected(tier, true);
        else
            Saved.SetPassRewardCollected(tier, true);
    }

    /// <summary>Gives the player all rewards of the season that he has earned but not collected.</summary>
    void GiveWhatIsLeft()
    {
        if (G.Configs.Find<ConfBattlePass>(Saved.GetBattlePassId()) is not { } conf)
            return;
        int reached = TiersReached(conf);
        for (int tier = 1; tier <= reached; tier++)
            foreach (bool isFree in new[] { true, false })
            {
                if (IsCollected(tier, isFree))
                    continue;
                Mark(tier, isFree);
                var item = Make(conf.tiers[tier - 1], isFree);
                _given.Add(item);
                G.Character.Inventory.AddItem(item);
            }
    }

    static int TiersReached(ConfBattlePass conf)
    {
        int left = Saved.CurrentExp(), tiers = 0;
        while (tiers < conf.tiers.Count && left >= conf.tiers[tiers].exp_required)
        {
            left -= conf.tiers[tiers].exp_required;
            tiers++;
        }
        return tiers;
    }

    void Refresh(bool isAnimate)
    {
        if (!_page.IsAlive())
            return;
        var conf = Conf;
        _shown = Shown;
        _page.SetBattlePassState(conf != null);
        if (conf == null)
        {
            _page.SetTimeStampForActivateBattlePass(Saved.RollTimestamp);
            return;
        }
        if (!isAnimate)
        {
            _page.Rewards.Init(conf);
            _page.SetUI(conf.ui);
            _page.InitTimer();
        }
        int level = Level, exp = Saved.CurrentExp() - conf.tiers.Take(level).Sum(static tier => tier.exp_required);
        bool isMax = level == conf.tiers.Count;
        int needed = isMax ? 0 : conf.tiers[level].exp_required;
        _page.UpdateProgress(isMax ? "max" : $"{exp}/{needed}", isMax ? 1 : (float)exp / needed, level, isAnimate);
        _page.Rewards.UpdateProgress(level);
        _page.SetRewardsAvailableToCollect(HasRewards);
    }

    TimeSpan UntilFirst => Span(RemoteConfigs.TIME_UNTIL_FIRST_BATTLE_PASS);

    TimeSpan Duration => Span(RemoteConfigs.BATTLE_PASS_DURATION, canBeNone: false);

    TimeSpan Pause => Span(RemoteConfigs.TIME_BETWEEN_BATTLE_PASSES);

    TimeSpan Span(string key, bool canBeNone = true)
    {
        string text = G.RemoteConfigs.GetValue(key)!.StringValue;
        bool isReadable = TimeSpan.TryParseExact(text, ValueFormat.DurationFormat, CultureInfo.InvariantCulture, out var span);
        bool isLongEnough = canBeNone || span > TimeSpan.Zero;
        if (isReadable && isLongEnough)
            return span;
        if (_unreadable.Add(key))
            Log.Error($"{key} has to be a time like \"7:00:00:00\", not \"{text}\"; the built-in value is used instead");
        return TimeSpan.ParseExact((string)RemoteConfigs.GetDefault(key), ValueFormat.DurationFormat, CultureInfo.InvariantCulture);
    }
}
