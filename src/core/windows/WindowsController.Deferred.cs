// Shows windows later: after a delay, or as soon as no other window is visible.
namespace Korvel.Vosk.Core;

public sealed partial class WindowsController
{
    readonly Queue<Action> _windowQueue = new();

    public void ShowAfter<T>() where T : ParameterlessWindow => NowOrLater(() => ShowWindow<T>());

    public void ShowAfter<T>(Action<T> action) where T : ParameterlessWindow => NowOrLater(() =>
    {
        var window = GetOrCreateWindow<T>();
        action(window);
        window.Show();
    });

    public void ShowAfter<T, A>(A a1) where T : ParameterWindow<A> => NowOrLater(() => ShowWindow<T, A>(a1));

    public void ShowAfter<T, A1, A2>(A1 a1, A2 a2) where T : ParameterWindow<A1, A2> => NowOrLater(() => ShowWindow<T, A1, A2>(a1, a2));

    public void ShowAfter<T, A1, A2>(A1 a1, A2 a2, Action<Window> on_close) where T : ParameterWindow<A1, A2> =>
        NowOrLater(() => ShowWindow<T, A1, A2>(a1, a2)?.OnAfterClose += on_close);

    public IEnumerator ShowWithDelay<T>(float delay = 0.2f) where T : ParameterlessWindow
    {
        var window = GetOrCreateWindow<T>();
        yield return new WaitSeconds(delay);
        window.Show();
    }

    /// <summary>Waits until the window exists. It need not be visible.</summary>
    public IEnumerator WaitForWindow<T>() where T : Window
    {
        while (GetWindow<T>() == null)
            yield return null;
    }

    public IEnumerator WaitForWindowForTime<T>(float time_seconds = 2) where T : Window
    {
        for (float elapsed = 0; elapsed < time_seconds && GetWindow<T>() == null; elapsed += Clock.DeltaTime)
            yield return null;
    }

    public IEnumerator WaitForWindowClose<T>() where T : Window
    {
        if (GetWindow<T>() is not { } window)
            yield break;
        bool closed = false;
        window.OnAfterClose += _ => closed = true;
        while (!closed)
            yield return null;
    }

    public IEnumerator WaitForWindowThenWaitForClose<T>() where T : Window
    {
        yield return StartRoutine(WaitForWindow<T>());
        yield return StartRoutine(WaitForWindowClose<T>());
    }

    public IEnumerator WaitForWindowForTimeThenWaitForClose<T>(float time_seconds = 2) where T : Window
    {
        yield return StartRoutine(WaitForWindowForTime<T>(time_seconds));
        yield return StartRoutine(WaitForWindowClose<T>());
    }

    public IEnumerator CloseWindowAndWait<T>() where T : Window
    {
        if (GetWindow<T>() is not { } window)
            yield break;
        window.Close();
        yield return StartRoutine(WaitForWindowClose<T>());
    }

    void NowOrLater(Action show)
    {
        if (HasAnyVisible())
            _windowQueue.Enqueue(show);
        else
            show();
    }

    void RunNextDeferred()
    {
        if (!HasAnyVisible() && _windowQueue.TryDequeue(out var show))
            show();
    }
}
