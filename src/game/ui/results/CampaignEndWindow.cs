namespace Korvel.Vosk;

/// <summary>Appears after the last level of the campaign, and shows how many levels and stars the player has won.</summary>
public sealed class CampaignEndWindow : ParameterlessWindow, INews
{
    [Authored] Label _levels = null!, _stars = null!;
    [Authored] Localize _more = null!;
    [Authored] Button _closeButton = null!;

    public override int ZOrder => -5;

    protected override void OnInit() => _closeButton.Clicked.Add(Close);

    protected override void OnShowed()
    {
        var locations = WorldNavigator.Locations.ConvertAll(location => Save.Progress.EnsureLocation(location.id));
        int levels = locations.Sum(location => location.GetCompletedLevels()), stars = locations.Sum(location => location.GetStars());
        _levels.Text = $"{levels}";
        _stars.Text = $"{stars} <color=#9DB4C2>/ {levels * 3}</color>";
        _more.Term = stars < levels * 3 ? "End/More" : "End/All";
    }
}
