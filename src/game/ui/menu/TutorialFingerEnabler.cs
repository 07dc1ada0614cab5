namespace Korvel.Vosk;

/// <summary>Whoever runs the game can switch off the fingers that show how to aim. It is looked at again once values have come.</summary>
public sealed class TutorialFingerEnabler : Component
{
    const string Key = RemoteConfigs.TUTORIAL_AIM_FINGERS;

    public enum Show
    {
        ALWAYS,
        HOLD,
        RELEASE,
        MOVE,
    }

    /// <summary>Which fingers are shown; a field that is missing is off.</summary>
    public struct FingerRemoteSettings
    {
        public bool hold, release, move;

        /// <summary>Reads which fingers are shown; with a value that cannot be read, all are.</summary>
        public static FingerRemoteSettings Get() =>
            RemoteRule.Get(Key, new FingerRemoteSettings { hold = true, release = true, move = true }, "FingerRemoteSettings");
    }

    [Authored] SceneObject _finger = null!;
    [Authored] Show _show;

    public void Setup()
    {
        var settings = FingerRemoteSettings.Get();
        _finger.SetActive(_show switch
        {
            Show.HOLD => settings.hold,
            Show.RELEASE => settings.release,
            Show.MOVE => settings.move,
            _ => true,
        });
    }

    protected override void OnFirstRun() => StartRoutine(SetupTwice());

    IEnumerator SetupTwice()
    {
        Setup();
        while (!G.RemoteConfigs.IsRemoteReady)
            yield return null;
        Setup();
    }
}
