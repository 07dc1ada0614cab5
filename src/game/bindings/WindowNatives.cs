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
}
