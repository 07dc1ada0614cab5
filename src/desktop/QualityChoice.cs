// The picture follows the preset that the game has chosen. A player who never chose one gets what this machine can draw. Each start
// measures it anew, with the first world in sight: the machine may have been busy the last time.
using System.Diagnostics;
using Korvel.Autogen;
using Korvel.Vosk;
using Korvel.Vosk.Core;

namespace Korvel.Desktop;

static unsafe class QualityChoice
{
    const int Frames = 4, FramesInSight = 8, FramesToRise = 64;

    const double MostMilliseconds = 13;

    /// <summary>Width and height of the drawn world at the lowest quality, as parts of the window's.</summary>
    static readonly float[] Scales = [1, 0.85f, 0.7f, 0.6f, 0.5f, 0.42f];

    /// <param name="most">Milliseconds that drawing may take.</param>
    sealed class Fitting(double most, int scale)
    {
        int _scale = scale, _frames;
        double _best = double.MaxValue;

        public float Scale => Scales[_scale];

        public void Add(double milliseconds)
        {
            _best = Math.Min(_best, milliseconds);
            if (++_frames % FramesInSight != 0)
                return;
            if (_best > most && _scale < Scales.Length - 1)
                _scale++;
            else if (_scale > 0 && _best * Scales[_scale - 1] / Scale < most * 0.9 && _frames % FramesToRise == 0)
                _scale--;
            _best = double.MaxValue;
        }
    }

    sealed class Measured
    {
        public bool IsDone;

        /// <summary>A fight has to run evenly from its first picture on; menus and results may be finer.</summary>
        public readonly Fitting Fights = new(MostMilliseconds, Scales.Length - 2), Others = new(2 * MostMilliseconds, 2);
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
        if (level == Quality.Levels.Length - 1)
            FitScale(renderer, begun, hasWorld && !G.MainLoaderIsVisible && !UI.IsShowed<LoadLevelWindow>());
    }

    /// <summary>
    /// Draws the world as large as there is time for. Where the processor draws, that changes: it also makes ready what is seen next, and
    /// other programs use it. What is measured are pictures that the player sees anyway.
    /// </summary>
    static void FitScale(GameRenderer renderer, long begun, bool isSeen)
    {
        var measured = Host.Current.Store<Measured>();
        bool isFight = G.ECS?.Has(EnumWorld.LEVEL) == true && !UI.IsShowed<WinWindow>() && !UI.IsShowed<LoseWindow>();
        var fitting = isFight ? measured.Fights : measured.Others;
        if (isSeen)
        {
            Gl.Finish();
            fitting.Add(Stopwatch.GetElapsedTime(begun).TotalMilliseconds);
        }
        renderer.Scale = fitting.Scale;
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
            renderer.Draw(0, Host.Current.ScreenSize, isMeasured: true);
            Gl.Finish();
            best = Math.Min(best, watch.Elapsed.TotalMilliseconds);
        }
        return best;
    }
}
