// Changes the light of a scene when an object with a BiomeLightingSwitcher is activated.
namespace Korvel;

public sealed class BiomeLightingSettings : DataAsset
{
    /// <summary>Name of a light in content/daylight.txt.</summary>
    [Authored] public string Light = "";
    [Authored] public Color FogColor = Color.White;

    /// <summary>Metres from the camera at which fog begins, and at which fog hides everything.</summary>
    [Authored] public float FogStart = 50, FogEnd = 300;

    /// <summary>Name of the entry in content/daylight.txt that describes the sky. If empty, the sky stays the same.</summary>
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
        if (_settings is { Light.Length: > 0 })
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
        places.Biome = null;                        // the next scene has its own light
        places.BakedLights.Clear();
    }
}
