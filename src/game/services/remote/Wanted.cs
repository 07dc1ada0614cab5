using System.Globalization;

namespace Korvel.Vosk.Remote;

/// <summary>
/// What somebody has to write into a file of settings. It is checked where the file is read, so that no reader meets a word in place of a
/// number in the middle of a level.
/// </summary>
/// <param name="Text">Says it, after "is to be".</param>
public sealed record Wanted(string Text, Predicate<string> IsMet)
{
    /// <summary>Days, hours, minutes and seconds, with colons between them.</summary>
    public const string LengthForm = @"d\:hh\:mm\:ss";

    const int MostDays = 3650;

    public static readonly Wanted
        Whole = new("a whole number", static text => int.TryParse(text, CultureInfo.InvariantCulture, out _)),
        Number = new("a number", static text => double.TryParse(text, CultureInfo.InvariantCulture, out _)),
        Positive = new("a number above 0", static text => double.TryParse(text, CultureInfo.InvariantCulture, out double number) && number > 0),
        Days = new($"a whole number from 0 to {MostDays}", static text => int.TryParse(text, CultureInfo.InvariantCulture, out int number) && number is >= 0 and <= MostDays),
        Switch = new("true or false", static text => new RemoteConfigValue(text).IsBoolean),
        TimeOfDay = new("a time of day like 20:00", static text => TimeOnly.TryParseExact(text, "H:mm", CultureInfo.InvariantCulture, DateTimeStyles.None, out _)),
        Length = new("days, hours, minutes and seconds like 7:00:00:00", static text => LengthOf(text) >= TimeSpan.Zero),
        LengthOfSome = new("longer than nothing, in days, hours, minutes and seconds like 7:00:00:00", static text => LengthOf(text) > TimeSpan.Zero),
        Token = new("one word without quotation marks", static text => text.Length > 0 && !text.AsSpan().ContainsAny(" \t\"'"));

    /// <summary>Several fields, written as JSON.</summary>
    public static Wanted Fields<T>(string example) where T : struct => new("like " + example, RemoteRule.CanRead<T>);

    static TimeSpan? LengthOf(string text) =>
        TimeSpan.TryParseExact(text, LengthForm, CultureInfo.InvariantCulture, out var length) && length.TotalDays <= MostDays ? length : null;
}
