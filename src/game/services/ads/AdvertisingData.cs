using System.Diagnostics.CodeAnalysis;
using System.Text;

namespace Korvel.Vosk.Advertising;

/// <summary>The keys by which an advertising service recognises the game and each kind of advertisement.</summary>
public readonly record struct RequiredData(string MediationKey, string BannerUnit, string RewardUnit, string InterstitialUnit)
{
    /// <summary>Says which keys are set, but never shows them, because they are secret.</summary>
    public override string ToString() => new AdvertisingData(this).ToString();
}

/// <summary>The keys and options with which an advertising service is started.</summary>
public readonly struct AdvertisingData(RequiredData required, IReadOnlyDictionary<string, object>? additional = null)
{
    readonly IReadOnlyDictionary<string, object> _additional = additional ?? new Dictionary<string, object>();

    public string MediationKey => required.MediationKey;

    public string BannerUnit => required.BannerUnit;

    public string RewardUnit => required.RewardUnit;

    public string InterstitialUnit => required.InterstitialUnit;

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
