using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;
using static Korvel.Vosk.Tests.ModelHost;

namespace Korvel.Vosk.Tests;

public class CampaignTests
{
    [Fact]
    public void Winning_levels_opens_the_next_location_and_stars_advance_a_quest()
    {
        DataGame saved;
        using (new ModelHost())
        {
            Load(new());
            WorldNavigator.EnsureSave();
            var first = Save.Progress.EnsureLocation(Location);
            Assert.Equal([Level + 5, Level + 4, Level + 3, Level + 2, Level + 1, Level], WorldNavigator.GetLevelsId());
            Assert.Equal((0u, Level + 5, 3), (first.GetLastCompletedLevel(), first.GetEnabledLevel(), first.LevelsCount));
            Assert.Equal((true, false, 0), (WorldNavigator.IsLocationUnlocked(Location), WorldNavigator.IsLocationUnlocked(Location + 1), WorldNavigator.GetLocationSequenceNumber(5)));

            var quest = G.Quests.GetQuest(Quest)!;
            var level = first.GetLevel(Level + 5)!;
            level.StarOne = level.StarOne = true;             // gives the player one star twice, but it must count only once
            first.GetLevel(Level)!.StarOne = true;          // this level is not on the map, so its stars do not count
            Assert.Equal((1u, 1, 2), (quest.GetStage(0).GetTaskProgress(0), first.GetStars(), Save.Progress.GetLevel(Location, Level + 5)!.GetStars() + 1));
            level.StarOne = false;
            Assert.Equal(0u, quest.GetStage(0).GetTaskProgress(0));
            level.StarOne = level.StarTwo = level.StarThree = true;
            Assert.Equal((true, 2u, 3u), (quest.GetActiveStage().IsCompleted, quest.GetStage(0).GetTaskProgress(0), quest.GetStage(1).GetTaskProgress(0)));
            Assert.Equal(0u, G.Quests.GetQuest(Quest + 1)!.GetStage(0).GetTaskProgress(0));
            long reward = quest.GetActiveStage().GetReward().Amount;
            quest.FinishActiveStage();

            Save.Progress.SetCompleted(Location, Level + 5, true);
            Save.Progress.SetCompleted(Location, Level + 4, true);
            Assert.Equal((Location + 1, Level, true), (WorldNavigator.GetCurrentLocation().id, first.GetEnabledLevel(), WorldNavigator.IsLocationUnlocked(Location + 1)));
            saved = Saved();
            Assert.Equal(reward, saved.items.Single(item => item.list == (uint)EnumItemList.STAR_REWARD).amount);
        }
        using (new ModelHost())
        {
            string before = Text(saved);
            saved.progress.locations[0].levels.RemoveAt(1);
            Load(saved);
            var quest = G.Quests.GetQuest(Quest)!;
            Assert.Equal((1, true, 3u), (quest.GetActiveStageIndex(), quest.GetStage(0).IsFinished, quest.GetStage(1).GetTaskProgress(0)));
            // The saved game lacked one level. The game has added it again, but it does not count as won.
            Assert.Equal((3, Location), (Save.Progress.EnsureLocation(Location).LevelsCount, WorldNavigator.GetCurrentLocation().id));
            Assert.Equal(before.Length, Text(Saved()).Length);
        }
    }

    [Fact]
    public void Each_location_has_the_boss_of_its_place_unless_another_one_was_saved()
    {
        using var host = new ModelHost();
        Load(new());
        WorldNavigator.EnsureSave();
        Assert.Equal([0, 1, 2], Save.Progress.Locations.Select(static location => BossHelper.GetBossIndex(location.BossConf)));
        var saved = Saved();
        int[] bosses = [2, 0, 1];                               // 0: no boss was saved, so the location gets its usual one
        saved.progress.locations = [.. saved.progress.locations.Zip(bosses, static (location, boss) => location with { boss_index = boss })];
        Load(saved);
        Assert.Equal([2, 1, 1], Save.Progress.Locations.Select(static location => BossHelper.GetBossIndex(location.BossConf)));
    }

    [Fact]
    public void A_location_outside_the_campaign_gets_no_progress()
    {
        using var host = new ModelHost();
        WorldNavigator.Locations = WorldNavigator.Locations[..1];
        Assert.Throws<ArgumentException>(() => Save.Progress.EnsureLocation(Location + 1));
        Assert.Empty(Save.Progress.Locations);
    }

    [Fact]
    public void Neighbouring_locations_have_different_bosses()
    {
        using var host = new ModelHost();
        WorldNavigator.EnsureSave();
        var middle = Save.Progress.EnsureLocation(Location + 1);
        Save.Progress.EnsureLocation(Location + 2).BossConf = BossHelper.GetBossConf(2);
        for (int i = 0; i < 20; i++)
        {
            middle.SetBossConf();
            Assert.Equal(1, BossHelper.GetBossIndex(middle.BossConf));
        }
        Assert.NotNull(BossHelper.GetRandomBossConf([0, 1, 2]));
        middle.Load(new() { id = Location + 1, levels = [], boss_index = 9 });
        Assert.NotNull(middle.BossConf);
    }

    [Fact]
    public void Tasks_count_only_for_the_level_that_is_played()
    {
        using var host = new ModelHost();
        Load(new());
        var levels = Save.Progress.EnsureLocation(Location);
        G.TaskTracker.Track(levels.GetLevel(Level + 5)!);
        var first = G.TaskTracker.StarOneTask!;
        GameEventsService.MakeTaskEvent(EnumGoalsType.KILL_ENEMY, 3, 0);
        GameEventsService.MakeTaskEvent(EnumGoalsType.HEALTH, 3, 0);
        first.CalculateReward();
        Assert.Equal(("3/4", 8L, Money), (first.EvaluateProgressString(first.GetProgress()), first.Reward.Amount, first.Reward.ProtoId));
        var again = levels.GetLevel(Level + 4)!;
        again.StarTwo = true;
        G.TaskTracker.Track(again);
        Assert.Equal((0u, true), (G.TaskTracker.StarTwoTask!.GetProgress(), G.TaskTracker.Held[1]));        // the player already has this star, but its task begins again at 0
        GameEventsService.MakeTaskEvent(EnumGoalsType.KILL_ENEMY, uint.MaxValue, 0);
        Assert.Equal((3u, false), (first.GetProgress(), first.IsFull));
    }

    [Fact]
    public void Loot_depends_on_the_chance_the_weight_and_the_requirements_of_each_row()
    {
        using var host = new ModelHost();
        Load(new());
        WorldNavigator.EnsureSave();
        var sheet = G.Configs.Get<ConfLootSheet>(Loot);
        var always = new uint[] { Money, ChestId, Experience, Energy };
        for (int i = 0; i < 50; i++)
        {
            var loot = LootHelper.GenerateLoot(sheet);
            Assert.Equal(always, loot.Take(4).Select(item => item.ProtoId));
            Assert.Equal([Helmet, Stone], loot.Skip(4).Select(item => item.ProtoId).Order());
        }
        sheet.amount = 1;
        int helmets = Enumerable.Range(0, 2000).Count(_ => LootHelper.GenerateLoot(sheet)[^1].ProtoId == Helmet);
        Assert.InRange(helmets, 1400, 1600);

        var given = LootHelper.GenerateAndAddLootToCharacter(sheet);
        Assert.DoesNotContain(given, item => item.ProtoId == ChestId);
        Assert.Equal((ChestId, 5L), (Assert.Single(Save.Chests.GetLootChests()).ProtoId, G.Character.Inventory.GetTotalAmount(EnumStock.MONEY)));
        Assert.Equal([Money, Stone, Helmet, ChestId, Experience, Rifle, Energy], LootHelper.GetUniqueLoot(sheet).Select(item => item.ProtoId));
        Assert.Contains("contains itself", Assert.Throws<InvalidOperationException>(() => LootHelper.GenerateLoot(G.Configs.Get<ConfLootSheet>(Endless))).Message);
    }

    [Theory]
    [InlineData(105, 10, 10, 5)]         // one energy every 10 seconds, and 5 seconds are left over
    [InlineData(25, 10, 2, 5)]
    [InlineData(-500, 10, 0, 0)]
    [InlineData(1000, 0, 0, 0)]
    public void Energy_returns_while_the_game_is_closed(int secondsAway, uint missing, uint expected, float left)
    {
        using var host = new ModelHost();
        EnergyHelper.AddCurrentEnergy(30 - missing);
        var character = G.Character;
        character.EnergyRegeneration.AddOfflineEnergy(DateTime.UtcNow.AddSeconds(-secondsAway), out float remainder);
        Assert.Equal(30 - missing + expected, EnergyHelper.GetCurrentEnergy());
        Assert.Equal(left, remainder, 0.5f);
        EnergyHelper.DecreaseCurrentEnergy(31);
        Assert.Equal(30 - missing + expected, EnergyHelper.GetCurrentEnergy());
    }

    [Theory]
    [InlineData(false, true)]
    [InlineData(true, true)]
    [InlineData(true, false)]
    public void A_flying_icon_follows_its_moving_target_and_counts_as_taken_there(bool jump, bool auto)
    {
        using var host = new ModelHost();
        var target = new SceneObject("counter").Transform;
        var icon = new SceneObject("icon").AddComponent<LootStock>();
        var at = new List<Vector3>();
        icon.OnTaken += () => at.Add(icon.Transform.Position);
        icon.Init(G.Configs.Get<ProtoStock>(Money), target, jump, false, 0.1f, auto);
        for (int i = 0; i < 50 && icon.IsAlive(); i++)
        {
            target.Position = new(i, 5, 0);
            if (i == 15 && !auto)
                icon.MoveToTarget();
            Host.Current.Step(0.1f);
        }
        Assert.False(icon.IsAlive());
        Assert.Equal(5, Assert.Single(at).Y, 0.01f);
        Assert.Empty(Host.Current.Errors);
    }

    [Fact]
    public void Loot_that_the_player_touches_flies_to_him()
    {
        using var host = new ModelHost();
        var pickup = new SceneObject("pickup").AddComponent<LootBase>();
        pickup.AutoMove = false;
        var player = new SceneObject("player") { Tag = "Player" };
        var body = player.AddComponent<SphereCollider>();
        player.Transform.Position = new(3, 0, 0);
        Host.Current.Step(0.1f);
        pickup.Pickup(body);
        var last = pickup.Transform.Position;
        for (int i = 0; i < 20 && pickup.IsAlive(); i++)
        {
            player.Transform.Position += new Vector3(0, 0, 0.2f);
            last = pickup.Transform.Position;
            Host.Current.Step(0.1f);
        }
        Assert.False(pickup.IsAlive());
        Assert.True(last is { X: > 2.4f, Z: > 1 }, $"the loot was last at {last}");
        Assert.Empty(Host.Current.Errors);
    }

    [Fact]
    public void Goals_of_a_level_change_when_its_units_fall()
    {
        using var host = new ModelHost();
        var units = Enumerable.Range(0, 3).Select(i => new SceneObject($"unit {i}").AddComponent<UnitObject>()).ToList();
        var told = new List<string>();
        var beat = new EnemyLevelGoal(default, [units[0], units[1]]);
        beat.OnStatusChanged += goal => told.Add(goal.GetStatusText());
        beat.OnCompleted += _ => told.Add("beaten");
        foreach (int i in new[] { 2, 0, 0, 1 })
            units[i].Die();
        Assert.Equal(["1/2", "0/2", "beaten"], told);

        var world = new EntityWorld();
        var entity = units[2].Object.AddComponent<EntityConversion.EntityProvider>().Entity = world.NewEntity();
        var keep = new TeammateLevelGoal(units[2]);
        told.Clear();
        keep.OnCompleted += goal => told.Add($"completed {goal.IsCompleted}");
        keep.OnStatusChanged += goal => told.Add($"status {goal.IsCompleted}");
        keep.OnDefeat += () => told.Add("lost");
        entity.Get<ecs.TeammateLevelGoalLink>().Complete();
        units[2].Die();
        Assert.Equal(["completed False", "status True", "lost", "status True"], told);
    }
}
