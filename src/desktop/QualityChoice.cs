// The picture follows the preset that the game has chosen. A player who never chose one gets what this machine can draw. Each start
// measures it anew, with the first world in sight, and without a graphics card each place: the machine may have been busy the last time.
using System.Diagnostics;
using Korvel.Vosk;
using Korvel.Vosk.Core;

namespace Korvel.Desktop;

static unsafe class QualityChoice
{
    const int Frames = 4, FramesInSight = 8;
    const double MostMilliseconds = 11;

    /// <summary>Sizes of the drawn world that are tried at the lowest quality, in hundredths of the window's.</summary>
    static readonly int[] Scales = [70, 60, 50];

    sealed class Measured
    {
        public Place? Place;
        public bool IsDone;
        public int Scale, Frames;
        public double Best = double.MaxValue;
    }

    /// <summary>Returns the quality before the game has begun: what the player chose, or a first guess.</summary>
    public static int Load() => Save.QualityKey is >= 0 and var kept && kept < Quality.Levels.Length ? kept : Gl.IsSoftware ? Quality.Levels.Length - 1 : 0;

    /// <summary>Has to be called after each frame; after enough of them the quality is chosen.</summary>
    /// <param name="begun">When the frame began to be drawn: see <see cref="Stopwatch.GetTimestamp"/>.</param>
    public static void Watch(GameRenderer renderer, long begun)
    {
        if (G.QualityPresetController is not { } controller)
            return;
        bool hasWorld = renderer.HasDrawnWorld && Camera.Main is not null && Host.Current.Store<PlaceList>() is { Places.Count: > 0, IsIncomplete: false };
        if (Save.QualityKey < 0 && Host.Current.Store<Measured>() is { IsDone: false } measured)
        {
            if (!hasWorld)
                return;
            (measured.IsDone, controller.CurrentPresetIdx) = (true, BestFor(renderer));
        }
        int level = Math.Clamp(controller.CurrentPreset.Saving, 0, Quality.Levels.Length - 1);
        renderer.SetQuality(level);
        if (level == Quality.Levels.Length - 1 && hasWorld && !G.MainLoaderIsVisible && !UI.IsShowed<LoadLevelWindow>())
            ChooseScale(renderer, begun);
    }

    /// <summary>
    /// The largest one that is quick enough. Where the processor draws, further pictures would keep the player waiting; so those that he sees
    /// anyway are measured, in each place anew.
    /// </summary>
    static void ChooseScale(GameRenderer renderer, long begun)
    {
        var measured = Host.Current.Store<Measured>();
        var place = Host.Current.Store<PlaceList>().Places[0];
        if (measured.Place != place)
        {
            (measured.Place, measured.Scale, measured.Frames, measured.Best) = (place, 0, 0, double.MaxValue);
            renderer.HasScale = false;
            renderer.Scale = Scales[0] / 100f;
        }
        if (renderer.HasScale)
            return;
        Gl.Finish();
        measured.Best = Math.Min(measured.Best, Stopwatch.GetElapsedTime(begun).TotalMilliseconds);
        if (++measured.Frames % FramesInSight != 0)
            return;
        renderer.HasScale = measured.Best < MostMilliseconds || measured.Scale == Scales.Length - 1;
        measured.Scale = renderer.HasScale ? 0 : measured.Scale + 1;
        if (!renderer.HasScale)
            renderer.Scale = Scales[measured.Scale] / 100f;
        measured.Best = double.MaxValue;
    }

    static int BestFor(GameRenderer renderer)
    {
        if (Gl.IsSoftware)      // it can only do the last one
            return Quality.Levels.Length - 1;
        for (int level = 0; level < Quality.Levels.Length - 1; level++)
        {
            renderer.SetQuality(level);
            if (Measure(renderer) < MostMilliseconds)
                return level;
        }
        return Quality.Levels.Length - 1;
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
