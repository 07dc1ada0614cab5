// The season of the battle pass: when it begins and ends, what brings it on, and that each reward is given once. What is saved of
// it lies in Save.BattlePass; the page is filled from here.
using System.Globalization;
using Korvel.Vosk.Remote;

namespace Korvel.Vosk;

public sealed partial class Season
{
    public const int WinExp = 10, StarExp = 5, OperationExp = 20;

    /// <summary>Scripts count operations that were won here.</summary>
    public static readonly VarName Operations = new("OperationsWon");

    /// <summary>The season whose page the player has looked at last, or, below zero, the one whose end he has seen there.</summary>
    static readonly VarName Seen = new("SeasonSeen");

    readonly List<Item> _given = [];
    string _whyGiven = "";
    readonly HashSet<string> _unreadable = [];
    BattlePassSection? _page;
    long _operations;

    static BattlePassSave Saved => Save.BattlePass;

    static List<ConfBattlePassVariants> All => G.Configs.Get<ConfGameBattlePasses>("@game_battle_passes").all;

    ConfBattlePass? Conf => Saved.IsActiveState() ? G.Configs.Find<ConfBattlePass>(Saved.GetBattlePassId()) : null;

    /// <summary>Number of tiers that are reached.</summary>
    public int Level => Conf is { } conf ? LevelIn(conf) : 0;

    public bool HasRewards => FindWaiting() != null;

    /// <summary>Whether a season has begun or ended since the player last looked.</summary>
    public bool HasNews => Now != 0 && G.LMemory.GetOrInt(Seen, 0) != Now;

    /// <summary>The season after the one that runs or ran last.</summary>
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

    /// <summary>False while another season runs, which gives other things.</summary>
    public bool MayBring(uint protoId) =>
        Conf is not { } conf || conf.tiers.Exists(tier => tier.free_reward.proto_id == protoId || tier.pass_reward.proto_id == protoId);

    static long Now => Saved.IsActiveState() ? Saved.GetBattlePassId() : -(long)Saved.GetBattlePassId();

    /// <summary>The player looks at the page.</summary>
    public static void Look() => G.LMemory.SetInt(Seen, Now);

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
        if (Conf is { } conf)
            Saved.SetBattlePass(conf, Saved.RollTimestamp, Saved.StartTimestamp, Saved.EndTimestamp, resetProgress: false);
        Roll();
    }

    public void AddExp(int exp)
    {
        Roll();
        if (Conf is not { } conf)
            return;
        int before = StepsBeyond(conf);
        Saved.AddExp(exp);
        for (int step = before; step < StepsBeyond(conf); step++)
            Give(Make(conf.beyond.free_reward), "Pass/Beyond/Given");
        Refresh(isAnimate: true);
    }

    /// <summary>Looks at the clock: ends a season that is over, and begins the next. The menu asks for it as long as it is open.</summary>
    public void Roll()
    {
        var now = DateTime.UtcNow;
        FollowClock(now);
        if (Saved.RollTimestamp == DateTime.FromFileTimeUtc(0))
            Saved.RollTimestamp = now + UntilFirst;
        if (Saved.IsEnded())
        {
            GiveWhatIsLeft();
            Saved.PutAside();
            Refresh(isAnimate: false);
        }
        if (Conf != null || now < Saved.RollTimestamp)
            return;
        var (duration, pause) = (Duration, Pause);
        // Who comes back after months finds the season that runs now, and not those that he has missed.
        var start = Saved.RollTimestamp;
        while (start + duration <= now)
            start += duration + pause;
        if (start > now)
            Saved.RollTimestamp = start;
        else
        {
            Saved.SetBattlePass(Next, start + duration + pause, start, start + duration, resetProgress: true);
        }
        Refresh(isAnimate: false);
    }

    /// <summary>The first reward that can be taken.</summary>
    public (int Tier, bool IsFree)? FindWaiting()
    {
        for (int tier = 1; tier <= Level; tier++)
            foreach (bool isFree in new[] { true, false })
                if (!IsCollected(tier, isFree))
                    return (tier, isFree);
        return null;
    }

    /// <summary>What waits to be taken, and what the next tiers bring.</summary>
    public List<Item> GetNext(int tiers) => Conf is not { } conf ? [] : [.. conf.tiers.Take(Level + tiers)
        .SelectMany(static (tier, i) => new[] { true, false }.Where(isFree => !IsCollected(i + 1, isFree)).Select(isFree => Make(tier, isFree)))];

    /// <summary>Marked first, so that it can never be given twice.</summary>
    public void Collect(int tier, bool isFree)
    {
        Roll();
        if (Conf is not { } conf || tier < 1 || tier > Level || IsCollected(tier, isFree))
            return;
        Mark(tier, isFree);
        var item = Make(conf.tiers[tier - 1], isFree);
        G.Character.Inventory.AddItem(item);
        bool isWorn = G.Character.Equipment.WearNew([item], G.Character.Inventory).Count > 0;
        G.SaveGameState();
        _page.OrNull()?.ShowCollectAnimation(tier, isFree, item, isWorn);
        Refresh(isAnimate: true);
    }

    public void Fill(BattlePassSection page)
    {
        _page = page;
        page.Unlock();
        Roll();
        Refresh(isAnimate: false);
    }

    /// <summary>Tells the player what he was given without a tap, and why, also if that was in a level or while the game was closed.</summary>
    public void ShowWhatWasLeft()
    {
        if (_given.Count == 0)
            return;
        UI.Prepare<RewardOpenWindow>().SetReason(_whyGiven);
        Bindings.WindowNatives.ShowRewards(_given);
        _given.Clear();
    }

    public void Leave(BattlePassSection page)
    {
        if (ReferenceEquals(_page, page))
            _page = null;
    }

    /// <summary>A thing as the first season gives it that has it.</summary>
    public static Item Preview(uint protoId) => G.Configs.All<ConfBattlePass>().SelectMany(static season => season.tiers)
        .SelectMany(static tier => new[] { (Tier: tier, IsFree: true), (Tier: tier, IsFree: false) })
        .Where(reward => (reward.IsFree ? reward.Tier.free_reward : reward.Tier.pass_reward).proto_id == protoId)
        .Select(static reward => Make(reward.Tier, reward.IsFree)).FirstOrDefault(LootSpawn.Create(protoId, 1));

    /// <summary>Who comes late, or has improved much, gets it as good as he needs it.</summary>
    public static Item Make(ConfBattlePassTier tier, bool isFree) =>
        G.Character.Inventory.Surpass(Make(isFree ? tier.free_reward : tier.pass_reward, tier.level), G.Character.Equipment);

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

    static int LevelIn(ConfBattlePass conf)
    {
        int left = Saved.CurrentExp(), level = 0;
        while (level < conf.tiers.Count && left >= conf.tiers[level].exp_required)
            left -= conf.tiers[level++].exp_required;
        return level;
    }

    /// <summary>All that a season has given so far.</summary>
    static List<Item> GivenBy(ConfBattlePass conf) => Summed(conf.tiers.Take(LevelIn(conf))
        .SelectMany(static (tier, i) => new[] { true, false }.Where(isFree => IsCollected(i + 1, isFree)).Select(isFree => Make(tier, isFree)))
        .Concat(Enumerable.Range(0, StepsBeyond(conf)).Select(_ => Make(conf.beyond.free_reward))));

    /// <summary>What can be counted, together, then each thing to wear.</summary>
    static List<Item> Summed(IEnumerable<Item> rewards)
    {
        var kinds = rewards.ToLookup(static item => item.Equipment == null);
        var counted = kinds[true].GroupBy(static item => item.ProtoId).Select(static same => LootSpawn.Create(same.Key, (uint)same.Sum(static item => item.Amount)));
        return [.. counted, .. kinds[false]];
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
                    Give(Make(conf.tiers[i], isFree), "Pass/Left");
                }
    }

    void Give(Item item, string why)
    {
        G.Character.Inventory.AddItem(item);
        _given.Add(item);
        _whyGiven = why;
    }

    /// <summary>What was earned above the last tier.</summary>
    static int Beyond(ConfBattlePass conf) => Math.Max(0, Saved.CurrentExp() - conf.tiers.Sum(static tier => tier.exp_required));

    static int StepsBeyond(ConfBattlePass conf) => conf.beyond.exp_required > 0 ? Beyond(conf) / conf.beyond.exp_required : 0;

    void Refresh(bool isAnimate)
    {
        if (!_page.IsAlive())
            return;
        var conf = Conf;
        _page.SetBattlePassState(conf != null);
        if (conf == null)
        {
            _page.SetTimeStampForActivateBattlePass(Saved.RollTimestamp);
            if (Saved.GetBattlePassId() == 0)
                _page.SetPromise(Summed(Next.tiers.SelectMany(static tier => new[] { Make(tier, isFree: true), Make(tier, isFree: false) })));
            else if (G.Configs.Find<ConfBattlePass>(Saved.GetBattlePassId()) is { } last)
                _page.SetResult(LevelIn(last), last.tiers.Count, GivenBy(last));
            return;
        }
        if (!isAnimate)
        {
            _page.Rewards.Init(conf);
            _page.SetUI(conf.ui);
            _page.SetName(conf.name, All.FindIndex(season => season.variants.Contains(conf.id)) + 1);
            _page.SetPrize(conf.tiers.Count, Make(conf.tiers[^1], isFree: false));
            _page.InitTimer();
        }
        int level = Level, exp = Saved.CurrentExp() - conf.tiers.Take(level).Sum(static tier => tier.exp_required);
        bool isBeyond = level == conf.tiers.Count;
        int needed = isBeyond ? conf.beyond.exp_required : conf.tiers[level].exp_required;
        bool isMax = needed == 0;
        if (isBeyond && !isMax)
            exp %= needed;
        _page.UpdateProgress(isMax ? "max" : $"{exp}/{needed}", isMax ? 1 : (float)exp / needed, level, isAnimate);
        _page.SetBeyond(isBeyond && !isMax ? conf.beyond : null);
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
