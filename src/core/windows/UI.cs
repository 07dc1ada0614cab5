namespace Korvel.Vosk.Core;

/// <summary>Opens, closes and finds the game's windows.</summary>
public static class UI
{
    sealed class State
    {
        public WindowsController? Controller;
    }

    public static Canvas Canvas => Controller.Canvas;

    public static CanvasGroup CanvasGroup => Controller.CanvasGroup;

    static WindowsController Controller =>
        Host.Current.Store<State>().Controller.OrNull() ?? throw new InvalidOperationException("UI.Init has to be called first");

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

    /// <summary>Returns the visible windows that may cover this one.</summary>
    public static IEnumerable<Window> GetCovers(Window window) =>
        GetVisibleStack().Where(other => other != window && other.ZOrder <= window.ZOrder && other is not IAside);

    public static void HideVisibleStack() => Controller.HideVisibleStack();

    public static int VisibleCount() => Controller.GetVisibleStack().Count;

    /// <summary>Starts a routine that does not stop when a window closes.</summary>
    public static Routine StartRoutine(IEnumerator routine) => Controller.StartRoutine(routine);

    public static T GetOrCreate<T>() where T : Window => Controller.GetOrCreateWindow<T>();

    /// <summary>Returns a window without showing it, so that the caller can fill it first.</summary>
    public static T Prepare<T>() where T : Window => Controller.PrepareWindow<T>()!;

    public static Window? GetOrCreate(Type type) => Controller.GetOrCreateWindow(type);

    /// <summary>Returns a window by the full name of its class, which must be in src/core.</summary>
    public static Window? GetOrCreate(string typeName) => Controller.GetOrCreateWindow(
        typeof(Window).Assembly.GetType(typeName) ?? throw new ArgumentException($"There is no window \"{typeName}\""));

    public static T Show<T>(bool immediate = false) where T : ParameterlessWindow => Controller.ShowWindow<T>(immediate)!;

    public static T Show<T, A>(A a1, bool immediate = false) where T : ParameterWindow<A> => Controller.ShowWindow<T, A>(a1, immediate)!;

    public static T Show<T, A1, A2>(A1 a1, A2 a2, bool immediate = false) where T : ParameterWindow<A1, A2> =>
        Controller.ShowWindow<T, A1, A2>(a1, a2, immediate)!;

    public static void Close<T>() where T : Window => Controller.CloseWindow<T>();

    public static void Hide<T>() where T : Window => Controller.HideWindow<T>();

    /// <summary>Returns the window, or null if it does not exist. Can be called while the game is still loading.</summary>
    public static T? GetWindow<T>() where T : Window => Host.Current.Store<State>().Controller.OrNull()?.GetWindow<T>();

    public static bool IsShowed<T>() where T : Window => Controller.IsWindowVisible<T>();

    public static bool IsShowed(Type type) => Controller.IsWindowVisible(type);
}
