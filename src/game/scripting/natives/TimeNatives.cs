using System.Globalization;
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class TimeNatives
{
    public static double Time() => Clock.Time;

    public static double UnscaledTime() => Clock.UnscaledTime;

    public static double FixedTime() => Clock.PhysicsTime;

    public static float Dt() => TimeService.Instance!.DeltaTime;

    public static float UnscaledDt() => TimeService.Instance!.UnscaledDeltaTime;

    public static float FixedDt() => TimeService.Instance!.FixedDeltaTime;

    public static float GetFrameCount() => Clock.FrameCount;

    public static Coroutine Wait(VM vm, float sec) => CoroutinePool.New<SecondsWait>(vm).For(sec);

    public static Coroutine WaitUnscaled(VM vm, float sec) => CoroutinePool.New<SecondsWait>(vm).For(sec, unscaled: true);

    public static void SetTimeScale(float value) => TimeService.Instance!.SetTimeScale(value);

    public static float GetTimeScale() => Clock.Scale;

    public static float BaseTimeScale() => TimeService.Instance!.BaseTimeScale;

    public static bool GamePaused() => G.IsPause;

    /// <summary>Whether the player uses the game's window, not another program.</summary>
    public static bool HasFocus() => Host.Current.HasFocus;

    public static bool GetCanPauseGame() => G.GetCanPauseGame();

    public static void SetCanPauseGame(bool canPause) => G.SetCanPauseGame(canPause);

    public static DateTime DateTime_UtcNow() => DateTime.UtcNow;

    public static TimeSpan TimeSpan_Parse(string time) => TimeSpan.Parse(time, CultureInfo.InvariantCulture);
}

[Natives("DateTime")]
public static class DateTimeMembers
{
    public static string ToString(DateTime self) => self.ToString(CultureInfo.CurrentCulture);

    public static int CompareTo(DateTime self, DateTime time) => self.CompareTo(time);

    [Named("LessThen", "<")]
    public static bool LessThen(DateTime self, DateTime other) => self < other;

    [Named("GreaterThen", ">")]
    public static bool GreaterThen(DateTime self, DateTime other) => self > other;

    [Named("LessThenOrEqual", "<=")]
    public static bool LessThenOrEqual(DateTime self, DateTime other) => self <= other;

    [Named("GreaterThenOrEqual", ">=")]
    public static bool GreaterThenOrEqual(DateTime self, DateTime other) => self >= other;

    public static DateTime Add(DateTime self, TimeSpan span) => self + span;

    public static TimeSpan Sub(DateTime self, DateTime v) => self - v;

    public static DateTime AddSeconds(DateTime self, int value) => self.AddSeconds(value);
}

[Natives("TimeSpan")]
public static class TimeSpanMembers
{
    public static double TotalSeconds(TimeSpan self) => self.TotalSeconds;
}
