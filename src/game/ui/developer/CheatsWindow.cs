// The developer menu, with free items, a choice of levels, automatic tests and the remote settings.
// Also shows new errors at the bottom of the screen, even while the menu is closed.
using System.Text.RegularExpressions;
using Korvel.Settings;
using Korvel.Vosk.Advertising;
using quill;

namespace Korvel.Vosk;

[ScriptType]
public sealed partial class CheatsWindow : ParameterlessWindow, IAside
{
    const int ErrorSeconds = 20;

    /// <summary>Longer error messages are cut. The log has the whole text.</summary>
    const int MostLetters = 80;

    const uint ADD_COINS_VALUE = 1000, ADD_WEAPON_TOKENS_VALUE = 15, ADD_BP_TOKENS_VALUE = 100;

    /// <summary>Windows that stay visible when the developer hides all others.</summary>
    static readonly List<Type> IGNORED_WINDOWS = [];

    [Authored] Button _closeButton = null!, _cpButton = null!, _addCoinsButton = null!, _addWeaponTokensButton = null!, _addBPTokensButton = null!,
        _skipLevelButton = null!, _selectLevelButton = null!, _toggleUIButton = null!, _toggleInters = null!, _devMenuButton = null!,
        _remoteOverrideMenuButton = null!, _killEnemyButton = null!, _addWeaponButton = null!;
    [Authored] Dropdown _levelsDropdown = null!, _weaponsDropdown = null!;
    [Authored] SceneObject _toggleUIMark = null!, _toggleIntersMark = null!, _devMenu = null!;
    [Authored] Label _failure = null!;
    [Authored] CheatsBotSection _botSection = null!;
    [Authored] RemoteOverrideCheatsMenu _remoteOverrideMenu = null!;

    CanvasGroup _allWindowsGroup = null!;
    bool _windowEnable = true;
    int _told;
    double _toldAt;

    public override int ZOrder => -100;

    /// <summary>Whether windows are visible. Hidden windows still react to taps, so that a button can show them again.</summary>
    public bool WindowEnable
    {
        get => _windowEnable;
        set
        {
            _windowEnable = value;
            _allWindowsGroup.Alpha = value ? 1 : 0;
        }
    }

    public void ShowDevMenu()
    {
        _devMenu.SetActive(true);
        _devMenuButton.Object.SetActive(true);
    }

    public void HideDevMenu()
    {
        _devMenu.SetActive(false);
        _devMenuButton.Object.SetActive(false);
    }

    protected override void OnInit()
    {
        _devMenuButton.Clicked.Add(() => Open(_devMenu));
        _remoteOverrideMenuButton.Clicked.Add(() => Open(_remoteOverrideMenu.Object));
        _closeButton.Clicked.Add(() => _devMenu.SetActive(false));
        SetStockButton(_addCoinsButton, "@stocks/money", ADD_COINS_VALUE, "coin");
        SetStockButton(_addWeaponTokensButton, "@stocks/upgrade_token", ADD_WEAPON_TOKENS_VALUE, "token");
        SetStockButton(_addBPTokensButton, "@stocks/energy", ADD_BP_TOKENS_VALUE, "energy");
        _skipLevelButton.Clicked.Add(NextLevel);
        _levelsDropdown.SetOptions(WorldNavigator.Levels.Select(static level => $"{WorldNavigator.GetLevelNumber(level)}  {Localization.Translate(level.name)}"), 0);
        _selectLevelButton.Clicked.Add(RestartInLevel);
        foreach (var button in new[] { _cpButton, _killEnemyButton })
            button.Object.SetActive(false);     // these two buttons do nothing
        _allWindowsGroup = Transform.Parent!.Object.GetOrCreate<CanvasGroup>();
        foreach (var type in IGNORED_WINDOWS)
            UI.GetOrCreate(type)!.Object.GetOrCreate<CanvasGroup>().IgnoresParents = true;
        _toggleUIMark.SetActive(_windowEnable);
        _toggleUIButton.Clicked.Add(() =>
        {
            WindowEnable = !WindowEnable;
            _toggleUIMark.SetActive(WindowEnable);
        });
        _toggleIntersMark.SetActive(Ads.ShowInters);
        _toggleInters.Clicked.Add(() =>
        {
            Ads.ShowInters = !Ads.ShowInters;
            _toggleIntersMark.SetActive(Ads.ShowInters);
        });
        _botSection.Init();
        _remoteOverrideMenu.Init();
        _devMenu.SetActive(false);
        _remoteOverrideMenu.Object.SetActive(false);
        _addWeaponButton.Clicked.Add(AddWeapon);
        _weaponsDropdown.SetOptions(G.Configs.All<ProtoWeapon>().Select(static weapon => weapon.strid), 0);
    }

    protected override void OnUpdate()
    {
        var failures = Host.Current.Errors;
        if (failures.Count > _told)
        {
            _told = failures.Count;
            _toldAt = Clock.UnscaledTime;
            _failure.Text = OneLine(failures[^1]);
        }
        _failure.Transform.Parent!.Object.SetActive(_toldAt > 0 && Clock.UnscaledTime < _toldAt + ErrorSeconds);
    }

    /// <summary>Shortens an error message to one line, such as "enemy.quill:57  there is no entity".</summary>
    internal static string OneLine(string failure)
    {
        var (source, cause) = (ScriptLine().Match(failure), Cause().Match(failure));
        string line = source.Success && cause.Success ? $"{source.Groups[1].Value}  {cause.Groups[1].Value.Trim()}" : failure.Split('\n')[0].Trim();
        return line.Length <= MostLetters ? line : line[..MostLetters] + " ...";
    }

    [GeneratedRegex(@"\(\.\.\) \+\d+ in (\S+:\d+)")]
    private static partial Regex ScriptLine();

    [GeneratedRegex(@"---> [\w.+`]+: (.+)")]
    private static partial Regex Cause();

    protected override void OnShowed()
    {
        if (!BuildSettings.CHEATS_ENABLE)
            Shown += HideAgain;                 // hiding the window here would raise OnHide before Shown
    }

    void HideAgain(Window self)
    {
        Shown -= HideAgain;
        Log.Info("The developer menu stays hidden, because cheats are switched off");
        Hide(immediate: true);
    }

    void Open(SceneObject menu)
    {
        bool isInMenu = G.ECS!.TryGet(EnumWorld.MENU, out _);           // levels can be started only from the main menu
        foreach (var start in new Component[] { _skipLevelButton, _selectLevelButton, _levelsDropdown })
            start.Object.SetActive(isInMenu);
        _devMenu.SetActive(menu == _devMenu);
        _remoteOverrideMenu.Object.SetActive(menu == _remoteOverrideMenu.Object);
    }

    static void SetStockButton(Button button, string stock, uint amount, string icon)
    {
        button.Clicked.Add(() => Add(LootSpawn.Create(G.Configs.Get<ConfBase>(stock).id, amount)));
        if (button.GetComponentInChildren<Label>(inactive: true) is { } label)
            label.Text = $"+{amount} <sprite={icon}>";
    }

    static void Add(Item item)
    {
        G.Character.Inventory.AddItem(item);
        UI.GetOrCreate<StockCountersWindow>().SyncCounters(skip_animation: true);
    }

    void AddWeapon() => G.Character.Inventory.AddItem(Item.Make(G.Configs.Get<ProtoWeapon>(_weaponsDropdown.Caption!.Text).id, 1));

    /// <summary>Starts the next level, by sending the event for which game_main.quill waits.</summary>
    void NextLevel()
    {
        if (!G.ECS!.TryGet(EnumWorld.MENU, out var menu))
            return;
        menu!.World.NewEntity().Set(new ecs.LevelStartEvent());
        _devMenu.SetActive(false);              // otherwise the menu would cover the level
    }

    void RestartInLevel()
    {
        var level = WorldNavigator.Levels[_levelsDropdown.Value];
        if (WorldNavigator.GetLocationOf(level) is not { } location)
            return;
        GameEventsService.MakeEvent("Menu_Restart", Val.NewInt(G.VM, location.id), Val.NewInt(G.VM, level.id));
        _devMenu.SetActive(false);
    }
}
