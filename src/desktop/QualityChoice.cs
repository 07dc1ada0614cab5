// Applies the graphics quality that the player has chosen. If he has not chosen one, measures how fast this computer draws.
using System.Diagnostics;
using Korvel.Autogen;
using Korvel.Vosk;

namespace Korvel.Desktop;

static unsafe class QualityChoice
{
    /// <summary>Frames that are drawn to measure how fast a graphics quality is. The time of the fastest frame counts.</summary>
    const int MeasuredFrames = 4;

    /// <summary>Frames that must all be too slow before the resolution is reduced.</summary>
    const int FramesToFall = 8;

    /// <summary>Frames after which the resolution may be raised. Must be a multiple of <see cref="FramesToFall"/>.</summary>
    const int FramesToRise = 64;

    /// <summary>Milliseconds that drawing a frame may take, so that 60 frames per second are possible.</summary>
    const double MostMilliseconds = 13;

    /// <summary>Resolutions for the lowest quality, as fractions of the window's width and height.</summary>
    static readonly float[] Scales = [1, 0.85f, 0.7f, 0.6f, 0.5f, 0.42f];

    /// <summary>Finds the highest resolution at which this computer draws fast enough.</summary>
    /// <param name="most">Milliseconds that drawing a frame may take.</param>
    /// <param name="scale">The index in <see cref="Scales"/> to begin with.</param>
    sealed class Fitting(double most, int scale)
    {
        int _scale = scale, _frames;
        double _best = double.MaxValue;

        public float Scale => Scales[_scale];

        public void Add(double milliseconds)
        {
            _best = Math.Min(_best, milliseconds);
            _frames++;
            if (_frames % FramesToFall != 0)
                return;
            if (_best > most && _scale < Scales.Length - 1)
                _scale++;
            else if (_frames % FramesToRise == 0 && CanRise())
                _scale--;
            _best = double.MaxValue;
        }

        /// <summary>Whether the next higher resolution is expected to be fast enough.</summary>
        bool CanRise()
        {
            if (_scale == 0)
                return false;
            double expected = _best * Scales[_scale - 1] / Scale;
            return expected < most * 0.9;
        }
    }

    sealed class Measured
    {
        public bool IsDone;

        /// <summary>Separate resolutions for fights and for menus, where 30 frames per second are enough.</summary>
        public readonly Fitting Fights = new(MostMilliseconds, Scales.Length - 2), Others = new(2 * MostMilliseconds, 2);
    }

    /// <summary>Returns the quality that the player has chosen, or a default.</summary>
    public static int Load()
    {
        int chosen = Save.QualityKey;
        if (chosen >= 0 && chosen < Quality.Levels.Length)
            return chosen;
        return Gl.IsSoftware ? Quality.Levels.Length - 1 : 0;
    }

    /// <summary>Applies the graphics quality, and adjusts it to the speed of this computer. Must be called after each frame.</summary>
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
            int best = BestFor(renderer);
            measured.IsDone = true;
            controller.CurrentPresetIdx = best;
        }
        int level = Math.Clamp(controller.CurrentPreset.Saving, 0, Quality.Levels.Length - 1);
        renderer.SetQuality(level);
        if (level == Quality.Levels.Length - 1)
            FitScale(renderer, begun, hasWorld && !G.MainLoaderIsVisible && G.Phase != Phase.FightLoads);
    }

    /// <summary>Lowers the resolution if drawing takes too long, and raises it again when possible.</summary>
    static void FitScale(GameRenderer renderer, long begun, bool isSeen)
    {
        var measured = Host.Current.Store<Measured>();
        bool isFight = G.ECS?.Has(EnumWorld.LEVEL) == true && G.Phase != Phase.Result;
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
        for (int i = 0; i < MeasuredFrames; i++)
        {
            var watch = Stopwatch.StartNew();
            renderer.Draw(0, Host.Current.ScreenSize, isMeasured: true);
            Gl.Finish();
            best = Math.Min(best, watch.Elapsed.TotalMilliseconds);
        }
        return best;
    }
}
