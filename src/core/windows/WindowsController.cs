namespace Korvel.Vosk.Core;

/// <summary>Creates each window when it is first needed, and sorts the visible ones from back to front.</summary>
public sealed partial class WindowsController : Component
{
    const string Templates = "UI/Windows";

    readonly List<Window> _visibleWindows = [], _hidingWindows = [];
    readonly Dictionary<Type, Window> _windows = [];

    [Authored] SceneObject _windowContainer = null!;
    [Authored] Canvas _canvas = null!;
    [Authored] CanvasGroup _canvasGroup = null!;
    [Authored] float _planeDistance = 1;
    [Authored] int _sortingOrder = 10;

    public event Action<Window>? OnCreateWindow;

    public Canvas Canvas => _canvas;

    public CanvasGroup CanvasGroup => _canvasGroup;

    public void Init()
    {
        _canvas.PlaneDistance = _planeDistance;
        _canvas.SortingOrder = _sortingOrder;
        _backgroundClicker.OnClick += TryCloseActiveWindow;
        _backgroundController.Init();
    }

    public T GetOrCreateWindow<T>() where T : Window => (T)GetOrCreateWindow(typeof(T))!;

    public Window? GetOrCreateWindow(Type type)
    {
        if (!_windows.TryGetValue(type, out var window))
        {
            window = CreateWindow(type);
            Subscribe(window);
            window.Object.SetActive(false);
        }
        if (window.IsAlive())
            return window;
        Log.Error($"Failed to create window TYPE={{{type.FullName}}}");
        Forget(type, window);
        return null;
    }

    public T CreateWindow<T>() where T : Window => (T)CreateWindow(typeof(T));

    public Window CreateWindow(Type type)
    {
        var window = Assets.Create(FindTemplate(type));
        _windows[type] = window;
        window.Object.SetParent(_windowContainer.Transform);
        window.Object.Name = type.Name;
        try
        {
            window.Init();
        }
        catch
        {
            _windows.Remove(type);
            Destroy(window.Object);
            throw;
        }
        OnCreateWindow?.Invoke(window);
        return window;
    }

    /// <summary>Returns a window's template. This is slow if its file does not have the name of the class.</summary>
    static Window? FindTemplate(Type type)
    {
        if (Resources.Load($"{Templates}/{type.Name}", type) is Window named && named.GetType() == type)
            return named;
        return Array.Find(Assets.LoadAll<Window>(Templates), template => template.GetType() == type);
    }

    public T? GetWindow<T>() where T : Window => _windows.GetValueOrDefault(typeof(T)) as T;

    public T? ShowWindow<T>(bool instant = false) where T : ParameterlessWindow
    {
        var window = PrepareWindow<T>();
        window?.Show(instant);
        return window;
    }

    public T? ShowWindow<T, A>(A a1, bool immediate = false) where T : ParameterWindow<A>
    {
        var window = PrepareWindow<T>();
        window?.Show(a1, immediate);
        return window;
    }

    public T? ShowWindow<T, A1, A2>(A1 a1, A2 a2, bool immediate = false) where T : ParameterWindow<A1, A2>
    {
        var window = PrepareWindow<T>();
        window?.Show(a1, a2, immediate);
        return window;
    }

    /// <summary>Returns the window of type T. If its closing animation is still running, destroys the window and creates a new one.</summary>
    public T? PrepareWindow<T>() where T : Window
    {
        GetWindow<T>()?.FinishClose();
        return GetOrCreateWindow<T>();
    }

    public void CloseWindow<T>() where T : Window => GetWindow<T>()?.Close();

    public void HideWindow<T>() where T : Window => GetWindow<T>()?.Hide();

    /// <summary>Whether a window of exactly this type is visible. Subclasses do not count. Fast enough to be called many times per frame.</summary>
    public bool IsWindowVisible(Type type)
    {
        foreach (var window in _visibleWindows)
            if (window.GetType() == type)
                return true;
        return false;
    }

    public bool IsWindowVisible<T>() where T : Window => IsWindowVisible(typeof(T));

    public bool HasAnyOf(IReadOnlyList<Type> types) => _visibleWindows.Exists(window => types.Contains(window.GetType()));

    public bool HasAnyVisible() => _visibleWindows.Count > 0;

    public Window? GetTopmostWindow() => _visibleWindows.Count > 0 ? _visibleWindows[^1] : null;

    public string? GetTopmostWindowName() => GetTopmostWindow()?.Object.Name;

    /// <summary>All visible windows, from back to front.</summary>
    public IReadOnlyList<Window> GetVisibleStack() => _visibleWindows;

    public IReadOnlyCollection<Window> GetAllWindows() => _windows.Values;

    public bool ThereIsNoHidingWindows() => _hidingWindows.Count == 0;

    public string ReportWindowStack() => _visibleWindows.Count == 0 ? "EMPTY" : string.Join(", ", _visibleWindows);

    public void HideVisibleStack()
    {
        foreach (var window in _visibleWindows.ToArray())
            window.Hide();
    }

    public void CloseVisibleStack()
    {
        foreach (var window in _visibleWindows.ToArray())
            window.Close();
    }

    void Subscribe(Window window)
    {
        window.Shown += OnWindowShow;
        window.OnHide += OnWindowHide;
        window.OnClose += OnWindowClose;
        window.OnAfterClose += OnAfterWindowClose;
    }

    /// <summary>Sorts the visible windows by ZOrder. If it is equal, the one that was shown later is in front.</summary>
    void OnWindowShow(Window window)
    {
        _hidingWindows.Remove(window);
        if (!_visibleWindows.Contains(window))
            _visibleWindows.Add(window);
        var sorted = _visibleWindows.OrderByDescending(shown => shown.ZOrder).ToArray();
        _visibleWindows.Clear();
        _visibleWindows.AddRange(sorted);
        for (int i = 0; i < sorted.Length; i++)
            sorted[i].Transform.SiblingIndex = i + 1;       // index 0 is for the background
        UpdateBackground(FindTopmostWindowWithBackground());
    }

    void OnWindowHide(Window window)
    {
        _visibleWindows.Remove(window);
        _hidingWindows.AddUnique(window);
        UpdateBackground(FindTopmostWindowWithBackground());
    }

    void OnWindowClose(Window window) => Forget(window.GetType(), window);

    void OnAfterWindowClose(Window window)
    {
        _hidingWindows.Remove(window);
        RunNextDeferred();
    }

    void Forget(Type type, Window window)
    {
        _windows.Remove(type);
        _visibleWindows.RemoveAll(shown => ReferenceEquals(shown, window));
        _hidingWindows.RemoveAll(hidden => ReferenceEquals(hidden, window));
    }
}
