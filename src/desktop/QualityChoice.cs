// Which quality this machine can draw. The first start with a world in sight decides by measuring; the choice is kept in the
// preferences.
using System.Diagnostics;

namespace Korvel.Desktop;

static unsafe class QualityChoice
{
    const string Preference = "graphics_quality";
    const int Frames = 4;
    const double MostMilliseconds = 11;

    static bool _isChosen;

    /// <summary>The one of the last start; before the first measurement one that every machine can draw.</summary>
    public static int Load()
    {
        int kept = Storage.Current.Preferences.GetInt(Preference, -1);
        _isChosen = kept >= 0 && kept < Quality.Levels.Length;
        return _isChosen ? kept : Quality.Levels.Length - 1;
    }

    /// <summary>After a frame: measures, once, as soon as there is something to measure.</summary>
    public static void Watch(GameRenderer renderer)
    {
        if (_isChosen || Camera.Main is null || Host.Current.Store<PlaceList>().Places.Count == 0)
            return;
        _isChosen = true;
        int level = Quality.Levels.Length - 1;
        // Software that stands in for a graphics card can only do the last one.
        if (!Gl.Renderer.Contains("llvmpipe", StringComparison.Ordinal))
            for (level = 0; level < Quality.Levels.Length - 1; level++)
            {
                renderer.SetQuality(level);
                if (Measure(renderer) < MostMilliseconds)
                    break;
            }
        renderer.SetQuality(level);
        Storage.Current.Preferences.SetInt(Preference, level);
    }

    static double Measure(GameRenderer renderer)
    {
        double best = double.MaxValue;
        for (int i = 0; i < Frames; i++)
        {
            var watch = Stopwatch.StartNew();
            renderer.Draw(0, Host.Current.ScreenSize);
            Gl.Finish();
            best = Math.Min(best, watch.Elapsed.TotalMilliseconds);
        }
        return best;
    }
}
