// The steps of start-up. Frames are drawn between the steps, so that the progress bar moves.
using System.Reflection;
using Korvel.Config;
using Korvel.Settings;
using Korvel.Util;
using Korvel.Vosk.Advertising;
using Korvel.Vosk.Core.SDK;
using Korvel.Vosk.Outside;
using OrvanoSdk.Consent;
using quill;

namespace Korvel.Vosk;

public sealed partial class G
{
    const string GameScene = "game", Campaigns = "@levels/game_levels_", FirstCampaign = Campaigns + "0";
    const int InventorySlots = 100, InventorySlotsPerUpgrade = 3;
    const float BlendSeconds = 0.25f;

    /// <summary>Lets content use the game's components. Must be called before content is loaded.</summary>
    public static void AddComponentTypes()
    {
        ComponentTypes.Add(typeof(Window).Assembly);
        ComponentTypes.Add(Assembly.GetExecutingAssembly());
    }

    /// <summary>Starts slow work on other threads, before the window opens.</summary>
    public static void Prepare()
    {
        State.ScriptTypes = Task.Run(Registration.Register);
        Resources.ReadAhead("UI");
    }

    static async Task Start()
    {
        await FrameTask.Until(() => Scenes.Active.Name == GameScene);
        try
        {
            await StartUp();
        }
        catch (StartRefusal refusal)
        {
            StartFailure.Report(refusal);
        }
        catch (Exception failure)
        {
            StartFailure.Report(failure);
            throw;
        }
    }

    static async Task StartUp()
    {
        CheckThatItCanBeSaved();
        if (!await ClaimFolder())
            throw new StartRefusal("Failure/Running");
        LoadConfigs();
        Character = new Character();
        WorldNavigator.Init([.. Configs.All<ConfLevel>()]);
        GameSettings.Load();
        LoadGameState();
        WorldNavigator.EnsureSave();
        if (Save.GlobalTime.IsFirstEntry)
            EnergyHelper.SetInitEnergy();

        UI.Init();
        ShowCanvas(false);
        UI.Show<InfoBubbleWindow>();
        State.MainLoaderIsVisible = true;
        ChooseMap();
        CameraManager.Init();
        Sound.Init();
        SoundPlayer.ListenToButtons();
        CountVideos();
        Ads.OnBannerLoaded += _ =>
        {
            if (RemoteConfigs.GetValue(RemoteConfigs.BANNER_IS_ENABLED)!.BooleanValue)
                Ads.ShowBanner("Start");
        };
        OutsideServices.Current.Mediation ??= new LocalMediation(new ClipPlayer(), BuildSettings.CHEATS_ENABLE);
        Ads.Init();
        ChangeLevelLoader();
        UserAcquisition.sdk = new AttributionServiceSDK();
        SDK.Init([Metrics]);
        RemoteConfigs.OnFetchComplete += TakeRemoteValues;
        RemoteConfigs.Init().Forget();

        ILoader loader = (ILoader?)Loader.Instance ?? new NullLoader();
        await Load(loader, 0.5f);
        await Load(loader, 0.6f);
        Assets.Create<SceneObject>("DefaultPrefabs/OrvanoPrefab");
        _ = DifficultyProgression;
        await FrameTask.Delay(100);
        InitQuality();
        await Load(loader, 0.8f);
        Season.Begin();                 // after RemoteConfigs.Init, because the remote settings decide when a season starts
        CreateGameWorld();
        await FrameTask.Delay(500);

        // The event "first_enter" is not sent until the player has answered the consent question. Until then, each start of the game adds it again.
        if (Save.GlobalTime.IsFirstEntry || ConsentService.NeedShowConsent)
            ProductStatistics.AddEvent("first_enter");
        if (ConsentService.NeedShowConsent)
        {
            UI.Show<GDPRWindow>();
            await FrameTask.Until(() => !UI.IsShowed<GDPRWindow>());
        }
        await WaitForMenu(loader, 0.8f);
        ShowCanvas(true);
        UI.GetWindow<MainWindow>()?.Appear(BlendSeconds);
        State.MainLoaderIsVisible = false;
        await Load(loader, 1);
        loader.Close();
    }

    /// <summary>Throws if the game cannot be saved. A full disk is allowed if there is already a saved game.</summary>
    static void CheckThatItCanBeSaved()
    {
        string folder = GameData.StateFileDir;
        if (Files.FindObstacle(folder) is not { } obstacle)
            return;
        bool isFull = obstacle.IsStorageFullException();
        if (!isFull || !File.Exists(GameData.DefaultDataFile))
            throw new StartRefusal(isFull ? "Failure/FolderFull" : "Failure/Folder", obstacle, folder);
    }

    /// <summary>Returns false if another copy of the game is running. Waits up to 4 seconds for that copy to close.</summary>
    static async Task<bool> ClaimFolder()
    {
        for (int tries = 20; !Storage.Current.TryClaim(); tries--)
        {
            if (tries == 0)
                return false;
            await FrameTask.Delay(200);
        }
        return true;
    }

    /// <summary>Applies the remote settings, which can choose another campaign.</summary>
    static void TakeRemoteValues()
    {
        new RemoteCloudMessage(OutsideServices.Current.Messages).Init();
        new RemoteDynamicLink(OutsideServices.Current.Links).Init();
        foreach (string key in RemoteConfigs.GetKeys())
            Metrics.AddEvent("RemoteConfigs", key, RemoteConfigs.GetValue(key)!.StringValue);
        string campaign = Campaigns + RemoteConfigs.GetValue(RemoteConfigs.LEVELS_TYPE)!.LongValue;
        if (Configs.Find<ConfGameLevels>(campaign) is not { } conf)
        {
            Log.Error($"The remote settings name the campaign \"{campaign}\", which does not exist; the campaign stays the same");
            return;
        }
        WorldNavigator.SetConfig(conf);
        WorldNavigator.EnsureSave();
    }

    /// <summary>Shows the map of the current location in the menu.</summary>
    static void ChooseMap()
    {
        if (Resources.Load<MapView>(WorldNavigator.GetCurrentLocation().map_path) is { } map)
            Scenes.FindFirst<MapModel>()?.Change(map.Model);
    }

    static void CountVideos()
    {
        Ads.OnRewardClickRequested += placement => Count("click_reward", placement);
        Ads.OnRewardOpenedRequested += placement => Count("show_reward", placement);
        Ads.OnRewardReceivedRequested += placement => Count("received_reward", placement);

        static void Count(string name, string placement) => Metrics.AddEvent("Ads", name, $"{name}_{placement}");
    }

    static Task Load(ILoader loader, float progress) => FrameTask.Run(Instance!, loader.Load(null, progress));

    /// <summary>Waits until everything in the menu can be drawn. The progress bar keeps moving.</summary>
    static async Task WaitForMenu(ILoader loader, float progress)
    {
        const float seconds = 5;
        var completion = Host.Current.Store<PlaceList>().Completion();
        for (; !completion.IsCompleted; progress += (1 - progress) * MathF.Min(1, Clock.UnscaledDeltaTime / seconds))
            await Load(loader, progress);
        await completion;
    }

    static void LoadConfigs()
    {
        Configs = new Configs(AutogenBundle.createById, AutogenBundle.id2type);
        Configs.Load(Platform.ReadResourceBytes("ext_config/configs/packed_bundle", strict: true)!);
        var scripts = Platform.ReadResourceBytes("ext_config/quill", strict: true)!;
        var types = State.ScriptTypes?.GetAwaiter().GetResult() ?? Registration.Register();
        quill.Util.Debug = static _ => { };
        VM = new VM(types, new ModuleLoader(types, scripts));
    }

    /// <summary>Loads the saved game or begins a new one. Configs and Character must be set before.</summary>
    public static void LoadGameState()
    {
        var data = State.GameData = new GameData(BuildSettings.APP_VERSION, GameData.DefaultDataFile);
        Character.Inventory.Init(InventorySlots, InventorySlots, InventorySlotsPerUpgrade, "@inventory_upgrade/character");
        WorldNavigator.SetConfig(Configs.Get<ConfGameLevels>(FirstCampaign));
        TimeRewards.Init();
        data.RegisterPersistentStructures(SavedSections);
        data.TryLoadOrCreateNew();
    }

    /// <summary>All sections of the saved game, in the order in which they are loaded and saved.</summary>
    public static IPersistent[] SavedSections =>
    [
        Save.Migration, LMemory, (IPersistent)TimeRewards.Daily, (IPersistent)TimeRewards.Offline, Save.Progress, Save.GlobalTime,
        Save.Tutorial, Save.BattlePass, Save.Upgrades, Save.Chests, Quests, Character, Save.Tech,
    ];

    static void InitQuality()
    {
        Log.Info("[QUALITY] Init");
        Metrics.AddEvent("Quality", "Init");
        var controller = State.QualityPresetController = new QualityPresetController();
        if (Save.QualityKey is >= 0 and var saved)
        {
            Log.Info("[QUALITY] Loading saved settings");
            controller.CurrentPresetIdx = saved;
            return;
        }
        if (RemoteConfigs.IsRemoteReady)
        {
            Log.Info("[QUALITY] Loading default settings from remote config");
            if (controller.TrySetPresetFromRemote())
            {
                Metrics.AddEvent("Quality", "SetRemote", controller.CurrentPreset.Title);
                return;
            }
        }
        Log.Info("[QUALITY] Loading default settings from code");
        controller.SetDefaultPreset();
        Metrics.AddEvent("Quality", "SetDefault", controller.CurrentPreset.Title);
    }

    static void CreateGameWorld()
    {
        ECS = new EcsUniverse();
        ECS.StartupWorld(EnumWorld.GAME, new WorldData { UpdateData = new SystemsData(ecs.Integration.MakeGameSystems) });
    }

    /// <summary>Shows or hides all windows. Hidden windows do not react to touches.</summary>
    static void ShowCanvas(bool shown)
    {
        UI.CanvasGroup.Alpha = shown ? 1 : 0;
        UI.CanvasGroup.Interactable = shown;
        UI.CanvasGroup.BlocksPointer = shown;
    }
}
