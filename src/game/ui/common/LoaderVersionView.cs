using Korvel.Settings;

namespace Korvel;

public sealed class LoaderVersionView : Component
{
    [Authored] Label _versionText = null!;

    protected override void OnFirstRun() => _versionText.Text = $"v{BuildSettings.APP_VERSION} ({BuildSettings.VERSION_REV_NUMBER})";
}
