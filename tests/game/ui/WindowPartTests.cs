using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Parts that several windows can use, each created from its own template.</summary>
public sealed class WindowPartTests : IDisposable
{
    readonly WindowStage _stage = new();

    public WindowPartTests() => WindowStage.BeginCampaign();

    [Fact]
    public void Coins_of_a_level_count_up_and_arrows_move_at_equal_distances()
    {
        var section = Put<LevelStockRewardsSection>("LevelMoney");
        section.Init();
        section.SetMoney(100, 20, 0.5f);
        _stage.Run(0.25f);
        Assert.InRange(int.Parse(Text(section, "View/Sum/Count")), 10, 110);
        _stage.Run(0.5f);
        Assert.Equal("100 20 120", $"{Text(section, "View/Money/Count")} {Text(section, "View/Bonus/Count")} {Text(section, "View/Sum/Count")}");
        section.ApplyReward(3);
        _stage.Run(1.2f);
        Assert.Equal("360", Text(section, "View/Sum/Count"));

        var arrows = section.GetComponentInChildren<SpeedArrowAnimation>()!;
        float[] Positions() => [.. Enumerable.Range(0, 4).Select(i => ((RectTransform)arrows.Transform.GetChild(i)).AnchoredPosition.X)];
        float[] before = Positions();
        float range = ((RectTransform)arrows.Transform).Width - 40;
        Assert.All(before.Zip(before.Skip(1)), pair => Assert.Equal(range / 4, pair.Second - pair.First, 0.1f));
        section.ShowRewardButton();
        _stage.Run(0.2f);
        Assert.All(before.Zip(Positions()), pair => Assert.NotEqual(pair.First, pair.Second));
    }

    [Fact]
    public void The_rewards_of_a_boss_list_his_chest_only_once_and_a_tap_shows_what_it_holds()
    {
        var chest = G.Configs.Get<ConfLootChest>("@chests/yard");
        var rows = new List<ConfLootItem> { new() { item = chest.id, amount_max = 1 }, new() { item = (uint)EnumStock.MONEY, amount_max = 70 } };
        var boss = Put<BossRewardsInfo>("BossRewards");
        boss.SetChest(chest, rows);
        Assert.Single(rows);
        Assert.Equal(1, boss.Transform.Find("Others")!.ChildCount);
        boss.Transform.Find("Chest")!.GetComponent<Button>()!.Clicked.Raise();
        Assert.True(UI.IsShowed<ChestInfoWindow>());
    }

    [Fact]
    public void An_offered_item_appears_in_a_preview_and_the_answer_reaches_the_caller()
    {
        var answers = new List<RewardStatus>();
        var window = UI.GetOrCreate<ItemRewardWindow>();
        window.OnPlayerNeedReward();                                        // must not fail without a callback
        window.SetCallback(answers.Add);
        foreach (string name in new[] { "@weapons/sniper_rifle/tier_1", "@outfits/helmet/tier_1" })
        {
            window.SetItem(G.Configs.Get<ProtoEquipment>(name).id);
            var previewer = Scenes.FindFirst<DefaultItemPreviewer>()!;
            Assert.Equal(1, previewer.Transform.ChildCount);
            float scale = previewer.Transform.GetChild(0).LocalScale.X;
            Assert.InRange(scale, 0.05f, 10);
        }
        window.Show();
        _stage.Tap(window, "Next");
        window.OnRewardSectionResult(EnumRewardResult.SKIP);
        window.OnRewardSectionResult(EnumRewardResult.FAIL);
        Assert.Equal([RewardStatus.PlayerNeedsReward, RewardStatus.PlayerRefused], answers);
        Assert.Throws<ArgumentOutOfRangeException>(() => window.OnRewardSectionResult((EnumRewardResult)7));
        window.Close();
        _stage.Run(0.2f);
        Assert.Null(Scenes.FindFirst<DefaultItemPreviewer>());
    }

    [Fact]
    public void A_choice_on_the_slider_reaches_only_listeners_added_since_it_was_shown()
    {
        var (early, chosen) = (new List<uint>(), new List<uint>());
        var window = UI.GetOrCreate<SliderControlWindow>();
        window.OnButtonClick += early.Add;
        window.Show([4, 9, 16]);
        window.OnButtonClick += chosen.Add;
        _stage.Run(0.1f);
        window.GetComponentInChildren<SliderControl>()!.GetItem(1).OnPress(default);
        window.Hide();
        Assert.Empty(early);
        Assert.Equal([9u], chosen);
    }

    public void Dispose() => _stage.Dispose();

    static T Put<T>(string name) where T : Component
    {
        var ground = UI.GetOrCreate<TransformContainerWindow>();
        ground.Show();
        return Assets.Create<T>("UI/Elements/" + name, ground.Transform);
    }

    static string Text(Component block, string path) => block.Transform.Find(path)!.GetComponent<Label>()!.Text;
}
