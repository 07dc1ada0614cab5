using System.Text.Json;
using Korvel.Autogen;
using Korvel.Content.Quill;
using Korvel.Engine;
using Korvel.Settings;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

public class DeveloperTests
{
    [Fact]
    public void The_developer_menu_opens_only_if_cheats_are_allowed_and_gives_coins()
    {
        using var stage = new WindowStage();
        WindowStage.BeginCampaign();
        UI.Show<CheatsWindow>();
        stage.Run(0.1f);
        Assert.False(UI.IsShowed<CheatsWindow>());
        BuildSettings.CHEATS_ENABLE = true;
        var window = UI.Show<CheatsWindow>();
        stage.Run(0.1f);
        Assert.False(window.Transform.Find("Menu")!.Object.ActiveSelf);

        Assert.True(stage.Tap(window, "Open"));
        Assert.False(stage.Tap(window, "Menu/Level"));              // the button is hidden, because levels can only be started while the main menu is open
        Assert.Empty(stage.TakeEvents());
        G.ECS!.StartupWorld(EnumWorld.MENU, new WorldData());
        Assert.True(stage.Tap(window, "Menu/Close"));
        Assert.True(stage.Tap(window, "Open"));
        uint before = Coins();
        for (int i = 0; i < 3; i++)
            Assert.True(stage.Tap(window, "Menu/Coins"));
        Assert.Equal(before + 3000, Coins());
        Assert.True(stage.Tap(window, "Menu/Level"));
        Assert.StartsWith("Menu_Restart ", Assert.Single(stage.TakeEvents()));
        Assert.False(window.Transform.Find("Menu")!.Object.ActiveSelf);         // the developer menu must not cover the fight
        Assert.True(stage.Tap(window, "Open"));

        Assert.True(stage.Tap(window, "Menu/Windows"));
        Assert.Equal(0, window.Transform.Parent!.GetComponent<CanvasGroup>()!.Alpha);
        Assert.True(stage.Tap(window, "Menu/Windows"));
        Assert.True(window.WindowEnable);
        Assert.Empty(stage.Host.Errors);

        static uint Coins() => (uint)G.Character.Inventory.GetTotalAmount(G.Configs.Get<ProtoStock>("@stocks/money").id);
    }

    [Fact]
    public void A_changed_remote_value_is_kept_until_it_is_removed()
    {
        using var stage = new WindowStage();
        WindowStage.BeginCampaign();
        BuildSettings.CHEATS_ENABLE = true;
        var window = UI.Show<CheatsWindow>();
        stage.Tap(window, "Open");
        stage.Tap(window, "Menu/Values");
        stage.Tap(window, "Values/Add");
        stage.Tap(window, "Values/Add");
        var rows = window.Transform.Find("Values/Rows/Content")!;
        Assert.Equal(2, rows.ChildCount);                           // the template and one row
        Assert.True(stage.Tap(window, "Values/Rows/Content/Row(Clone)"));
        Assert.Equal((true, "True", 0, 0), Stored("BannerEnabled"));

        Assert.True(stage.Tap(window, "Values/Info/Number/Field"));
        Keyboard.Current.Type('7');
        stage.Run(0.1f);
        Assert.True(stage.Tap(window, "Values/Info/Apply"));
        Assert.Equal((true, "True", 7, 0), Stored("BannerEnabled"));
        Assert.True(G.RemoteConfigs.GetValue("BannerEnabled")!.BooleanValue);

        Assert.True(stage.Tap(window, "Values/Rows/Content/Row(Clone)/Remove"));
        Assert.False(Storage.Current.Preferences.Has("BannerEnabled"));
        Assert.Empty(stage.Host.Errors);

        static (bool, string, double, long) Stored(string key)
        {
            var value = JsonSerializer.Deserialize<DummyConfigValue>(Storage.Current.Preferences.GetString(key))!;
            return (value.BooleanValue, value.StringValue, value.DoubleValue, value.LongValue);
        }
    }

    [Fact]
    public void An_edited_argument_of_a_bot_test_keeps_its_position_and_type()
    {
        using var stage = new WindowStage();
        var test = new TestInfo(new()
        {
            name = "t",
            args = [new() { type = EnumType.STRING }, new() { type = EnumType.FLOAT }, new() { type = EnumType.BOOL }],
        });
        Assert.True(test.SetArg(1, "1.5"));
        Assert.False(test.SetArg(1, "1.50"));
        Assert.False(test.SetArg(2, "perhaps"));
        Assert.Equal(["", 1.5f], test.Args);

        var bot = new Bot();
        bot.Tests.Add(test);
        bot.SaveTests();
        bot.LoadTests();
        Assert.Equal(["", 1.5f], Assert.Single(bot.Tests).Args);
        Assert.Equal("t", bot.Tests[0].Config.name);
    }

    [Fact]
    public void A_bot_test_keeps_its_last_number_while_the_input_field_is_empty()
    {
        using var stage = new WindowStage();
        WindowStage.BeginCampaign();
        BuildSettings.CHEATS_ENABLE = true;
        var window = UI.Show<CheatsWindow>();
        stage.Tap(window, "Open");
        Assert.True(stage.Tap(window, "Menu/Bot/Add"));
        stage.Run(0.1f);
        Assert.True(stage.Tap(window, "Menu/Bot/Tests/Content/Test(Clone)/Args/Arg(Clone)/Field"));
        var added = CheatsBotSection.Bot.Tests[^1];
        foreach (var (typed, number) in new[] { ("7", 7), ("\b", 7), ("99999999999", 999999999), ("\b\b\b\b\b\b\b\b\b", 99) })
        {
            foreach (char letter in typed)
                Keyboard.Current.Type(letter);
            stage.Run(0.1f);
            Assert.Equal(number, added.Args[0]);
        }
        Assert.Empty(stage.Host.Errors);
    }

    [Fact]
    public void The_panel_of_the_bot_can_add_edit_and_switch_off_a_test()
    {
        using var stage = new WindowStage();
        WindowStage.BeginCampaign();
        var element = UI.Show<StartLevelWindow>();                  // an empty window, to which the test adds the panel
        var panel = element.Object.AddComponent<BotIMGUI>();
        stage.Run(0.1f);
        Press("Add Win a level");
        var test = Assert.Single(CheatsBotSection.Bot.Tests);
        Assert.Contains("Result: NONE", panel.Words);

        Press("0");                                                 // taps the number of the level, to change it
        Keyboard.Current.Type('\b');
        Keyboard.Current.Type('7');
        stage.Run(0.1f);
        Assert.Equal([7], test.Args);
        Press("");
        Assert.False(test.IsActive);
        Press("X");
        Assert.Empty(CheatsBotSection.Bot.Tests);
        Assert.Empty(stage.Host.Errors);

        void Press(string button)
        {
            var position = panel.PositionOf(button);
            var rect = (RectTransform)element.Transform;
            var pixel = UI.Canvas.ToScreen(rect.ToWorldPoint(new(rect.Rect.X + position.X, rect.Rect.Y + rect.Rect.Height - position.Y, 0)));
            Pointer.Current.Press(pixel);
            stage.Run(0.02f);
            Pointer.Current.Release(pixel);
            stage.Run(0.02f);
        }
    }

    /// <summary>To check the connection, the game calls three web sites. For 40 seconds none of them answers, then one does.</summary>
    [Fact]
    public void A_window_is_shown_while_there_is_no_internet_connection()
    {
        using var stage = new WindowStage();
        var checker = new SceneObject("Checker").AddComponent<InternetChecker>();
        bool answers = false;
        checker.Ask = site => answers && site.Contains("debian") ? Task.FromResult(true) : Task.FromException<bool>(new UriFormatException());
        var window = UI.Show<NoInternetWindow>();
        stage.Run(40);
        Assert.True(checker.IsInternetAvailable);                   // always true before the checker is enabled
        checker.Enable(true);
        stage.Run(20);
        Assert.False(Seen());
        stage.Run(20);
        Assert.True(Seen());
        answers = true;
        stage.Run(6);
        Assert.False(Seen());

        bool Seen() => window.Transform.Find("View")!.Object.ActiveSelf;
    }

    [Fact]
    public void The_developer_window_shows_the_error_of_a_script_for_a_while()
    {
        using var stage = new WindowStage();
        BuildSettings.CHEATS_ENABLE = true;
        var line = UI.Show<CheatsWindow>().Transform.Find("Failure")!.Object;
        stage.Run(0.1f);
        Assert.False(line.ActiveSelf);

        var types = Registration.Register();
        G.VM = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(Compiler.Compile(types, [("m.quill", "func F() {\n  Throw(\"no\") }")]).Modules)));
        stage.Host.Report(Assert.Throws<VM.Error>(() => new ConfQuill { module = "m", fn = "m.F" }.Execute()), "Update");
        stage.Run(0.1f);
        Assert.True(line.ActiveSelf);
        Assert.Equal("m.quill:2  no", line.GetComponentInChildren<Label>()!.Text);
        stage.Run(21);
        Assert.False(line.ActiveSelf);
    }
}
