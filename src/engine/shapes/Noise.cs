// Value noise: random numbers at the corners of a grid, with smooth transitions between them.
// The noise repeats after "period" cells, so a texture made of it can be tiled without visible seams.
namespace Korvel.Engine.Shapes;

public static class Noise
{
    /// <summary>Adds up several noises, each twice as fine and half as strong as the one before. Returns 0 to 1.</summary>
    public static float Layers(float x, float y, int layers, int seed, int period = 4096)
    {
        float sum = 0, strength = 1;
        for (int i = 0; i < layers; i++)
        {
            strength /= 2;
            sum += strength * Single(x, y, seed + i, period);
            x *= 2;
            y *= 2;
            period *= 2;
        }
        return sum / (1 - strength);
    }

    public static float Hash(int x, int y, int seed)
    {
        uint hash = (uint)(x * 374761393 + y * 668265263 + seed * 974711);
        hash = (hash ^ hash >> 13) * 1274126177;
        return ((hash ^ hash >> 16) & 0xffff) / 65535f;
    }

    public static float Single(float x, float y, int seed, int period = 4096)
    {
        int column = (int)MathF.Floor(x), row = (int)MathF.Floor(y);
        float right = Step(0, 1, x - column), up = Step(0, 1, y - row);
        return float.Lerp(
            float.Lerp(Corner(0, 0), Corner(1, 0), right),
            float.Lerp(Corner(0, 1), Corner(1, 1), right), up);

        float Corner(int dx, int dy) => Hash(Wrap(column + dx), Wrap(row + dy), seed);
        int Wrap(int cell) => (cell % period + period) % period;
    }

    /// <summary>Returns 0 before "from", 1 after "to", and a smooth transition between them. "from" can be the larger one.</summary>
    public static float Step(float from, float to, float value)
    {
        value = Math.Clamp((value - from) / (to - from), 0, 1);
        return value * value * (3 - 2 * value);
    }
}
