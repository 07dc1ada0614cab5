// Windows and their buttons. There is only one window of each class.
using System.Reflection;
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class WindowNatives
{
    static readonly Lazy<Dictionary<string, Type>> Classes = new(static () => Assembly.GetExecutingAssembly().GetTypes()
        .Where(static type => !type.IsAbstract && type.IsSubclassOf(typeof(Window)))
        .ToDictionary(type => type.Name));

    /// <summary>Returns the window of a class such as "MainWindow", and creates it if necessary. Does not show it.</summary>
    public static Window GetWindow(string type) => UI.GetOrCreate(Classes.Value.TryGetValue(type, out var found) ? found
        : throw new ArgumentException($"There is no window \"{type}\""))!;

    public static bool HasWindow(string type) => Classes.Value.TryGetValue(type, out var found) && UI.IsShowed(found);

    public static void ShowWindow(string type) => GetWindow(type).Show();

    public static void HideWindow(string type) => GetWindow(type).Hide();

    public static void CloseWindow(string type) => GetWindow(type).Close();

    /// <summary>Returns a window that the player has to close before anything else happens, or null if there is none.</summary>
    public static Window? GetNews() => UI.GetVisibleStack().LastOrDefault(static window => window is INews);

    /// <summary>Closes all windows that are covered by the loading screen or a fade.</summary>
    public static void ClearScreen()
    {
        var below = UI.GetVisibleStack().TakeWhile(static window => window is not (LoadLevelWindow or FadeWindow));
        foreach (var window in below.Where(static window => window is not IAside).ToList())
            window.Close();
    }

    public static bool IsMenuCovered() => UI.GetWindow<MainWindow>() is { IsCovered: true };

    /// <summary>Returns the element that the player has to tap to equip a better item. Null if he has no better item.</summary>
    public static Transform? GetBetterItem() => UI.GetWindow<MainWindow>()?.GetScreen<MainWindowArsenalScreen>()?.Arsenal.FindBetterItem();

    public static int UIVisibleCount() => UI.VisibleCount();

    /// <summary>Taps a button, even if it is disabled.</summary>
    public static void ButtonClick(Transform button) => ButtonOf(button).Clicked.Raise();

    public static bool ButtonIsInteractable(Transform button) => ButtonOf(button).CanBePressed;

    public static void ShowProfileUpWindow(Character character, int levels_up) => UI.Show<ProfileUpWindow, Character, int>(character, levels_up);

    public static void ShowPlayerWindow() => UI.Show<PlayerWindow>();

    public static void ClosePlayerWindow() => UI.Close<PlayerWindow>();

    public static void ShowReloadButton() => UI.GetOrCreate<PlayerWindow>().ReloadButton.Show();

    public static void HideReloadButton() => UI.GetOrCreate<PlayerWindow>().ReloadButton.Hide();

    public static void EnableAimView() => UI.GetOrCreate<AimPanel>().EnableAim();

    public static void DisableAimView(bool force = false) => UI.GetOrCreate<AimPanel>().DisableAim(force);

    public static bool HasIndicatorFor(Transform? target) => UI.GetOrCreate<AimPanel>().Indicators.HasIndicatorFor(target);

    public static void AddIndicatorFor(Transform target) => UI.GetOrCreate<AimPanel>().Indicators.AddIndicatorFor(target);

    public static void RemoveIndicatorFor(Transform? target) => UI.GetOrCreate<AimPanel>().Indicators.RemoveIndicatorFor(target);

    public static void ShowAimPanelWindow() => UI.Show<AimPanel>();

    public static void CloseAimPanelWindow() => UI.Close<AimPanel>();

    public static void ShowHeadShotWindow() => UI.GetOrCreate<HeadShotWindow>().Show();

    public static void CloseHeadShotWindow() => UI.GetOrCreate<HeadShotWindow>().Close();

    public static void ShowSlowDownTimeWindow() => UI.GetOrCreate<SlowDownTimeWindow>().Show();

    public static void HideSlowDownTimeWindow() => UI.GetOrCreate<SlowDownTimeWindow>().Hide();

    public static void ClearKillFeed() => UI.Show<KillFeedWindow>().KillFeedBlock.ClearItems();

    public static void HideHPBars() => UI.GetOrCreate<HeroViewWindow>().HideAll();

    public static void ShowHPBars() => UI.GetOrCreate<HeroViewWindow>().ShowAll();

    public static bool IsHPBarWindowIsVisible() => UI.GetOrCreate<HeroViewWindow>().IsAllVisible();

    /// <summary>Waits until a finger touches the screen (POINTER_DOWN) or leaves it (POINTER_UP).</summary>
    public static Coroutine WaitScreenEvent(VM vm, EnumScreenTouchEvent e) => CoroutinePool.New<ScreenEventWait>(vm).Begin(e);

    public static void OpenLoseWindow() => UI.Show<LoseWindow>();

    public static Coroutine WaitWhileLoseWindowIsOpen(VM vm) => CoroutinePool.New<ConditionWait>(vm).Until(static () => !UI.IsShowed<LoseWindow>());

    /// <summary>Covers the screen gradually if "value" is 1, and uncovers it if "value" is 0.</summary>
    public static void UI_Fade(float value, float time) => UI.Show<FadeWindow>().Fade(value, time);

    /// <summary>Creates a marker in TransformContainerWindow, but does not show that window.</summary>
    public static UIFollowItem CreateUIFollowItem(string ui_path)
    {
        var item = Assets.Create<UIFollowItem>(ui_path);
        UI.GetOrCreate<TransformContainerWindow>().AddTransform(item.Transform);
        return item;
    }

    public static void RemoveUIFollowItem(UIFollowItem item) => UI.GetOrCreate<TransformContainerWindow>().RemoveTransform(item.Transform);

    public static Coroutine WaitButtonClick(VM vm, Transform buttonTfm) =>
        CoroutinePool.New<ButtonWait>(vm).For(ButtonOf(buttonTfm));

    /// <summary>Waits until the player taps the card of an operation, and returns the operation's name.</summary>
    public static Coroutine WaitSpecialOperationButtonCLick(VM vm) => CoroutinePool.New<OperationWait>(vm).Begin();

    public static bool Gdpr_IsShowed() => UI.IsShowed<GDPRWindow>();

    public static bool MainLoaderIsVisible() => G.MainLoaderIsVisible;

    public static string GetTranslationOrTerm(string term) => LocalizationHelper.GetTranslationOrTerm(term);

    /// <summary>Does nothing, because the list of defeated enemies shows no bonuses.</summary>
    public static void AddBonusToKillFeed(string text, int value) { }

    public static void ShowRewards(List<Item> items)
    {
        if (items.Count == 0)
            return;
        var window = UI.Prepare<RewardOpenWindow>();
        foreach (var item in Item.SortByPriority(Item.StackItems(items)))
            window.AddItems(item);
        window.Show();
        G.SaveGameState();
    }

    public static void ExplainDefeat(string icon, string who, string hint) => UI.GetWindow<LoseWindow>()?.Explain(icon, who, hint);

    public static Window GetOperationWindow() => UI.GetOrCreate<OperationWindow>();

    public static Window GetItemInfoWindow() => UI.GetOrCreate<ItemInfoWindow>();

    public static Window GetPlayerWindow() => UI.GetOrCreate<PlayerWindow>();

    public static Window GetLevelPauseWindow() => UI.GetOrCreate<LevelPauseWindow>();

    public static Window GetAimWindow() => UI.GetOrCreate<AimWindow>();

    public static Window GetPointAimWindow() => UI.GetOrCreate<PointAimWindow>();

    public static Window GetLevelInfoWindow() => UI.GetOrCreate<LevelInfoWindow>();

    public static Window GetMainWindow() => UI.GetOrCreate<MainWindow>();

    public static Window GetUnlockWeaponWindow() => UI.GetOrCreate<UnlockWeaponWindow>();

    public static Window GetUnlockFeaturesWindow() => UI.GetOrCreate<UnlockFeaturesWindow>();

    public static Window GetWinWindow() => UI.GetOrCreate<WinWindow>();

    public static Window GetLoseWindow() => UI.GetOrCreate<LoseWindow>();

    public static Window GetEnergyAddWindow() => UI.GetOrCreate<EnergyAddWindow>();

    public static Window GetRateUsWindow() => UI.GetOrCreate<RateUsWindow>();

    public static Window GetGoalsWindow() => UI.GetOrCreate<GoalsWindow>();

    public static Window GetBossDescriptionWindow() => UI.GetOrCreate<BossDescriptionWindow>();

    public static Window GetLoadLevelWindow() => UI.GetOrCreate<LoadLevelWindow>();

    public static bool HasLoadLevelWindow() => UI.IsShowed<LoadLevelWindow>();

    public static Window GetStockCountersWindow() => UI.GetOrCreate<StockCountersWindow>();

    public static void HideStockCounterWindow()
    {
        if (UI.IsShowed<StockCountersWindow>())
            GetStockCountersWindow().Hide();
    }

    public static Window GetTransformContainerWindow() => UI.GetOrCreate<TransformContainerWindow>();

    public static Window GetTutorialWindow() => UI.GetOrCreate<TutorialWindow>();

    public static Window GetProfileUpWindow() => UI.GetOrCreate<ProfileUpWindow>();

    public static Window GetChestsOpenWindow() => UI.GetOrCreate<ChestsOpenWindow>();

    public static Window GetBoostersWindow() => UI.GetOrCreate<BoostersWindow>();

    public static Window GetReviveWindow() => UI.GetOrCreate<ReviveWindow>();

    static Button ButtonOf(Transform? transform) => (transform ?? throw new NullReferenceException("There is no button, because the object is null")).GetComponent<Button>()
        ?? throw new NullReferenceException("Given transform have not Button component");

    sealed class ScreenEventWait : Coroutine
    {
        readonly Action _listener;
        ScreenTouchWindow? _window;
        EnumScreenTouchEvent _kind;
        bool _came;

        public ScreenEventWait() => _listener = () => _came = true;

        public Coroutine Begin(EnumScreenTouchEvent kind)
        {
            _kind = kind;
            _came = false;
            _window = UI.Show<ScreenTouchWindow>();
            if (kind == EnumScreenTouchEvent.POINTER_DOWN)
                _window.OnPointerDown += _listener;
            else if (kind == EnumScreenTouchEvent.POINTER_UP)
                _window.OnPointerUp += _listener;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (!_came)
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            if (_kind == EnumScreenTouchEvent.POINTER_DOWN)
                _window!.OnPointerDown -= _listener;
            else if (_kind == EnumScreenTouchEvent.POINTER_UP)
                _window!.OnPointerUp -= _listener;
            _window = null;
        }
    }

    sealed class OperationWait : Coroutine
    {
        readonly Action<ConfSpecialOperation> _started;
        OperationsSection? _section;
        string? _name;

        public OperationWait() => _started = operation =>
        {
            _name = operation.strid;
            UI.GetOrCreate<LoadLevelWindow>().Announce(operation);
        };

        public OperationWait Begin()
        {
            UI.GetWindow<LoadLevelWindow>()?.Forget();      // so that the loading screen does not show the previous operation
            _name = null;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (_name != null)
            {
                exec.stack.Push(Val.NewStr(frame.vm, _name));
                return;
            }
            status = BHS.RUNNING;
            if (_section.IsAlive() || UI.GetWindow<MainWindow>()?.GetScreen<MainWindowOperationsScreen>() is not { } page)
                return;
            _section = page.Operations;
            _section.OnOperationStarted += _started;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            if (_section is { } section)
                section.OnOperationStarted -= _started;
            _section = null;
        }
    }

    sealed class ButtonWait : Coroutine
    {
        readonly Action _clicked;
        Button? _button;
        bool _isClicked;

        public ButtonWait() => _clicked = () => _isClicked = true;

        public ButtonWait For(Button button)
        {
            (_button, _isClicked) = (button, false);
            button.Clicked.Add(_clicked);
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (!_isClicked)
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            _button?.Clicked.Remove(_clicked);
            _button = null;
        }
    }
}

[Natives("Window")]
public static class WindowMembers
{
    public static Transform transform(Window window) => window.Transform;

    public static void Show(Window window) => window.Show();

    public static void Hide(Val window) => Shown(window)?.Hide();

    public static void Close(Val window) => Shown(window)?.Close();

    public static bool IsVisible(Val window) => Shown(window)?.IsVisible() == true;

    /// <summary>Returns the window, or null if it was closed. Throws if the script has passed null.</summary>
    static Window? Shown(Val window) => ((Window?)window.obj ?? throw new NullReferenceException("There is no window")).OrNull();
}
