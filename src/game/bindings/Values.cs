// Dates, spans of time and what a ray has met. Scripts get them and cannot make them.
using System.Globalization;

namespace Korvel.Vosk.Bindings;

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
    /// <summary>An int to scripts, but it keeps its fraction.</summary>
    public static double TotalSeconds(TimeSpan self) => self.TotalSeconds;
}

[Natives("RaycastHit")]
public static class RaycastHitMembers
{
    public static Vector3 point(RayHit self) => self.Point;

    public static Collider? collider(RayHit self) => self.Collider;

    public static float distance(RayHit self) => self.Distance;
}

[Natives]
public static class Dates
{
    public static DateTime DateTime_UtcNow() => DateTime.UtcNow;

    public static TimeSpan TimeSpan_Parse(string time) => TimeSpan.Parse(time, CultureInfo.InvariantCulture);
}
