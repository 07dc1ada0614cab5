// Loads the settings for sun, sky and fog from content/daylight, and paints the sky.
using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

sealed partial class DrawListBuilder
{
    /// <summary>The lighting for objects that are shown alone, such as a weapon in the menu.</summary>
    const string Studio = "icons";

    sealed class Light(string name)
    {
        public readonly DaylightTable Day = new(name);
        public readonly string Air = Tables.Read("daylight")[name].Find("air")?.Text(0) ?? "";
        public Task<Mipmaps>? Painting;
        public uint Sky;
    }

    readonly Workshop _skies = new(0.5f);
    readonly Dictionary<string, Light> _lights = [];

    /// <summary>The texture of the current sky. It stays visible until the next sky is painted.</summary>
    uint _sky;

    /// <summary>Returns an entry of content/daylight, such as "docks-evening". Until its sky is painted, the previous sky is returned instead.</summary>
    (DaylightTable Day, uint Sky, string Air) LightOf(string name)
    {
        if (!_lights.TryGetValue(name, out var light))
            _lights[name] = light = NewLight(name, IsPlain);
        if (light.Painting is { IsCompleted: true } painted)
        {
            light.Painting = null;
            _pieces.Add(Take(light, painted.Result));
        }
        return (light.Day, light.Sky != 0 ? light.Sky : _sky, light.Air);
    }

    IEnumerable<bool> Take(Light light, Mipmaps picture)
    {
        uint sky = picture.Upload(Rlgl.TEXTURE_WRAP_MIRROR_REPEAT, isEmpty: true);
        foreach (bool piece in picture.Fill(sky))
            yield return piece;
        if (_lights.ContainsValue(light))
            light.Sky = sky;
        else
            Rlgl.UnloadTexture(sky);        // the lighting was removed while its sky was being copied
    }

    Light NewLight(string name, bool isPlain) => IsPatient ? new(name) { Sky = Sky.Paint(name, isPlain).WithSmaller().Upload(Rlgl.TEXTURE_WRAP_MIRROR_REPEAT) }
        : new(name) { Painting = _skies.Make(() => Sky.Paint(name, isPlain).WithSmaller()) };

    void ForgetLights(PlaceList list)
    {
        string?[] needed = [Studio, list.Light?.Light, list.FormerLight?.Light, list.Biome?.Light, list.Biome?.Sky,
            .. list.BakedLights, .. list.Places.Concat(list.UpcomingPlaces).Select(static place => place.Light)];
        foreach (var (name, light) in _lights)
            if (!needed.Contains(name))
            {
                if (light.Sky != 0)
                    Rlgl.UnloadTexture(light.Sky);
                if (light.Sky == _sky)
                    _sky = 0;
                _lights.Remove(name);
            }
    }
}
