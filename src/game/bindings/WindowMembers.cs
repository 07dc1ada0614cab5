using System.Reflection;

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
public static class Windows
{
    static readonly Lazy<Dictionary<string, Type>> Classes = new(static () => Assembly.GetExecutingAssembly().GetTypes()
        .Where(type => type is { IsAbstract: false, Namespace: "Korvel.Vosk" } && type.IsSubclassOf(typeof(Window)))
        .ToDictionary(type => type.Name));

    /// <summary>The window of this class, hidden where it was not there yet.</summary>
    public static Window GetWindow(string type) => UI.GetOrCreate(Classes.Value.TryGetValue(type, out var found) ? found
        : throw new ArgumentException($"There is no window \"{type}\""))!;

    public static bool HasWindow(string type) => Classes.Value.TryGetValue(type, out var found) && UI.IsShowed(found);

    public static Window GetOperationWindow() => GetWindow("OperationWindow");

    public static Window GetItemInfoWindow() => GetWindow("ItemInfoWindow");

    public static Window GetPlayerWindow() => GetWindow("PlayerWindow");

    public static Window GetLevelPauseWindow() => GetWindow("LevelPauseWindow");

    public static Window GetAimWindow() => GetWindow("AimWindow");

    public static Window GetPointAimWindow() => GetWindow("PointAimWindow");

    public static Window GetLevelInfoWindow() => GetWindow("LevelInfoWindow");

    public static Window GetMainWindow() => GetWindow("MainWindow");

    public static Window GetUnlockWeaponWindow() => GetWindow("UnlockWeaponWindow");

    public static Window GetUnlockFeaturesWindow() => GetWindow("UnlockFeaturesWindow");

    public static Window GetWinWindow() => GetWindow("WinWindow");

    public static Window GetLoseWindow() => GetWindow("LoseWindow");

    public static Window GetEnergyAddWindow() => GetWindow("EnergyAddWindow");

    public static Window GetRateUsWindow() => GetWindow("RateUsWindow");

    public static Window GetGoalsWindow() => GetWindow("GoalsWindow");

    public static Window GetBossDescriptionWindow() => GetWindow("BossDescriptionWindow");

    public static Window GetLoadLevelWindow() => GetWindow("LoadLevelWindow");

    public static bool HasLoadLevelWindow() => HasWindow("LoadLevelWindow");

    public static Window GetStockCountersWindow() => GetWindow("StockCountersWindow");

    /// <summary>Only where it is shown.</summary>
    public static void HideStockCounterWindow()
    {
        if (HasWindow("StockCountersWindow"))
            GetStockCountersWindow().Hide();
    }

    public static Window GetTransformContainerWindow() => GetWindow("TransformContainerWindow");

    public static Window GetTutorialWindow() => GetWindow("TutorialWindow");

    public static Window GetProfileUpWindow() => GetWindow("ProfileUpWindow");

    public static Window GetChestsOpenWindow() => GetWindow("ChestsOpenWindow");

    public static Window GetBoostersWindow() => GetWindow("BoostersWindow");

    public static Window GetReviveWindow() => GetWindow("ReviveWindow");
}
