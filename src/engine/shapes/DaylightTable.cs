// Reads sun, sky, fog and color correction from content/daylight.txt and the files in content/daylight/.
// Brightness is linear and can exceed 1.
namespace Korvel.Engine.Shapes;

public sealed class DaylightTable(string place)
{
    public Vector3 Sun { get; private set; } = Ahead(Vector3.Normalize(Entry(place, "sun-from").Vector(0)));
    public Vector3 SunLight { get; private set; } = Entry(place, "sun-light").Vector(0);
    public Vector3 SkyTop { get; private set; } = Entry(place, "sky-top").Vector(0);
    public Vector3 SkyHorizon { get; private set; } = Entry(place, "sky-horizon").Vector(0);
    public Vector3 Ground { get; private set; } = Entry(place, "ground").Vector(0);
    public Vector3 Fog { get; private set; } = Entry(place, "fog").Vector(0);
    public Vector3 FogToSun { get; private set; } = Entry(place, "fog-to-sun").Vector(0);

    /// <summary>x is the distance at which fog begins, y the metres from there until it is dense, and z its highest density.</summary>
    public Vector3 FogReach { get; private set; } = Entry(place, "fog-reach").Vector(0);

    public float Exposure { get; private set; } = Entry(place, "exposure").Number(0);
    public float Saturation { get; private set; } = Entry(place, "saturation").Number(0);
    public Vector3 ShadowTint { get; private set; } = Entry(place, "shadow-tint").Vector(0);       // added to colors, most to the darkest
    public Vector3 LightTint { get; private set; } = Entry(place, "light-tint").Vector(0);         // factor for colors; it changes the brightest ones most
    public float Rim { get; private set; } = Entry(place, "rim").Number(0);                      // strength of the light along the edges of objects
    public Vector3 RimFrom { get; private set; } = Ahead(Vector3.Normalize(Entry(place, "rim-from").Vector(0)));

    /// <summary>How strongly a shot lights up its surroundings: more at night than by day.</summary>
    public float Flash { get; } = Entry(place, "flash").Number(0);

    /// <summary>The light along the edges of enemies: color, strength, and where it begins, from 0 (middle of the body) to 1 (outermost edge).</summary>
    public TableLine EnemyRim { get; } = Entry(place, "enemy-rim");

    /// <summary>Factor for the light of the sky on enemies. Above 1, dark enemies stand out from a dark wall.</summary>
    public float EnemySkylight { get; } = Entry(place, "enemy-sky").Number(0);

    /// <summary>Factor for the light of the sky on the player after his death. Above 1, he can be seen in the dark.</summary>
    public float FallenSkylight { get; } = Entry(place, "fallen-sky").Number(0);

    /// <summary>Name of the lighting that is used after a victory.</summary>
    public string Victory { get; } = Entry(place, "victory").Text(0);

    public TableLine Sky { get; } = Entry(place, "sky");
    public TableLine Clouds { get; } = Entry(place, "clouds");

    /// <summary>If a place has the line "like docks", its missing lines are taken from the place "docks".</summary>
    static TableLine Entry(string place, string word)
    {
        var lines = Tables.Read("daylight")[place];
        return lines.Find(word) ?? Entry(lines["like"].Text(0), word);
    }

    /// <summary>Mirrors a direction along z, because forward is −z in content tables and +z in scenes.</summary>
    static Vector3 Ahead(Vector3 direction) => direction with { Z = -direction.Z };

    /// <summary>Returns this lighting mixed with another one, except for <see cref="Sky"/> and <see cref="Clouds"/>.</summary>
    public DaylightTable Toward(DaylightTable other, float part)
    {
        var mixed = (DaylightTable)MemberwiseClone();
        (mixed.Sun, mixed.RimFrom) = (Vector3.Normalize(Vector3.Lerp(Sun, other.Sun, part)), Vector3.Normalize(Vector3.Lerp(RimFrom, other.RimFrom, part)));
        mixed.SunLight = Vector3.Lerp(SunLight, other.SunLight, part);
        (mixed.SkyTop, mixed.SkyHorizon) = (Vector3.Lerp(SkyTop, other.SkyTop, part), Vector3.Lerp(SkyHorizon, other.SkyHorizon, part));
        mixed.Ground = Vector3.Lerp(Ground, other.Ground, part);
        (mixed.Fog, mixed.FogToSun) = (Vector3.Lerp(Fog, other.Fog, part), Vector3.Lerp(FogToSun, other.FogToSun, part));
        mixed.FogReach = Vector3.Lerp(FogReach, other.FogReach, part);
        (mixed.Exposure, mixed.Saturation) = (Maths.Lerp(Exposure, other.Exposure, part), Maths.Lerp(Saturation, other.Saturation, part));
        (mixed.ShadowTint, mixed.LightTint) = (Vector3.Lerp(ShadowTint, other.ShadowTint, part), Vector3.Lerp(LightTint, other.LightTint, part));
        mixed.Rim = Maths.Lerp(Rim, other.Rim, part);
        return mixed;
    }

    /// <summary>Returns the light that comes from a direction if nothing blocks it.</summary>
    public Vector3 SkyLight(Vector3 direction) => direction.Y < 0
        ? Vector3.Lerp(SkyHorizon * 0.55f, Ground, MathF.Min(1, direction.Y * -3))
        : Vector3.Lerp(SkyHorizon, SkyTop, MathF.Pow(direction.Y, 0.55f));
}
