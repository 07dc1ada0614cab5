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

    public static void ShowPlayerWindow() => UI.Show<PlayerWindow>();

    public static void ClosePlayerWindow() => UI.Close<PlayerWindow>();

    public static void ShowReloadButton() => UI.GetOrCreate<PlayerWindow>().ReloadButton.Show();

    public static void HideReloadButton() => UI.GetOrCreate<PlayerWindow>().ReloadButton.Hide();

    static Button ButtonOf(Transform transform) => transform.GetComponent<Button>()
        ?? throw new NullReferenceException("Given transform have not Button component");
}
