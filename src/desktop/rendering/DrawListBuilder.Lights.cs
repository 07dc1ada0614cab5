// The lights that places have, each with its sky, which takes long to paint.
using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

sealed partial class DrawListBuilder
{
    /// <summary>The light of things that are shown by themselves.</summary>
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

    /// <summary>The one that was seen last.</summary>
    uint _sky;

    /// <summary>The sky of a light is painted beside the running game; until it is there, the one before is seen.</summary>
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
            Rlgl.UnloadTexture(sky);        // it was forgotten meanwhile
    }

    Light NewLight(string name, bool isPlain) => IsPatient ? new(name) { Sky = Sky.Paint(name, isPlain).WithSmaller().Upload(Rlgl.TEXTURE_WRAP_MIRROR_REPEAT) }
        : new(name) { Painting = _skies.Make(() => Sky.Paint(name, isPlain).WithSmaller()) };

    /// <summary>A sky takes 11 MB of the graphics card. One that comes back is read from the disk.</summary>
    void ForgetLights(PlaceList list)
    {
        foreach (var (name, light) in _lights)
            if (name != Studio && name != list.Light?.Light && name != list.FormerLight?.Light && name != list.Biome?.Light && name != list.Biome?.Sky
                && !list.BakedLights.Contains(name) && !list.Places.Concat(list.UpcomingPlaces).Any(place => place.Light == name))
            {
                if (light.Sky != 0)
                    Rlgl.UnloadTexture(light.Sky);
                if (light.Sky == _sky)
                    _sky = 0;
                _lights.Remove(name);
            }
    }
}
