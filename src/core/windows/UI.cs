namespace Korvel.Vosk.Core;

/// <summary>How everybody reaches the windows.</summary>
public static class UI
{
    sealed class State
    {
        public WindowsController? Controller;
    }

    public static Canvas Canvas => Controller.Canvas;

    public static CanvasGroup CanvasGroup => Controller.CanvasGroup;

    static WindowsController Controller =>
        Host.Current.Store<State>().Controller.OrNull() ?? throw new InvalidOperationException("The windows are not there yet");

    public static void Init()
    {
        var state = Host.Current.Store<State>();
        if (state.Controller.IsAlive())
            return;
        state.Controller = Assets.CreateImmortal<WindowsController>("Main/Windows");
        state.Controller.Init();
    }

    public static IReadOnlyList<Window> GetVisibleStack() => Controller.GetVisibleStack();

    public static IReadOnlyCollection<Window> GetAllWindows() => Controller.GetAllWindows();

    /// <summary>What the player looks at in place of this window, the lowest first.</summary>
    public static IEnumerable<Window> GetCovers(Window window) =>
        GetVisibleStack().Where(other => other != window && other.ZOrder <= window.ZOrder && other is not IAside);

    public static void HideVisibleStack() => Controller.HideVisibleStack();

    public static int VisibleCount() => Controller.GetVisibleStack().Count;

    /// <summary>Starts a routine on the windows' own object, which is always active.</summary>
    public static Routine StartRoutine(IEnumerator routine) => Controller.StartRoutine(routine);

    public static T GetOrCreate<T>() where T : Window => Controller.GetOrCreateWindow<T>();

    /// <summary>The window as it is to be shown next: filled first, it never appears with what it said before. One that still closes stays gone.</summary>
    public static T Prepare<T>() where T : Window => Controller.PrepareWindow<T>()!;

    public static Window? GetOrCreate(Type type) => Controller.GetOrCreateWindow(type);

    /// <summary>Returns a window by the name of its class. Only classes of this library have names here; scripts look the game's windows up themselves.</summary>
    public static Window? GetOrCreate(string typeName) => Controller.GetOrCreateWindow(
        typeof(Window).Assembly.GetType(typeName) ?? throw new ArgumentException($"There is no window \"{typeName}\""));

    /// <summary>Returns the window; nothing, and an error in the log, only when something else than the windows destroyed it.</summary>
    public static T Show<T>(bool immediate = false) where T : ParameterlessWindow => Controller.ShowWindow<T>(immediate)!;

    public static T Show<T, A>(A a1, bool immediate = false) where T : ParameterWindow<A> => Controller.ShowWindow<T, A>(a1, immediate)!;

    public static T Show<T, A1, A2>(A1 a1, A2 a2, bool immediate = false) where T : ParameterWindow<A1, A2> =>
        Controller.ShowWindow<T, A1, A2>(a1, a2, immediate)!;

    public static void Close<T>() where T : Window => Controller.CloseWindow<T>();

    public static void Hide<T>() where T : Window => Controller.HideWindow<T>();

    /// <summary>Also asked while the game is loaded, when there is none yet.</summary>
    public static T? GetWindow<T>() where T : Window => Host.Current.Store<State>().Controller.OrNull()?.GetWindow<T>();

    public static bool IsShowed<T>() where T : Window => Controller.IsWindowVisible<T>();

    public static bool IsShowed(Type type) => Controller.IsWindowVisible(type);
}
