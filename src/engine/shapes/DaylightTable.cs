// The light of a place, read from content/daylight.txt: sun, sky, fog and grading. Light is linear and may exceed 1; the
// colors of the painted sky are written like all other colors.
namespace Korvel.Engine.Shapes;

using Color = System.Numerics.Vector3;
using Ink = System.Numerics.Vector4;

public sealed class DaylightTable(string place)
{
    public Vector3 Sun { get; } = Ahead(Vector3.Normalize(Entry(place, "sun-from").Vector(0)));
    public Color SunLight { get; } = Entry(place, "sun-light").Vector(0);
    public Color SkyTop { get; } = Entry(place, "sky-top").Vector(0);
    public Color SkyHorizon { get; } = Entry(place, "sky-horizon").Vector(0);
    public Color Ground { get; } = Entry(place, "ground").Vector(0);
    public Color Fog { get; } = Entry(place, "fog").Vector(0);
    public Color FogToSun { get; } = Entry(place, "fog-to-sun").Vector(0);
    public Vector3 FogReach { get; } = Entry(place, "fog-reach").Vector(0);         // start, range, most
    public float Exposure { get; } = Entry(place, "exposure").Number(0);
    public float Saturation { get; } = Entry(place, "saturation").Number(0);
    public Color ShadowTint { get; } = Entry(place, "shadow-tint").Vector(0);       // added to what is dark
    public Color LightTint { get; } = Entry(place, "light-tint").Vector(0);         // multiplies what is bright
    public float Rim { get; } = Entry(place, "rim").Number(0);                      // light along the edges of the world
    public Vector3 RimFrom { get; } = Ahead(Vector3.Normalize(Entry(place, "rim-from").Vector(0)));

    /// <summary>Color, strength, and where it begins: 0 faces the eye, 1 is the very edge.</summary>
    public TableLine EnemyRim { get; } = Entry(place, "enemy-rim");
    public TableLine Sky { get; } = Entry(place, "sky");
    public TableLine Clouds { get; } = Entry(place, "clouds");

    /// <summary>What a place does not say is as in the place that it is 'like'.</summary>
    static TableLine Entry(string place, string word) =>
        Tables.Read("daylight")[place].Find(word) ?? Entry(Tables.Read("daylight")[place]["like"].Text(0), word);

    /// <summary>Tables write what is ahead with negative z.</summary>
    static Vector3 Ahead(Vector3 direction) => direction with { Z = -direction.Z };

    /// <summary>The light that comes from a direction when nothing is in the way.</summary>
    public Color SkyLight(Vector3 direction) => direction.Y < 0
        ? Color.Lerp(SkyHorizon * 0.55f, Ground, MathF.Min(1, direction.Y * -3))
        : Color.Lerp(SkyHorizon, SkyTop, MathF.Pow(direction.Y, 0.55f));
}
