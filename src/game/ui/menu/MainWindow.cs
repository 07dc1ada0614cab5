// The main menu: pages that the player can swipe through, and a row of buttons that open them.
namespace Korvel.Vosk;

[ScriptType]
public sealed class MainWindow : ParameterlessWindow
{
    const string BACKGROUND_MUSIC = "bgm_menu";
    const float _updateTime = 1, BackSeconds = 0.35f;

    [Authored] MainWindowMenu _menu = null!;
    [Authored] MainWindowBaseScreen[] _screens = [];

    float _currentUpdateTime;

    public override int ZOrder => -2;

    [NotForScripts]
    public bool IsCovered => G.MainLoaderIsVisible || UI.GetCovers(this).Any();

    public void SetActiveScreen(int screen, bool force = false) => _menu.SetActiveScreen(screen);

    public int GetActiveScreen() => _menu.GetActiveScreen();

    public bool IsUnlockedScreen(int screen) => _screens[screen].IsUnlocked();

    public Transform GetMenuButtonTransform(int idx) => _menu.GetMenuButtonTransform(idx);

    public LevelInfoSection? GetLevelSection() => GetScreen<MainWindowLevelInfoScreen>()?.LevelInfoSection;

    public MarketWindow? GetMarket() => GetScreen<MainWindowMarketScreen>()?.Market;

    /// <summary>Whether a page is unlocked. Works even while the menu is closed.</summary>
    [NotForScripts]
    public static bool IsPageOpen<T>() where T : MainWindowBaseScreen =>
        Assets.Load<MainWindow>("UI/Windows/MainWindow").GetScreen<T>()?.IsUnlocked() ?? false;

    [NotForScripts]
    public T? GetScreen<T>() where T : MainWindowBaseScreen =>
        _screens.Select(static screen => screen.GetComponent<T>()).FirstOrDefault(static screen => screen != null);

    /// <summary>Returns the page of exactly this type, or null. A page of a derived type does not count.</summary>
    [NotForScripts]
    public MainWindowBaseScreen? GetScreen(Type type) =>
        _screens.SelectMany(static screen => screen.Object.GetComponents<MainWindowBaseScreen>()).FirstOrDefault(screen => screen.GetType() == type);

    [NotForScripts]
    public void SetScreen<T>() where T : MainWindowBaseScreen
    {
        int index = Array.FindIndex(_screens, static screen => screen.GetComponent<T>() != null);
        if (index >= 0)
            _menu.SetActiveScreen(index);
    }

    /// <summary>Writes the text for locked pages on their buttons.</summary>
    [NotForScripts]
    public void UpdateLocalization()
    {
        for (int i = 0; i < _screens.Length; i++)
            _menu.Buttons[i].SetLockText(_screens[i].GetUnlockText());
    }

    /// <summary>Fades the menu in, while its elements slide into place.</summary>
    [NotForScripts]
    public void Appear(float seconds) =>
        FadeWindow.LetThrough(seconds, () => GetComponentsInChildren<Appearance>().ForEach(static part => part.Restart()));

    protected override void OnInit()
    {
        Localization.Current.LanguageChanged += UpdateLocalization;
        foreach (var screen in _screens)
            screen.Init();
        _menu.OnScreenChanged += OpenScreen;
        _menu.OnClickLockedButton += index =>
            InfoBubbleWindow.ShowBubble(_screens[index].GetUnlockText(), _menu.GetMenuButtonTransform(index).Position);
        _menu.Init();
        ShowStates();
        UpdateLocalization();
        OnClose += _ =>
        {
            Localization.Current.LanguageChanged -= UpdateLocalization;
            foreach (var screen in _screens)
                screen.Dispose();
        };
    }

    protected override void OnShowed()
    {
        Sound.Play(BACKGROUND_MUSIC);
        UI.GetOrCreate<StockCountersWindow>().SetTokenCounterActive(true);          // upgrade tokens are only spent in the menu
        if (!G.MainLoaderIsVisible)
            Appear(BackSeconds);
        G.Character.UpdateProfileLevel();
        int gained = G.Character.GetLevelsToReward();
        if (gained > 0)
        {
            G.Character.EnergyRegeneration.SetEnergyToMax(G.Character.ProfileLevel);
            UI.Show<ProfileUpWindow, Character, int>(G.Character, gained);
        }
    }

    protected override void OnHidden()
    {
        Sound.Stop(BACKGROUND_MUSIC);
        UI.GetWindow<StockCountersWindow>()?.SetTokenCounterActive(false);
    }

    /// <summary>Checks once per second whether a new season has begun, and which pages are unlocked.</summary>
    protected override void OnUpdate()
    {
        _currentUpdateTime += Clock.DeltaTime;
        if (_currentUpdateTime < _updateTime)
            return;
        _currentUpdateTime = 0;
        G.Season.Roll();
        if (!G.MainLoaderIsVisible && UI.GetCovers(this).All(static window => window is TutorialWindow))        // a lesson can stay open for long
            G.Season.ShowWhatWasLeft();
        ShowStates();
    }

    void ShowStates()
    {
        for (int i = 0; i < _screens.Length; i++)
        {
            _menu.SetUnlockState(i, _screens[i].IsUnlocked());
            _menu.SetAvailability(i, _screens[i].IsAvailable());
        }
    }

    void OpenScreen(int index)
    {
        foreach (var screen in _screens)
            screen.Close();
        _screens[Math.Clamp(index, 0, _screens.Length - 1)].Open();
    }
}
