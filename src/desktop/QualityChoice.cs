// Applies the graphics quality that the player has chosen. If he has not chosen one,
// each start measures what this computer can draw, as soon as a place is visible.
using System.Diagnostics;
using Korvel.Autogen;
using Korvel.Vosk;
using Korvel.Vosk.Core;

namespace Korvel.Desktop;

static unsafe class QualityChoice
{
    const int Frames = 4, FramesInSight = 8, FramesToRise = 64;

    const double MostMilliseconds = 13;

    /// <summary>Resolutions for the lowest quality, as parts of the window's width and height.</summary>
    static readonly float[] Scales = [1, 0.85f, 0.7f, 0.6f, 0.5f, 0.42f];

    /// <param name="most">Milliseconds that drawing a frame may take.</param>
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

        /// <summary>Fights start with a low resolution, so that they run smoothly at once. In menus, a frame may take twice as long.</summary>
        public readonly Fitting Fights = new(MostMilliseconds, Scales.Length - 2), Others = new(2 * MostMilliseconds, 2);
    }

    /// <summary>Returns the quality for the start: the player's choice or, if there is none, a first guess.</summary>
    public static int Load() => Save.QualityKey is >= 0 and var kept && kept < Quality.Levels.Length ? kept : Gl.IsSoftware ? Quality.Levels.Length - 1 : 0;

    /// <summary>Must be called after each frame. Chooses the quality when the first place is visible, and adjusts the resolution.</summary>
    /// <param name="begun">The time at which drawing the frame began, from <see cref="Stopwatch.GetTimestamp"/>.</param>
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

    /// <summary>Adjusts the resolution to the time that drawing takes. Without a graphics card it varies, because the processors do other work, too.</summary>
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
        if (Gl.IsSoftware)      // without a graphics card, only the lowest quality is fast enough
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
