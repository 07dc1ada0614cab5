using System.Globalization;

namespace Korvel.Vosk.Remote;

/// <summary>The format that a value in a settings file must have.</summary>
/// <param name="Text">Says in error messages what the value has to be, for example "a whole number".</param>
public sealed record ValueFormat(string Text, Predicate<string> Accepts)
{
    /// <summary>The format string for TimeSpan: days, hours, minutes and seconds, such as "7:00:00:00".</summary>
    public const string DurationFormat = @"d\:hh\:mm\:ss";

    const int MostDays = 3650;

    public static readonly ValueFormat
        Whole = new("a whole number", static text => int.TryParse(text, CultureInfo.InvariantCulture, out _)),
        Number = new("a number", static text => double.TryParse(text, CultureInfo.InvariantCulture, out _)),
        Positive = new("a number above 0", static text => double.TryParse(text, CultureInfo.InvariantCulture, out double number) && number > 0),
        Days = new($"a whole number from 0 to {MostDays}", static text => int.TryParse(text, CultureInfo.InvariantCulture, out int number) && number is >= 0 and <= MostDays),
        Switch = new("true or false", static text => new RemoteConfigValue(text).IsBoolean),
        TimeOfDay = new("a time of day like 20:00", static text => TimeOnly.TryParseExact(text, "H:mm", CultureInfo.InvariantCulture, DateTimeStyles.None, out _)),
        Duration = new("days, hours, minutes and seconds like 7:00:00:00", static text => DurationOf(text) >= TimeSpan.Zero),
        PositiveDuration = new("a time above 0, in days, hours, minutes and seconds like 7:00:00:00", static text => DurationOf(text) > TimeSpan.Zero),
        Token = new("one word without quotation marks", static text => text.Length > 0 && !text.AsSpan().ContainsAny(" \t\"'"));

    /// <summary>Returns the format of a value that is a JSON object with the fields of <typeparamref name="T"/>.</summary>
    public static ValueFormat Fields<T>(string example) where T : struct => new("like " + example, RemoteRule.CanRead<T>);

    static TimeSpan? DurationOf(string text) =>
        TimeSpan.TryParseExact(text, DurationFormat, CultureInfo.InvariantCulture, out var duration) && duration.TotalDays <= MostDays ? duration : null;
}
