using Korvel.Autogen;
using Korvel.Config;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Shows the game's windows with the real content, but starts no level. No scripts answer the events of the windows.</summary>
public sealed class WindowStage : IDisposable
{
    const float Frame = 0.02f;

    public WindowStage(int width = 1080, int height = 1920, ContentSource? content = null)
    {
        G.AddComponentTypes();
        Host = new Host(new()
        {
            Content = content ?? FolderContent.OfGame(), ScreenSize = new(width, height),
            Storage = new Storage(Directory.CreateTempSubdirectory("windows").FullName),
        });
        new SceneObject("Time").AddComponent<TimeService>();
        G.Configs = new Configs(AutogenBundle.createById, AutogenBundle.id2type);
        G.Configs.Load(Platform.ReadResourceBytes("ext_config/configs/packed_bundle", strict: true)!);
        var types = Registration.Register();
        G.VM = new VM(types, new ModuleLoader(types, Platform.ReadResourceBytes("ext_config/quill", strict: true)!));
        G.Character = new Character();
        GameSettings.Load();
        UI.Init();
        CameraManager.Init();
        Sound.Init();
        G.ECS = new EcsUniverse();
        G.ECS.StartupWorld(EnumWorld.GAME, new WorldData());
        _events = new FilterQuery().With<ecs.GameEvent>().In(G.ECS.Get(EnumWorld.GAME).World);
        Run(0.1f);
    }

    readonly Filter _events;

    public Host Host { get; }

    /// <summary>Loads the levels, quests and items of the real game for a new player.</summary>
    public static void BeginCampaign()
    {
        var data = new DataGame();
        WorldNavigator.Init([.. G.Configs.All<ConfLevel>()]);
        WorldNavigator.SetConfig(G.Configs.Get<ConfGameLevels>("@levels/game_levels_0"));
        G.Character.Inventory.Init(100, 100, 100, "@inventory_upgrade/character");
        G.Quests.Load(data);
        G.Character.Load(data);
        WorldNavigator.EnsureSave();
    }

    public void Run(float seconds)
    {
        for (float time = 0; time < seconds - Frame / 2; time += Frame)
            Host.Step(Frame);
    }

    /// <summary>Returns the events that windows have sent, such as "Player_ChangeWeapon 8", and removes them.</summary>
    public List<string> TakeEvents()
    {
        var names = new List<string>();
        foreach (var entity in _events)
        {
            var posted = entity.Get<ecs.GameEvent>();
            string text = posted.name;
            for (int i = 0; i < posted.args.Count; i++)
                text += $" {posted.args[i]._num}";
            names.Add(text);
            entity.Destroy();
        }
        return names;
    }

    /// <summary>Taps the middle of an element. Returns false if something else covers it.</summary>
    public bool Tap(Window window, string path)
    {
        var element = (RectTransform)window.Transform.Find(path)!;
        var pixel = PixelOf(element);
        bool reached = Pointer.Find(pixel) is { } hit && IsWithin(hit.Transform, element);
        Pointer.Current.Press(pixel);
        Run(Frame);
        Pointer.Current.Release(pixel);
        Run(Frame);
        return reached;
    }

    public static Vector2 PixelOf(RectTransform element) =>
        UI.Canvas.ToScreen(element.ToWorldPoint(new(element.Rect.Center, 0)));

    public void Dispose() => Host.Dispose();

    static bool IsWithin(Transform? at, Transform element)
    {
        while (at is not null && at != element)
            at = at.Parent;
        return at is not null;
    }
}
