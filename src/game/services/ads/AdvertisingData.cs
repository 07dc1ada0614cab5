using System.Diagnostics.CodeAnalysis;
using System.Text;

namespace Korvel.Vosk.Advertising;

/// <summary>Names under which an advertising service knows the game and its placements for each kind.</summary>
public readonly record struct RequiredData(string MediationKey, string BannerUnit, string RewardUnit, string InterstitialUnit)
{
    /// <summary>Never the names themselves: whoever has them can speak for the game.</summary>
    public override string ToString() => new AdvertisingData(this).ToString();
}

/// <summary>What the service is started with.</summary>
public readonly struct AdvertisingData(RequiredData required, IReadOnlyDictionary<string, object>? additional = null)
{
    readonly IReadOnlyDictionary<string, object> _additional = additional ?? new Dictionary<string, object>();

    public string MediationKey => required.MediationKey;

    public string BannerUnit => required.BannerUnit;

    public string RewardUnit => required.RewardUnit;

    public string InterstitialUnit => required.InterstitialUnit;

    /// <summary>False when there is no such value, or it is of another type.</summary>
    public bool TryGet<T>(string key, [MaybeNullWhen(false)] out T value)
    {
        bool isFound = _additional.TryGetValue(key, out object? found) && found is T;
        value = isFound ? (T)found! : default;
        return isFound;
    }

    public override string ToString()
    {
        var text = new StringBuilder()
            .AppendLine("Mediation units:")
            .AppendLine("Required data:")
            .AppendLine($"Mediation key - {LocalSettings.Tell(MediationKey)}")
            .AppendLine($"Banner unit - {LocalSettings.Tell(BannerUnit)}")
            .AppendLine($"Reward unit - {LocalSettings.Tell(RewardUnit)}")
            .AppendLine($"Interstitial unit - {LocalSettings.Tell(InterstitialUnit)}")
            .AppendLine("Additional data:");
        foreach (var (key, value) in _additional)
            text.AppendLine($"{key} - {value}");
        return text.ToString();
    }
}
