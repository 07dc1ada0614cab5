using System.Globalization;
using System.Text.RegularExpressions;

namespace Korvel.Vosk.Remote;

/// <summary>A remote value, which is stored as text. Each property converts this text, or throws if that is not possible.</summary>
public interface IConfigValue
{
    bool BooleanValue { get; }

    string StringValue { get; }

    double DoubleValue { get; }

    long LongValue { get; }
}

public readonly partial struct RemoteConfigValue(object data) : IConfigValue
{
    public string StringValue { get; } = Convert.ToString(
        data ?? throw new ArgumentNullException(nameof(data), "[Korvel] Argument data is NULL! Pass it in constructor."), CultureInfo.InvariantCulture)!;

    public bool BooleanValue => IsBoolean ? True().IsMatch(StringValue)
        : throw new FormatException($"[Korvel] RemoteDataValue \"{StringValue}\" is not a boolean value.");

    public bool IsBoolean => True().IsMatch(StringValue) || False().IsMatch(StringValue);

    public double DoubleValue => double.Parse(StringValue, CultureInfo.InvariantCulture);

    public long LongValue => long.Parse(StringValue, CultureInfo.InvariantCulture);

    [GeneratedRegex("^(1|true|t|yes|y|on)$", RegexOptions.IgnoreCase)]
    private static partial Regex True();

    [GeneratedRegex("^(0|false|f|no|n|off|)$", RegexOptions.IgnoreCase)]
    private static partial Regex False();
}
