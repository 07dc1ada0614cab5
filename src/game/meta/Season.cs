// The season of the battle pass: when it begins and ends, what brings it on, and that each reward is given once. What is saved of
// it lies in Save.BattlePass; the page is filled from here.
using System.Globalization;
using Korvel.Vosk.Remote;

namespace Korvel.Vosk;

public sealed class Season
{
    public const int WinExp = 10, StarExp = 5, OperationExp = 20;

    /// <summary>Scripts count operations that were won here.</summary>
    public static readonly VarName Operations = new("OperationsWon");

    readonly List<Item> _given = [];
    readonly HashSet<string> _unreadable = [];
    BattlePassSection? _page;
    (uint?, DateTime) _shown;
    long _operations;

    static BattlePassSave Saved => Save.BattlePass;

    static List<ConfBattlePassVariants> All => G.Configs.Get<ConfGameBattlePasses>("@game_battle_passes").all;

    ConfBattlePass? Conf => Saved.IsActiveState() ? G.Configs.Find<ConfBattlePass>(Saved.GetBattlePassId()) : null;

    /// <summary>What the page shows, and until when.</summary>
    (uint?, DateTime) Shown => Conf is { } conf ? (conf.id, Saved.EndTimestamp) : (null, Saved.RollTimestamp);

    /// <summary>Number of tiers that are reached.</summary>
    public int Level
    {
        get
        {
            int left = Saved.CurrentExp(), level = 0;
            if (Conf is { } conf)
                while (level < conf.tiers.Count && left >= conf.tiers[level].exp_required)
                    left -= conf.tiers[level++].exp_required;
            return level;
        }
    }

    public bool HasRewards => Enumerable.Range(1, Level).Any(static tier => !IsCollected(tier, isFree: true) || !IsCollected(tier, isFree: false));

    /// <summary>The season after the one that ran last.</summary>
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

    /// <summary>Begins to follow the clock, once the game is loaded.</summary>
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

    /// <summary>
    /// Ends a season that is over and begins the next. The open menu calls this in every frame. Nobody loses anything by a clock that was
    /// wrong: a season that would begin in the future begins now, and one that ended too early goes on, each with its progress.
    /// </summary>
    public void Roll()
    {
        var now = DateTime.UtcNow;
        if (Saved.IsBackupRunning(now))
        {
            GiveWhatIsLeft();
            Saved.Restore();
        }
        else if (Saved.StartTimestamp > now)
        {
            Saved.Backup();
            (Saved.RollTimestamp, Saved.StartTimestamp, Saved.EndTimestamp) = (now + Duration + Pause, now, now + Duration);
        }
        else if (!Saved.IsActiveState())
        {
            GiveWhatIsLeft();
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
        // Who comes back after months finds the season that runs now, and not those that he has missed.
        var (duration, round) = (Duration, Duration + Pause);
        var start = Saved.RollTimestamp + new TimeSpan((now - Saved.RollTimestamp).Ticks / round.Ticks * round.Ticks);
        if (now < start + duration)
        {
            Saved.Backup();
            Saved.SetBattlePass(Next, start + round, start, start + duration, resetProgress: true);
        }
        else
            Saved.RollTimestamp = start + round;
    }

    /// <summary>Marked first, so that it can never be given twice.</summary>
    public void Collect(int tier, bool isFree)
    {
        Roll();
        if (Conf is not { } conf || tier < 1 || tier > Level || IsCollected(tier, isFree))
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

    /// <summary>Tells the player what the end of a season has given him, also if that was in a level or while the game was closed.</summary>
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

    /// <summary>Equipment has the quality and the affixes of its record, and the color that is among its tags.</summary>
    public static Item Make(ConfItemAmount config, uint level = 0)
    {
        var item = LootSpawn.Create(config);
        if (item.Equipment is not { } proto)
            return item;
        (item.Level, item.Grade) = (level, proto.quality);
        item.SetAffixes([.. proto.affixes.Select(id => new AffixInfo(id, proto.quality, item.GetEffectiveLevel()))]);
        item.Color = proto.tags.Select(static tag => Enum.TryParse(tag, out EnumColorMarkType color) ? color : EnumColorMarkType.NONE).FirstOrDefault();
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

    /// <summary>Gives the rewards that were reached and not taken.</summary>
    void GiveWhatIsLeft()
    {
        if (G.Configs.Find<ConfBattlePass>(Saved.GetBattlePassId()) is not { } conf)
            return;
        for (int i = 0, left = Saved.CurrentExp(); i < conf.tiers.Count && (left -= conf.tiers[i].exp_required) >= 0; i++)
            foreach (bool isFree in new[] { true, false })
                if (!IsCollected(i + 1, isFree))
                {
                    Mark(i + 1, isFree);
                    _given.Add(Make(conf.tiers[i], isFree));
                    G.Character.Inventory.AddItem(_given[^1]);
                }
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

    /// <summary>Between two seasons.</summary>
    TimeSpan Pause => Span(RemoteConfigs.TIME_BETWEEN_BATTLE_PASSES);

    TimeSpan Span(string key, bool canBeNone = true)
    {
        string text = G.RemoteConfigs.GetValue(key)!.StringValue;
        if (TimeSpan.TryParseExact(text, Wanted.LengthForm, CultureInfo.InvariantCulture, out var span) && (canBeNone || span > TimeSpan.Zero))
            return span;
        if (_unreadable.Add(key))
            Log.Error($"{key} is to be a time like \"7:00:00:00\", not \"{text}\"; the built-in one counts");
        return TimeSpan.ParseExact((string)RemoteConfigs.GetDefault(key), Wanted.LengthForm, CultureInfo.InvariantCulture);
    }
}
