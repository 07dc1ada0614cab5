// One scene in several lights: each switcher stands for one of them, and the one whose object was switched on last counts.
namespace Korvel;

/// <summary>How a biome is lit. Places are baked for its light when their scene is loaded.</summary>
public sealed class BiomeLightingSettings : DataAsset
{
    /// <summary>An entry of content/daylight.txt; without one nothing is baked.</summary>
    [Authored] public string Light = "";
    [Authored] public Color FogColor = Color.White;

    /// <summary>Metres from the eye: where it begins, and where nothing else is seen.</summary>
    [Authored] public float FogStart = 50, FogEnd = 300;

    /// <summary>The entry whose sky is seen; without one it stays as it is.</summary>
    [Authored] public string SkyBoxMaterial = "";
}

public sealed class BiomeLightingSwitcher : Component
{
    sealed class Shared
    {
        public readonly List<BiomeLightingSwitcher> Switchers = [];
        public BiomeLightingSwitcher? Current;
    }

    [Authored] BiomeLightingSettings? _settings;

    bool _started;

    public BiomeLightingSettings? Settings => _settings;

    public static BiomeLightingSwitcher? Current => Host.Current.Store<Shared>().Current;

    public static void Switch(BiomeLightingSettings settings)
    {
        var places = Host.Current.Store<PlaceList>();
        places.Biome = new(settings.Light, settings.FogColor, settings.FogStart, settings.FogEnd,
            settings.SkyBoxMaterial.Length > 0 ? settings.SkyBoxMaterial : places.Biome?.Sky ?? "");
    }

    protected override void OnFirstRun()
    {
        var shared = Host.Current.Store<Shared>();
        shared.Current ??= this;
        shared.Switchers.Add(this);
        if (_settings != null)
            Host.Current.Store<PlaceList>().BakedLights.Add(_settings.Light);
        _started = true;
        OnEnabled();
    }

    protected override void OnEnabled()
    {
        if (_settings == null || !_started)
            return;
        Switch(_settings);
        var shared = Host.Current.Store<Shared>();
        var former = shared.Current;
        shared.Current = this;
        if (former.IsAlive() && !ReferenceEquals(former, this))
            former.Object.SetActive(false);
    }

    protected override void OnDestroyed()
    {
        if (!Host.Exists)
            return;
        var shared = Host.Current.Store<Shared>();
        shared.Current = null;
        if (!shared.Switchers.Remove(this) || shared.Switchers.Count > 0)
            return;
        var places = Host.Current.Store<PlaceList>();
        places.Biome = null;                        // the next scene has a light of its own
        places.BakedLights.Clear();
    }
}
