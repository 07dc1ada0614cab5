using System.Runtime.CompilerServices;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Settings;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Starts the complete game with its real content, but without a window.</summary>
public class StartTests
{
    const float Frame = 0.02f;

    readonly string _folder = Directory.CreateTempSubdirectory("start").FullName;

    string SaveFile => Path.Combine(new Storage(_folder).DataFolder, BuildSettings.DATA_FILE);

    Host NewHost(ContentSource? content = null)
    {
        G.AddComponentTypes();
        var host = new Host(new() { Content = content ?? FolderContent.OfGame(), Storage = new Storage(_folder) });
        Scenes.Load("loader");
        return host;
    }

    static bool Until(Host host, Func<bool> condition, int frames = 400)
    {
        for (; frames > 0 && !condition() && host.Errors.Count == 0; frames--)
            host.Step(Frame);
        Assert.Empty(host.Errors);
        return condition();
    }

    [Fact]
    public void A_game_that_has_ended_leaves_nothing_in_memory()
    {
        var machine = StartAndEnd();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect();
        Assert.False(machine.IsAlive);

        // A separate method, so that no local variable keeps the game in memory.
        [MethodImpl(MethodImplOptions.NoInlining)]
        WeakReference StartAndEnd()
        {
            using var host = NewHost();
            Assert.True(Until(host, () => G.ECS != null && UI.IsShowed<GDPRWindow>()));
            return new(G.VM);
        }
    }

    [Fact]
    public void The_game_asks_for_consent_only_once_and_continues_where_the_player_left_it()
    {
        using (var host = NewHost())
        {
            var progress = new List<float>();
            host.Step(Frame);
            Scenes.FindFirst<LoaderView>()!.OnValueChange += progress.Add;
            host.Pause(true);                   // a pause saves the game, but there is nothing to save yet
            host.Step(Frame);
            Assert.False(File.Exists(SaveFile));

            Assert.True(Until(host, () => G.ECS != null));
            var scripts = new FilterQuery().With<ecs.RunScript>().In(G.ECS!.Get(EnumWorld.GAME).World);
            Assert.Equal((1, false), (scripts.Count, G.ECS.Has(EnumWorld.MENU)));
            host.Step(Frame);
            host.Step(Frame);
            Assert.True(G.ECS.Has(EnumWorld.MENU) && G.MainLoaderIsVisible, "the game's script runs while the loading bar is still visible");

            Assert.True(Until(host, () => UI.IsShowed<GDPRWindow>()));
            Assert.Equal([0.5f, 0.6f, 0.8f], progress.SkipWhile(value => value < 0.5f));
            for (int i = 0; i < 50; i++)
                host.Step(Frame);
            Assert.True(G.MainLoaderIsVisible && UI.CanvasGroup.Alpha == 0, "the menu waits for the answer");
            UI.Close<GDPRWindow>();
            Assert.True(Until(host, () => !G.MainLoaderIsVisible && Scenes.Count == 1));
            Assert.Equal(1, progress[^1]);
            Assert.True(UI.IsShowed<MainWindow>() && UI.CanvasGroup.Interactable);

            Save.Tutorial.AddCompleted("one");
            host.Focus(false);
            host.Step(Frame);
            Assert.True(File.Exists(SaveFile));
            Save.Tutorial.AddCompleted("two");
            host.Quit();
        }
        using (var host = NewHost())
        {
            Assert.True(Until(host, () => G.ECS != null && !G.MainLoaderIsVisible));
            Assert.False(Save.GlobalTime.IsFirstEntry);
            Assert.True(Save.Tutorial.IsCompleted("one") && Save.Tutorial.IsCompleted("two"));
        }
    }

    [Fact]
    public void The_first_hint_and_errors_at_the_start_are_in_the_players_language()
    {
        File.WriteAllText(Path.Combine(_folder, "preferences.json"), """{"language": "de"}""");
        using (new FileStream(Path.Combine(new Storage(_folder).DataFolder, "running"), FileMode.Create, FileAccess.ReadWrite, FileShare.None))
        {
            using var host = NewHost();
            Assert.True(Until(host, static () => Scenes.FindFirst<LoaderView>() != null));
            string hint = Scenes.FindFirst<LoaderView>()!.Transform.Find("Words/Tip")!.GetComponent<Label>()!.Text;
            Assert.Contains("= " + hint, Resources.Content.ReadText("texts/de.txt"));
            Assert.True(Until(host, static () => StartFailure.Cause != null));
            Assert.Equal(Localization.FindIn("de", "Failure/Running"), StartFailure.Cause!.Message);
        }
    }

    [Theory]
    [InlineData("scenes/game.yaml", "\"game\"")]
    [InlineData("packed_bundle", "packed_bundle")]
    [InlineData("InfoBubbleWindow", "Asset is null")]
    [InlineData("MainWindow", "script")]
    public void A_failed_start_tells_the_player_why_and_keeps_the_saved_game(string missing, string reason)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(SaveFile)!);
        File.WriteAllText(SaveFile, "precious");
        var content = new MemoryContent();
        var game = FolderContent.OfGame();
        foreach (string file in game.Files)
            if (!file.Contains(missing, StringComparison.Ordinal))
                content.Add(file, game.Read(file));
        using var host = NewHost(content);
        for (int i = 0; i < 400 && StartFailure.Cause == null; i++)
            host.Step(Frame);
        Assert.Contains(reason, Scenes.FindFirst<StartFailure>()!.Transform.Find("Shade/Card/Reason")!.GetComponent<Label>()!.Text);
        Pointer.Current.Press(new(540, 960 - 430 + 110));
        Pointer.Current.Release(new(540, 960 - 430 + 110));
        host.Step(Frame);
        Assert.True(host.HasQuit);
        Assert.Contains("precious", Directory.GetFiles(Path.GetDirectoryName(SaveFile)!).Select(File.ReadAllText));
    }

    [Fact]
    public void A_second_start_waits_for_the_first_game_to_end()
    {
        using var host = NewHost();
        using (new FileStream(Path.Combine(new Storage(_folder).DataFolder, "running"), FileMode.Create, FileAccess.ReadWrite, FileShare.None))
            for (int i = 0; i < 120; i++)
                host.Step(Frame);
        for (int i = 0; i < 400 && G.ECS == null; i++)
            host.Step(Frame);
        Assert.True(StartFailure.Cause == null && G.ECS != null && !Storage.Current.IsTaken);
    }

    /// <summary>The file "running" is locked while another copy of the game runs. "game.dat" can be locked by any program.</summary>
    [Theory]
    [InlineData("running", "already running")]
    [InlineData("game.dat", "can't be opened")]
    public void Files_in_use_by_another_program_are_not_changed_and_the_player_reads_the_reason(string held, string reason)
    {
        string file = Path.Combine(new Storage(_folder).DataFolder, held);
        File.WriteAllText(file, "held");
        using (new FileStream(file, FileMode.Open, FileAccess.ReadWrite, FileShare.None))
        {
            using var host = NewHost();
            for (int i = 0; i < 400 && StartFailure.Cause == null; i++)
                host.Step(Frame);
            Assert.Contains(reason, Scenes.FindFirst<StartFailure>()!.Transform.Find("Shade/Card/Notice")!.GetComponent<Label>()!.Text);
            Storage.Current.Preferences.SetInt("sound", 1);
            Keyboard.Current.Press(Keyboard.Escape);
            Assert.True(Until(host, () => host.HasQuit), "Escape closes the game");
        }
        Assert.Equal("held", File.ReadAllText(file));
        if (held == "running")
            Assert.Equal([file], Directory.GetFiles(_folder, "*", SearchOption.AllDirectories));
        using (var host = NewHost())
            Assert.True(Until(host, () => G.ECS != null), "no other program uses the file any more");
    }

    /// <summary>The number says how many levels the player must win before notifications begin. He has not won any yet.</summary>
    [Theory]
    [InlineData(3, false)]
    [InlineData(0, true)]
    public void Notifications_begin_after_as_many_won_levels_as_the_settings_say(int level, bool expected)
    {
        File.WriteAllText(Path.Combine(_folder, "remote.settings"), $"PushRequestLevel = {level}");
        using var host = NewHost();
        Assert.True(Until(host, () => G.ECS != null && UI.IsShowed<MainWindow>()));
        for (int i = 0; i < 5; i++)
            host.Step(Frame);
        Assert.Equal(expected, G.Notifications != null);
    }

    [Fact]
    public void Developer_keys_give_items_stars_and_chests()
    {
        using var host = NewHost();
        Assert.True(Until(host, () => G.ECS != null && UI.IsShowed<MainWindow>()));
        var inventory = G.Character.Inventory;
        int items = inventory.GetAllItems().Count;
        uint stars = 0;
        GameEventsService.OnEventSent += (type, amount, _) => stars += type == EnumGoalsType.LOCATION_COLLECT_STAR ? amount : 0;
        for (int i = 0; i < 20; i++)
            Press("P");
        Assert.Equal(items + 20, inventory.GetAllItems().Count);
        Assert.Contains(inventory.GetAllItems(), item => item.Affixes.Length == 2 && item.Grade is EnumItemQuality.RARE or EnumItemQuality.EPIC);
        Press("ZX");
        Press("Z");
        Assert.Equal(2u, stars);
        Press("C");
        Press("C");
        Assert.False(UI.IsShowed<ChestsOpenWindow>());
        Press("C");
        Assert.True(UI.IsShowed<ChestsOpenWindow>());
        Assert.Null(Save.Chests.GetChest(EnumChestPlacement.SAGA_PROGRESS, WorldNavigator.GetCurrentLocation().id));

        void Press(string keys)
        {
            foreach (char key in keys)
                Keyboard.Current.Press(key);
            host.Step(Frame);
            DeveloperKeys.Run();
            Assert.Empty(host.Errors);
        }
    }
}
