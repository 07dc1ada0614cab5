using System.Reflection;
using Korvel.Engine;

namespace Korvel.Vosk.Core.Tests;

public sealed class PlainWindow : ParameterlessWindow;

public sealed class FrontWindow : ParameterlessWindow
{
    public override int ZOrder => -5;
}

public sealed class SlidingWindow : ParameterlessWindow;

public sealed class TextWindow : ParameterWindow<string>
{
    public List<string> Taken { get; } = [];

    protected override void OnShow(string argument) => Taken.Add(argument);
}

public sealed class LowerCard : ParameterlessWindow;

public sealed class UpperCard : ParameterlessWindow;

public sealed class FailingWindow : ParameterlessWindow
{
    protected override void OnInit() => throw new InvalidOperationException("no");
}

/// <summary>Tests windows, cameras, pools and sounds, with small test windows in place of the game's own.</summary>
public sealed class FrameworkTests : IDisposable
{
    readonly Host _host;

    public FrameworkTests()
    {
        ComponentTypes.Add(typeof(Window).Assembly);
        ComponentTypes.Add(typeof(PlainWindow).Assembly);
        var content = new MemoryContent();
        var game = FolderContent.OfGame();
        foreach (string file in game.Files)
            if (!file.StartsWith("templates/UI/Windows/", StringComparison.Ordinal))
                content.Add(file, game.Read(file));
        foreach (string name in new[] { "PlainWindow", "FrontWindow", "TextWindow", "FailingWindow" })
            content[$"templates/UI/Windows/{name}.yaml"] = $"rect: {{size: [10, 10]}}\ncomponents: [{name}]";
        content["templates/UI/Windows/SlidingWindow.yaml"] =
            "rect: {size: [10, 10]}\ncomponents:\n- Animator\n- WindowAnimationSettings: {openAnimation: Left}\n- SlidingWindow";
        content["templates/UI/Windows/LowerCard.yaml"] = Card("LowerCard", 400);
        content["templates/UI/Windows/UpperCard.yaml"] = Card("UpperCard", 200);
        content["templates/Main/CameraController.yaml"] = """
            components:
            - CameraController: {_cameras: [{type: PLAY, camera: $Play}], _uiCamera: $InterfaceCamera, _initialFollowType: TOWARDS}
            children:
            - {name: MainCamera, components: [{Camera: {IsMain: true}}]}
            - {name: InterfaceCamera, components: [{Camera: {IsOrthographic: true}}]}
            - {name: Play, components: [VirtualCamera]}
            - {name: Feedbacks, components: [{CameraFeedbacks: {_shake: 0.35}}]}
            """;
        _host = new Host(new() { Content = content, Storage = new Storage(Directory.CreateTempSubdirectory("core").FullName) });
        new SceneObject("Time").AddComponent<TimeService>();
        UI.Init();
    }

    public void Dispose() => _host.Dispose();

    /// <summary>Returns the template of a full-screen window with two main buttons. The second one, "Later", is hidden at first.</summary>
    static string Card(string name, int height) => $$$"""
        rect: {anchor: [0, 0, 1, 1], size: [0, 0]}
        components: [{Panel: {IsTarget: true}}, {{{name}}}]
        children:
        - {name: Close, rect: {position: [0, {{{height}}}], size: [100, 100]}, components: [{Panel: {Style: plate, IsTarget: true}}, Button]}
        - {name: Quiet, rect: {position: [0, {{{height - 110}}}], size: [100, 100]}, components: [{Panel: {Style: button, Shade: mint, IsTarget: true}}, Button]}
        - {name: Main, rect: {position: [0, {{{height - 220}}}], size: [100, 100]}, components: [{Panel: {Style: button, IsTarget: true}}, Button]}
        - {name: Later, active: false, rect: {position: [0, {{{height - 330}}}], size: [100, 100]}, components: [{Panel: {Style: button, IsTarget: true}}, Button]}
        - {name: Choice, use: UI/Elements/Choice, rect: {position: [300, {{{height}}}]}}
        """;

    [Fact]
    public void Keys_press_only_buttons_that_the_player_could_tap_in_the_topmost_window()
    {
        var pressed = new List<string>();
        foreach (var window in new Window[] { UI.Show<LowerCard>(), UI.Show<UpperCard>() })
            foreach (var button in window.GetComponentsInChildren<Button>(inactive: true))
                button.Clicked.Add(() => pressed.Add($"{window.Object.Name} {button.Name}"));

        void Press(params ReadOnlySpan<char> keys)
        {
            pressed.Clear();
            foreach (char key in keys)
            {
                Keyboard.Current.Press(key);
                for (int i = 0; i < 3; i++)
                    _host.Step(0.02f);
            }
        }

        Press(Keyboard.Escape, Keyboard.Enter, Keyboard.Space, 'A');
        Assert.Equal(["UpperCard Close", "UpperCard Main", "UpperCard Main"], pressed);
        UI.GetWindow<UpperCard>()!.GetComponentsInChildren<Button>(inactive: true).Find(button => button.Name == "Later")!.Object.SetActive(true);
        Press(Keyboard.Enter);                      // Enter presses the main button of a window, but now there are two
        Assert.Empty(pressed);
        var list = UI.GetWindow<UpperCard>()!.GetComponentInChildren<Dropdown>()!;
        list.SetOptions(["Low", "High"], 1);
        list.OnClick();
        Assert.Equal([false, true], list.GetComponentsInChildren<Button>().Select(entry => entry.Transform.Find("Mark")!.Object.ActiveSelf));
        Press(Keyboard.Escape);                     // closes the list, but not the window
        Assert.Equal((false, 0), (list.IsOpen, pressed.Count));
        UI.Hide<UpperCard>();
        var main = UI.GetWindow<LowerCard>()!.GetComponentsInChildren<Button>().Find(button => button.Name == "Main")!;
        main.Costs = true;                          // keys do not press buttons that cost something
        Press(Keyboard.Enter);
        Assert.Empty(pressed);
        main.Costs = false;
        Press(Keyboard.Escape, Keyboard.Enter);
        Assert.Equal(["LowerCard Close", "LowerCard Main"], pressed);
    }

    void Run(float seconds)
    {
        for (float time = 0; time < seconds; time += 0.02f)
            _host.Step(0.02f);
    }

    static string Stack => string.Join(" ", UI.GetVisibleStack().Select(window => window.Name));

    [Fact]
    public void Windows_are_sorted_by_ZOrder_and_then_by_the_time_they_were_shown()
    {
        UI.Show<FrontWindow>();
        UI.Show<PlainWindow>();
        UI.Show<TextWindow, string>("one");
        UI.Show<PlainWindow>();
        Assert.Equal("PlainWindow TextWindow FrontWindow", Stack);
        Assert.Equal(3, UI.GetWindow<FrontWindow>()!.Transform.SiblingIndex);

        UI.Hide<PlainWindow>();
        UI.Show<TextWindow, string>("two");
        UI.Show<PlainWindow>();
        Assert.Equal("TextWindow PlainWindow FrontWindow", Stack);
        Assert.Equal(["one", "two"], UI.GetWindow<TextWindow>()!.Taken);
        Assert.Empty(_host.Errors);
    }

    [Fact]
    public void An_animated_window_closes_only_once_and_after_it_has_slid_out()
    {
        var window = UI.Show<SlidingWindow>();
        Run(0.5f);
        int closed = 0;
        window.OnClose += _ => closed++;
        window.Close();
        window.Close();
        _host.Step(0.02f);
        window.Show();
        Assert.True(window.IsVisible());
        Run(0.5f);
        Assert.Equal(1, closed);
        Assert.False(window.IsAlive());
        Assert.NotSame(window, UI.GetOrCreate<SlidingWindow>());
        Assert.Empty(_host.Errors);
    }

    [Fact]
    public void A_window_that_slid_out_is_back_in_its_place_when_it_is_shown_without_animation()
    {
        var window = UI.Show<SlidingWindow>();
        var rect = (RectTransform)window.Transform;
        Run(0.5f);
        var position = rect.AnchoredPosition;
        int hidden = 0;
        window.OnHide += _ =>
        {
            hidden++;
            window.Hide();
        };
        window.Hide();
        Run(0.5f);
        window.Show(immediate: true);
        Run(0.5f);
        Assert.Equal((1, position), (hidden, rect.AnchoredPosition));
        window.Hide();
        Run(0.5f);
        Assert.Equal((2, false), (hidden, window.IsVisible()));
    }

    [Fact]
    public void Showing_a_window_again_while_it_closes_keeps_it_open()
    {
        var window = UI.Show<PlainWindow>();
        int closed = 0;
        window.OnClose += _ => closed++;
        window.Close();
        window.Show();
        Run(0.1f);
        Assert.Equal((true, 0), (window.IsVisible(), closed));
        window.Close();
        Run(0.1f);
        Assert.Equal((false, 1), (window.IsAlive(), closed));
    }

    [Fact]
    public void Windows_are_animated_even_while_the_game_is_paused()
    {
        TimeService.Instance!.SetTimeScale(0);
        var window = UI.Show<SlidingWindow>();
        Run(0.5f);
        window.Close();
        _host.Step(0.02f);
        Assert.True(window.IsVisible());
        Run(0.5f);
        Assert.False(window.IsAlive());
        Assert.Empty(_host.Errors);
    }

    [Fact]
    public void Waiting_windows_appear_one_after_the_other_when_no_window_is_left()
    {
        var windows = Scenes.FindFirst<WindowsController>()!;
        windows.ShowAfter<PlainWindow>();
        windows.ShowAfter<FrontWindow>();
        windows.ShowAfter<TextWindow, string>("last");
        UI.Hide<PlainWindow>();
        Run(0.1f);
        Assert.Equal("", Stack);
        var wait = UI.StartRoutine(windows.WaitForWindowThenWaitForClose<TextWindow>());
        foreach (string shown in new[] { "FrontWindow", "TextWindow", "" })
        {
            Assert.True(wait.IsRunning);
            UI.Close<PlainWindow>();
            UI.Close<FrontWindow>();
            UI.Close<TextWindow>();
            Run(0.1f);
            Assert.Equal(shown, Stack);
        }
        Assert.False(wait.IsRunning);
        Assert.Empty(_host.Errors);
    }

    [Fact]
    public void A_window_that_fails_or_whose_listener_fails_is_removed_completely()
    {
        Assert.Throws<InvalidOperationException>(() => UI.GetOrCreate<FailingWindow>());
        Assert.Null(UI.GetWindow<FailingWindow>());

        var window = UI.Show<PlainWindow>();
        window.OnClose += _ => throw new InvalidOperationException("listener");
        Assert.Throws<InvalidOperationException>(window.CloseImmediate);
        Assert.False(window.IsAlive());
        Assert.Null(UI.GetWindow<PlainWindow>());

        EngineObject.DestroyNow(UI.Show<PlainWindow>().Object);
        Assert.Null(UI.Show<PlainWindow>());
        Assert.NotNull(UI.Show<PlainWindow>());
    }

    [Fact]
    public void Opening_and_closing_a_window_leaves_no_objects_or_tweens_behind()
    {
        void Cycle(int times)
        {
            for (int i = 0; i < times; i++)
            {
                UI.Show<SlidingWindow>();
                UI.Close<SlidingWindow>();
                Run(0.5f);
            }
        }

        Cycle(2);
        int objects = Scenes.FindAll<Transform>().Count, tweens = _host.Store<Tweens>().Count;
        Cycle(1000);
        Assert.Equal(objects, Scenes.FindAll<Transform>().Count);
        Assert.Equal(tweens, _host.Store<Tweens>().Count);
    }

    [Fact]
    public void A_pool_reuses_the_last_released_object_first_and_skips_destroyed_ones()
    {
        var template = new SceneObject("Spark");
        var a = Assets.Reuse(template);
        var b = Assets.Reuse(template);
        Assets.Release(a);
        Assets.Release(b);
        Assert.Same(b, Assets.Reuse(template));
        Assert.Same(a, Assets.Reuse(template));

        Assets.Release(a, 1);
        Assets.Release(a);
        Assert.Same(a, Assets.Reuse(template));
        Run(1.5f);
        Assert.True(a.ActiveSelf);

        Assets.Release(a);
        Assert.Equal("Spark(Clone) already released", Assert.Throws<Exception>(() => Assets.Release(a)).Message);
        EngineObject.DestroyNow(a);
        Assert.NotSame(a, Assets.Reuse(template));
        Assert.Equal("Spark doesn't belong to any pool", Assert.Throws<Exception>(() => Assets.Release(template)).Message);
    }

    [Theory]
    [InlineData(0, false, 450, 1000, 71.64f)]       // a narrow screen shows the same width of the world as a 9:16 screen
    [InlineData(0.5f, false, 450, 1000, 65.82f)]
    [InlineData(2, true, 450, 1000, 60)]
    [InlineData(0, false, 900, 900, 35.98f)]        // a square screen shows the same width of the world as a 9:16 screen
    [InlineData(1, false, 900, 900, 60)]
    [InlineData(0, true, 1600, 900, 60)]            // a wide screen shows more at the sides than a 9:16 screen
    public void The_field_of_view_is_corrected_for_the_shape_of_the_screen(float widthOrHeight, bool isWideOpen, float width, float height, float expected)
    {
        _host.ScreenSize = new(width, height);
        var rig = new SceneObject("Rig");
        var view = Below("View").AddComponent<VirtualCamera>();
        view.FieldOfView = 60;
        view.Object.AddComponent<CameraFovCorrector>();
        var distant = Below("Distant").AddComponent<VirtualCamera>();
        distant.Distance = 4;
        distant.Object.AddComponent<CameraDistanceCorrector>();
        var camera = Below("Camera");
        camera.SetActive(false);
        camera.AddComponent<Camera>();
        var corrector = camera.AddComponent<CamerasResolutionCorrector>();
        Set("_widthOrHeight", widthOrHeight);
        Set("_isWideOpen", isWideOpen);
        camera.SetActive(true);
        Assert.Equal(expected, view.FieldOfView, 0.01f);
        Assert.Equal(4 * 0.5625f / (width / height), distant.Distance, 0.001f);

        void Set(string field, object value) =>
            typeof(CamerasResolutionCorrector).GetField(field, BindingFlags.NonPublic | BindingFlags.Instance)!.SetValue(corrector, value);

        SceneObject Below(string name)
        {
            var part = new SceneObject(name);
            part.SetParent(rig.Transform);
            return part;
        }
    }

    [Fact]
    public void The_camera_jumps_to_a_target_or_moves_there_gradually()
    {
        CameraManager.Init();
        Run(0.1f);
        var first = new SceneObject("first").Transform;
        var second = new SceneObject("second").Transform;
        first.Position = new(1, 2, 3);
        first.LocalEuler = new(0, 90, 0);
        second.Position = new(11, 2, 3);
        CameraManager.SetTarget(first, true);
        Run(0.1f);
        Assert.Equal(new(1, 2, 3), CameraManager.Main.Transform.Position);
        Assert.Equal(1, CameraManager.Main.Transform.Forward.X, 4);

        CameraManager.SetTarget(second, false, null, new CameraTransition(Ease.Linear, 1));
        Run(0.5f);
        Assert.InRange(CameraManager.Main.Transform.Position.X, 5, 7);
        Run(1);
        Assert.Equal(new(11, 2, 3), CameraManager.Main.Transform.Position);

        var active = CameraManager.GetActiveCamera();
        Assert.Throws<Exception>(() => CameraManager.Activate(Autogen.EnumCameraType.BULLET));
        Assert.True(active!.camera!.IsActiveAndEnabled);
        Assert.Empty(_host.Errors);
    }

    [Fact]
    public void Every_sound_can_be_played_and_the_setting_mutes_all_of_them()
    {
        GameSettings.Load();
        Sound.Init();
        var clips = Scenes.FindFirst<SoundsManager>()!.Clips;
        Assert.Contains(clips, clip => clip.name == "bgm_menu");
        foreach (var clip in clips)
        {
            Sound.Play(clip.name);
            Assert.True(Sound.IsPlaying(clip.name) && clip.Source.Clip!.Length > 0, clip.name);
        }
        Sound.StopAll();
        Assert.False(Sound.IsPlaying("bgm_menu"));
        Sound.PlayOneShot("heartbeat");
        Run(5);
        Assert.False(Sound.IsPlaying("heartbeat"));     // "one shot" plays a sound once, even if it usually repeats
        GameSettings.SoundToggle();
        Assert.Equal(0, AudioOutput.Current.Volume);
        Assert.Equal("Sound nothing not found!", Assert.Throws<Exception>(() => Sound.Play("nothing")).Message);
    }

    [Fact]
    public void The_key_that_hides_all_windows_is_disabled()
    {
        UI.Show<PlainWindow>();
        var keys = new SceneObject("Keys");
        keys.AddComponent<CreativeHotkeys>();
        Keyboard.Current.Press(' ');
        Run(0.5f);
        Assert.Equal("PlainWindow", Stack);
        Assert.Null(keys.GetComponent<CreativeHotkeys>());
        Assert.Empty(_host.Errors);
    }
}
