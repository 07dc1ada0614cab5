// Draws muzzle flashes, tracers, dust and snow as soft images (sprites) that face the camera. content/effects.txt describes them.
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;
using Recipe = Korvel.Engine.SpriteRecipe;

namespace Korvel.Desktop;

sealed class SpriteWriter
{
    const float Gravity = 9.8f;

    readonly Dictionary<string, Recipe[]> _recipes = [];
    readonly Dictionary<string, (Vector3 Light, float Seconds)> _lights = [];
    DrawList _drawList = null!;

    static readonly (Bone From, Bone To)[] Limbs =
    [
        (Bone.Hips, Bone.Chest), (Bone.Hips, Bone.Chest), (Bone.Chest, Bone.Head), (Bone.Chest, Bone.Neck),
        (Bone.LeftArm, Bone.LeftHand), (Bone.RightArm, Bone.RightHand), (Bone.LeftThigh, Bone.LeftFoot), (Bone.RightThigh, Bone.RightFoot),
    ];

    /// <summary>Random numbers for one sprite. They are the same in every frame.</summary>
    struct ParticleRandom(int effect, int line, int sprite)
    {
        uint _state = (uint)(effect * 747796405 + line * 277803737 + sprite * 668265263 + 12345);

        public float Next()
        {
            _state = _state * 747796405 + 2891336453;
            uint mixed = ((_state >> (int)(_state >> 28) + 4) ^ _state) * 277803737;
            return ((mixed >> 22 ^ mixed) & 0xffffff) / 16777216f;
        }

        public Vector3 Anywhere() => new(Next(), Next(), Next());
    }

    public void Begin(DrawList drawList) => _drawList = drawList;

    /// <summary>Returns the color in which an effect lights up its surroundings, or black.</summary>
    public Vector3 LightOf(RunningEffect effect)
    {
        if (!_lights.TryGetValue(effect.Name, out var light))
            _lights[effect.Name] = light = ReadLight(effect.Name);
        return light.Light * MathF.Max(0, 1 - effect.Age / light.Seconds);
    }

    static (Vector3 Light, float Seconds) ReadLight(string effect)
    {
        if (Tables.Read("effects").Find(effect) is not { } table)
            return (default, 1);
        return (table.Vector("light", default), table.Number("lit", 0.07f));
    }

    public void Draw(RunningEffect effect)
    {
        var (age, loops) = (effect.Age, effect.Loops);
        var recipes = Find(effect.Name);
        for (int line = 0; line < recipes.Length; line++)
        {
            var recipe = recipes[line];
            float life = recipe.Life > 0 ? recipe.Life : effect.Length;
            for (int i = 0; i < recipe.Many; i++)
            {
                int round = 0;
                float part = recipe.Stays ? 0.5f : (age - recipe.After) / life;
                if (loops && !recipe.Stays)
                {
                    part = age / life + (float)i / recipe.Many;
                    round = (int)part;
                    part -= round;
                }
                float birth = recipe.Stays ? 0 : age - part * life;
                if (part is >= 0 and < 1 && birth <= effect.StopAge)
                    Add(recipe, new ParticleRandom(effect.Seed + round * 31, line, i), effect, part, part * life);
            }
        }
    }

    /// <summary>Returns a random point near the bones of a figure.</summary>
    static Vector3 PointOn(FigureBody body, ParticleRandom random)
    {
        var (from, to) = Limbs[(int)(random.Next() * Limbs.Length)];
        return Vector3.Lerp(body[from].Position, body[to].Position, random.Next()) + (random.Anywhere() - new Vector3(0.5f)) * 0.24f;
    }

    /// <summary>Draws dust or snow in the air around the camera.</summary>
    public void DrawAir(string name, double time)
    {
        var recipes = Find(name);
        var (x, y, z) = ((float)(time * 0.7 % Math.Tau), (float)(time * 0.5 % Math.Tau), (float)(time * 0.6 % Math.Tau));
        for (int line = 0; line < recipes.Length; line++)
        {
            var recipe = recipes[line];
            var center = _drawList.View.Eye + _drawList.View.Ahead * recipe.Within.Z * 0.45f;
            var drift = new Vector3((float)(recipe.Drift.X * time % recipe.Within.X), (float)(recipe.Drift.Y * time % recipe.Within.Y),
                (float)(recipe.Drift.Z * time % recipe.Within.Z));
            for (int i = 0; i < recipe.Many; i++)
            {
                var random = new ParticleRandom(7, line, i);
                var point = random.Anywhere() * recipe.Within + drift
                    + 0.15f * new Vector3(MathF.Sin(x + i), MathF.Sin(y + i * 2), MathF.Cos(z + i));
                point = Wrap(point - center, recipe.Within) + center;
                float size = 1 - recipe.Vary * random.Next();
                // Sprites close to the camera would be large spots, so they are transparent.
                float strength = Noise.Step(1.5f, 4.5f, Vector3.Distance(point, _drawList.View.Eye));
                Add(recipe.Shape, point, _drawList.View.Right * size * recipe.Size.X / 2, _drawList.View.Up * size * recipe.Size.Y / 2,
                    recipe.Ink with { W = recipe.Ink.W * strength });
            }
        }

        static Vector3 Wrap(Vector3 way, Vector3 size) =>
            way - size * new Vector3(MathF.Round(way.X / size.X), MathF.Round(way.Y / size.Y), MathF.Round(way.Z / size.Z));
    }

    void Add(Recipe recipe, ParticleRandom random, RunningEffect effect, float part, float age)
    {
        var ahead = effect.Direction;
        var at = effect.Body is { } body && body.IsAlive() ? PointOn(body, random) : effect.Position;
        float size = 1 - recipe.Vary * random.Next(), way = recipe.Ahead + recipe.Fly * age, length = recipe.Size.Y;
        if (recipe.Fly > 0 && recipe.Along > 0)
        {
            // The sprite of a tracer is cut off at the muzzle and where the shot has hit.
            float back = MathF.Max(way - length / 2, 0), front = MathF.Min(way + length / 2, effect.Reach);
            if (front <= back)
                return;
            (way, length) = ((back + front) / 2, front - back);
        }
        var point = at + ahead * way + recipe.Within * (random.Anywhere() - new Vector3(0.5f)) + recipe.Drift * age;
        if (recipe.Sideways != 0)
            point += Vector3.Cross(Vector3.UnitY, ahead).Normalized() * (recipe.Sideways * age * (0.7f + 0.6f * random.Next()));
        var along = ahead * recipe.Along + recipe.Lean;
        if (recipe.Fling > 0)
        {
            // Sparks, for example, start fast and are slowed down by the air.
            along = (random.Anywhere() - new Vector3(0.5f, 0.25f, 0.5f)).Normalized();
            point += along * (recipe.Fling * size * (1 - (1 - part) * (1 - part)));
            along -= Vector3.UnitY * recipe.Fall * age * 2;
        }
        point.Y -= recipe.Fall * Gravity / 2 * age * age;

        float turn = random.Next() * MathF.Tau + recipe.Spin * age;
        var (sin, cos) = MathF.SinCos(turn);
        var (right, up) = (_drawList.View.Right * cos + _drawList.View.Up * sin, _drawList.View.Up * cos - _drawList.View.Right * sin);
        if (recipe.IsFlat)
        {
            right = Vector3.Cross(MathF.Abs(ahead.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX, ahead).Normalized();
            up = Vector3.Cross(ahead, right);
        }
        else if (along != default)
        {
            up = Vector3.Normalize(along);
            right = Vector3.Normalize(Vector3.Cross(up, point - _drawList.View.Eye));
        }
        size *= 1 + (recipe.Grow - 1) * part;
        float strength = 1 - part * part;                                   // flashes are bright at once and fade out
        if (recipe.Stays)
            strength = 1;
        else if (effect.Loops)
            strength = MathF.Min(1, 4 * MathF.Min(part, 1 - part));         // repeated effects fade in and out
        var (gone, whole) = FadeOf(recipe, isApproaching: recipe.Fly > 0 && Vector3.Dot(ahead, _drawList.View.Eye - at) > 0);
        if (whole > 0)
            strength *= Noise.Step(gone, whole, Vector3.Distance(point, _drawList.View.Eye));
        if (recipe.IsFlat && recipe.Shape == SpriteShape.Dust)
            strength *= ClearnessOfMark(point);
        Add(recipe.Shape, point, right * size * recipe.Size.X / 2, up * size * length / 2, recipe.Ink with { W = recipe.Ink.W * strength });
    }

    /// <summary>Returns two distances from the camera. Up to the first, a sprite is invisible. From the second on, it is fully visible.</summary>
    (float Gone, float Whole) FadeOf(Recipe recipe, bool isApproaching)
    {
        if (isApproaching)
            return (0.8f, 5);
        return recipe.Shape switch
        {
            // Smoke near the camera is transparent. When the camera looks down, smoke further away is transparent, too.
            SpriteShape.Smoke => (0.8f, 2 + 10 * MathF.Max(0, -_drawList.View.Ahead.Y - 0.3f)),
            SpriteShape.Dust when !recipe.IsFlat => (2, 4),
            // Near the camera, an empty cartridge would look as large as an enemy's head. Confetti has no Fall, and stays visible.
            SpriteShape.Flake when recipe.Fall > 0 => (2, 5),
            _ => (0, 0),
        };
    }

    /// <summary>Returns how clearly a bullet mark can be seen through the fog, from 0 to 1.</summary>
    float ClearnessOfMark(Vector3 point)
    {
        var reach = _drawList.FogReach;
        float thickness = reach.Z * (1 - MathF.Exp(-MathF.Max(Vector3.Distance(point, _drawList.View.Eye) - reach.X, 0) / reach.Y));
        return (1 - thickness) * (1 - thickness);       // squared, because a mark consists of several sprites, which together are darker
    }

    /// <summary>Draws a line between two points, as a flat strip that always faces the camera.</summary>
    /// <param name="covers">True if the line covers what is behind it, false if it only adds light.</param>
    public void Line(Vector3 from, Vector3 to, float width, Vector4 ink, bool covers = false)
    {
        var along = to - from;
        if (along.LengthSquared() < 1e-8f)
            return;
        var right = Vector3.Cross(along, from - _drawList.View.Eye).Normalized();
        Add(SpriteShape.Streak, (from + to) / 2, right * width / 2, along * 0.55f, ink, covers);
    }

    /// <summary>Draws a strip of light. Unlike a <see cref="Line"/>, it does not turn towards the camera.</summary>
    public void Band(Vector3 left, Vector3 right, Vector3 nextLeft, Vector3 nextRight, Vector4 ink)
    {
        var (from, to) = ((left + right) / 2, (nextLeft + nextRight) / 2);
        Add(SpriteShape.Streak, (from + to) / 2, (right - left + nextRight - nextLeft) / 4, (to - from) * 0.55f, ink);
    }

    void Add(SpriteShape sprite, Vector3 point, Vector3 right, Vector3 up, Vector4 ink, bool covers = false)
    {
        if (_drawList.SpriteVertices + 6 > _drawList.Sprites.Length || ink.W <= 0.002f)
            return;
        covers |= sprite is SpriteShape.Smoke or SpriteShape.Dust or SpriteShape.Flake;
        uint color = Palette.Pack(ink.X * ink.W, ink.Y * ink.W, ink.Z * ink.W, covers ? ink.W : 0);
        float left = ((int)sprite + 0.01f) / Textures.SpriteCount, end = ((int)sprite + 0.99f) / Textures.SpriteCount;
        var corners = _drawList.Sprites.AsSpan(_drawList.SpriteVertices, 6);
        corners[0] = new(point - right - up, new(left, 1), color);
        corners[1] = new(point + right - up, new(end, 1), color);
        corners[2] = new(point + right + up, new(end, 0), color);
        corners[3] = corners[0];
        corners[4] = corners[2];
        corners[5] = new(point - right + up, new(left, 0), color);
        _drawList.SpriteVertices += 6;
    }

    Recipe[] Find(string name)
    {
        if (_recipes.TryGetValue(name, out var recipes))
            return recipes;
        var table = Tables.Read("effects").Find(name);
        return _recipes[name] = table == null ? [] : [.. table.Below.Select(Recipe.Read)];
    }
}
