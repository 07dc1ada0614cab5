using System.Numerics;
using Korvel.Engine;
using Korvel.Engine.Shapes;

namespace Korvel.Vosk.Tests;

/// <summary>Measures how far the corners of bullet marks are from the visible walls.</summary>
static class Marks
{
    const float Half = 0.06f,       // half the width of a bullet mark, in metres
        Near = 0.02f,               // metres between a bullet mark and the wall; players cannot see a smaller gap
        Above = 0.1f;               // a ray to the wall starts this many metres in front of the bullet mark

    public static int Run(int[] levels)
    {
        var all = Games.Watch<MarkWatch>(levels, static watch => watch.Look());
        for (int i = 0; i < levels.Length; i++)
        {
            float[] gaps = [.. all[i].Gaps.Order()];
            Console.Write($"level {levels[i]}: {all[i].Shots} shots at a wall left {gaps.Length} marks");
            if (gaps.Length > 0)
                Console.Write($", their distance from it is {gaps[gaps.Length / 2] * 100:0.0} cm (median) and at most {gaps[^1] * 100:0.0} cm; {gaps.Count(static gap => gap > Near)} can be seen to hang in the air");
            Console.WriteLine();
        }
        return all.Any(static watch => watch.Gaps.Exists(static gap => gap > Near)) ? 1 : 0;
    }

    sealed class MarkWatch
    {
        readonly HashSet<RunningEffect> _seen = [];
        readonly Dictionary<string, RayTree> _places = [];

        public int Shots { get; private set; }

        /// <summary>For each bullet mark, the largest distance of its corners from the wall, in metres.</summary>
        public List<float> Gaps { get; } = [];

        public void Look()
        {
            foreach (var effect in Host.Current.Store<Effects>().Running)
                if (effect.Name is "chips" or "bullet-mark" && _seen.Add(effect))
                {
                    if (effect.Name == "chips")
                        Shots++;
                    else
                        Gaps.Add(Host.Current.Store<PlaceList>().Places.Min(place => Gap(place, effect)));
                }
        }

        float Gap(Place place, RunningEffect mark)
        {
            if (!_places.TryGetValue(place.File, out var seen))
                _places[place.File] = seen = Draw(place.File);
            var right = Vector3.Normalize(Vector3.Cross(MathF.Abs(mark.Direction.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX, mark.Direction));
            var up = Vector3.Cross(mark.Direction, right);
            float most = 0;
            foreach (var (x, y) in ((float, float)[])[(-Half, -Half), (Half, -Half), (Half, Half), (-Half, Half)])
            {
                var corner = place.Transform.ToLocalPoint(mark.Position + right * x + up * y + mark.Direction * Above);
                seen.Meet(corner, place.Transform.ToLocalDirection(-mark.Direction), 1, out float distance);
                most = MathF.Max(most, distance - Above);
            }
            return most;
        }

        /// <summary>Returns the triangles that a file in content/places describes.</summary>
        static RayTree Draw(string file)
        {
            var mesh = new MeshBuilder();
            new ShapeReader(mesh).Draw(Tables.Read("places/" + file).Below);
            return new(mesh.Build().InWorld());
        }
    }
}
