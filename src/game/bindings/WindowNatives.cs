// Windows and their buttons, as scripts use them. Scripts name a window by its class.
using System.Reflection;
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class WindowNatives
{
    static readonly Lazy<Dictionary<string, Type>> Classes = new(static () => Assembly.GetExecutingAssembly().GetTypes()
        .Where(type => type is { IsAbstract: false, Namespace: "Korvel.Vosk" } && type.IsSubclassOf(typeof(Window)))
        .ToDictionary(type => type.Name));

    public static void ShowWindow(string type) => Find(type).Show();

    public static void HideWindow(string type) => Find(type).Hide();

    public static void CloseWindow(string type) => Find(type).Close();

    public static int UIVisibleCount() => UI.VisibleCount();

    /// <summary>Also when it takes no touches.</summary>
    public static void ButtonClick(Transform button) => ButtonOf(button).Clicked.Raise();

    public static bool ButtonIsInteractable(Transform button) => ButtonOf(button).CanBePressed;

    public static void ShowPlayerWindow() => UI.Show<PlayerWindow>();

    public static void ClosePlayerWindow() => UI.Close<PlayerWindow>();

    public static void ShowReloadButton() => UI.GetOrCreate<PlayerWindow>().ReloadButton.Show();

    public static void HideReloadButton() => UI.GetOrCreate<PlayerWindow>().ReloadButton.Hide();

    static Window Find(string name) => UI.GetOrCreate(Classes.Value.TryGetValue(name, out var type) ? type
        : throw new ArgumentException($"There is no window \"{name}\""))!;

    static Button ButtonOf(Transform transform) => transform.GetComponent<Button>()
        ?? throw new NullReferenceException("Given transform have not Button component");
}
