// Windows and their buttons, as scripts use them. Scripts name a window by its class.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class WindowNatives
{
    public static void ShowWindow(string type) => Windows.GetWindow(type).Show();

    public static void HideWindow(string type) => Windows.GetWindow(type).Hide();

    public static void CloseWindow(string type) => Windows.GetWindow(type).Close();

    public static int UIVisibleCount() => UI.VisibleCount();

    /// <summary>Also when it takes no touches.</summary>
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

    /// <summary>Any other kind of event never comes. The window stays.</summary>
    public static Coroutine WaitScreenEvent(VM vm, EnumScreenTouchEvent e) => CoroutinePool.New<ScreenEventWait>(vm).Begin(e);

    public static void OpenLoseWindow() => UI.Show<LoseWindow>();

    public static Coroutine WaitWhileLoseWindowIsOpen(VM vm) => CoroutinePool.New<ConditionWait>(vm).Until(static () => !UI.IsShowed<LoseWindow>());

    /// <summary>The cover stays shown, also when nothing of it is seen.</summary>
    public static void UI_Fade(float value, float time) => UI.Show<FadeWindow>().Fade(value, time);

    /// <summary>Of the window that holds the markers; it is not shown by this.</summary>
    public static UIFollowItem CreateUIFollowItem(string ui_path)
    {
        var item = Assets.Create<UIFollowItem>(ui_path);
        UI.GetOrCreate<TransformContainerWindow>().AddTransform(item.Transform);
        return item;
    }

    public static void RemoveUIFollowItem(UIFollowItem item) => UI.GetOrCreate<TransformContainerWindow>().RemoveTransform(item.Transform);

    static Button ButtonOf(Transform transform) => transform.GetComponent<Button>()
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
            (_kind, _came, _window) = (kind, false, UI.Show<ScreenTouchWindow>());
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
}
