using Orvano.Internal.Scripts;

namespace Orvano.Internal;

/// <summary>
/// Begins what the publisher wants of every game. It stands at the root of its object, which stays for the whole run; a second one goes
/// by itself.
/// </summary>
public sealed class OrvanoInternalBehaviour : Component
{
    sealed class Found
    {
        public OrvanoInternalBehaviour? Instance;
    }

    OrvanoSettings _orvanoSettings = null!;

    protected override void OnCreated()
    {
        if (Transform.Parent != null)
            throw new InvalidOperationException("[Orvano SDK] Orvano prefab must be at the Root level.");
        _orvanoSettings = OrvanoSettings.Load() ?? throw new InvalidOperationException("[Orvano SDK] Cannot find Orvano settings file.");
        var found = Host.Current.Store<Found>();
        if (found.Instance.IsAlive())
        {
            Destroy(Object);
            return;
        }
        found.Instance = this;
        Persist(Object);
        StartRoutine(LoadGame());
    }

    IEnumerator LoadGame()
    {
        Settings.Load();
        yield return null;
        Log.Info("[Orvano SDK] OrvanoSDK initialized!");
    }
}
