using Korvel.Settings;

namespace Korvel;

/// <summary>Says on the loading screen which version this is.</summary>
public sealed class LoaderVersionView : Component
{
    [Authored] Label _versionText = null!;

    protected override void OnFirstRun() => _versionText.Text = $"v{BuildSettings.APP_VERSION} ({BuildSettings.VERSION_REV_NUMBER})";
}
