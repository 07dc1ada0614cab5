namespace Korvel.Vosk.Bindings;

/// <summary>What scripts can do with every window.</summary>
[Natives("Window")]
public static class WindowMembers
{
    public static Transform transform(Window window) => window.Transform;

    public static void Show(Window window) => window.Show();

    public static void Hide(Window window) => window.Hide();

    public static void Close(Window window) => window.Close();

    public static bool IsVisible(Window window) => window.IsVisible();
}

/// <summary>The one window of each class; it is made when it is first asked for, and not shown by that.</summary>
[Natives]
public static class WindowGetters
{
    public static PlayerWindow GetPlayerWindow() => UI.GetOrCreate<PlayerWindow>();

    public static MainWindow GetMainWindow() => UI.GetOrCreate<MainWindow>();
}
