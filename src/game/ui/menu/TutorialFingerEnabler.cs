namespace Korvel.Vosk;

/// <summary>Shows an image of a finger that explains how to aim, unless a remote setting hides the image.</summary>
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

    /// <summary>The remote setting that says which finger images are shown. Missing fields are false.</summary>
    public struct FingerRemoteSettings
    {
        public bool hold, release, move;

        /// <summary>Reads the remote setting. If it cannot be read, all finger images are shown.</summary>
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
