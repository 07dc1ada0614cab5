using InterstitialRemotes;
using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

/// <summary>Shows the tasks, enemies and rewards of a level, and whether the player is strong enough for it.</summary>
[ScriptType]
public sealed class LevelInfoWindow : ParameterWindow<uint, (int Number, Progress.Level Level)>
{
    const int STARS_FOR_AUTOPLAY = 3;
    const uint InARow = 10;
    const string OnAmber = "on-amber";

    /// <summary>A level counts as easy if the player has this many times the required power.</summary>
    const float Plenty = 1.5f;

    [Authored] Localize _locationInfo = null!, _playerPower = null!, _requiredPower = null!;
    [Authored] Label _energyInfo = null!, _energyX1Info = null!, _energyX10Info = null!;
    [Authored] Button _closeButton = null!, _playButton = null!, _playAutoX1Button = null!, _playAutoX10Button = null!;

    [Authored] EnemiesInfo _enemiesInfo = null!;
    [Authored] ColorLabels _labels = new();
    [Authored] ChallengesInfo _challengesInfo = null!;
    [Authored] RewardsInfo _rewardsInfo = null!;

    ConfLevel _showedLevel = null!;
    uint _locationId;

    public override int ZOrder => -3;

    protected override void OnInit()
    {
        _closeButton.Clicked.Add(Close);
        _playButton.Clicked.Add(() =>
        {
            if (InterstitialPlacements.Get().StartLevel)
                Ads.ShowInterstitialWindow("StartLevel");
            GameEventsService.MakeEvent("Level_Play", Number(_locationId), Number(_showedLevel.id));
        });
        _playAutoX1Button.Clicked.Add(() => AutoPlay(1));
        _playAutoX10Button.Clicked.Add(() => AutoPlay(InARow));
    }

    protected override void OnShow(uint locationId, (int Number, Progress.Level Level) shown)
    {
        var (number, level) = shown;
        (_showedLevel, _locationId) = (level.Conf, locationId);
        _labels.Init(_showedLevel.color_marks);
        _locationInfo.SetParameter("LOCATION", $"{WorldNavigator.GetLocationSequenceNumber(locationId)}");
        _locationInfo.SetParameter("LEVEL", $"{number}");
        _locationInfo.SetParameter("NAME", Localization.Translate(_showedLevel.name).InCapitals());
        ShowPower(_playerPower, _requiredPower, _showedLevel);
        G.Character.Inventory.OnChange -= OnEnergyChange;
        G.Character.Inventory.OnChange += OnEnergyChange;

        _challengesInfo.Clear();
        _challengesInfo.AddElements([
            Challenge(_showedLevel.star_1_goal, _showedLevel.star_1_value, level.StarOne),
            Challenge(_showedLevel.star_2_goal, _showedLevel.star_2_value, level.StarTwo),
            Challenge(_showedLevel.star_3_goal, _showedLevel.star_3_value, level.StarThree),
        ]);
        bool playsItself = level.GetStars() == STARS_FOR_AUTOPLAY;
        _playButton.Object.SetActive(!playsItself);
        _playAutoX1Button.Object.SetActive(playsItself);
        _playAutoX10Button.Object.SetActive(playsItself);
        ShowEnergy();
        _enemiesInfo.Clear();
        _enemiesInfo.SetEnemies(_showedLevel);
        _rewardsInfo.Clear();
        _rewardsInfo.SetRewards(_showedLevel, level.IsCompleted, isSorted: false);
    }

    protected override void OnHidden() => G.Character.Inventory.OnChange -= OnEnergyChange;

    /// <summary>Asks the scripts to give the rewards of the level this many times, without a fight.</summary>
    void AutoPlay(uint count) => GameEventsService.MakeEvent("Level_AutoPlay", Number(count), Number(_locationId), Number(_showedLevel.id));

    static quill.Val Number(long number) => quill.Val.NewInt(G.VM, number);

    static ChallengeInfoData Challenge(uint task, uint value, bool isCompleted) =>
        new(G.Configs.Get<ConfTask>(task).description, value, isCompleted);

    void OnEnergyChange(Inventory inventory, InventoryEvent change) => ShowEnergy();

    void ShowEnergy()
    {
        _energyInfo.Text = _energyX1Info.Text = EnergyText(_showedLevel.energy_cost);
        _energyX10Info.Text = EnergyText(_showedLevel.energy_cost * InARow, "text");
    }

    public static void ShowPower(Localize playerPower, Localize requiredPower, ConfLevel level)
    {
        int power = G.Character.GetTotalPower();
        playerPower.SetParameter("VALUE", UiText.Number(power));
        requiredPower.SetParameter("VALUE", UiText.Number(level.target_power));
        playerPower.GetComponent<Label>()!.Shade = ShadeOf(power, level.target_power);
    }

    static string ShadeOf(int power, uint targetPower)
    {
        if (power < targetPower)
            return "amber";
        return power < targetPower * Plenty ? "text" : "good";
    }

    public static string EnergyText(uint cost, string color = OnAmber) =>
        UiText.Colored(EnergyHelper.GetCurrentEnergy() < cost ? "red-low" : color, cost);
}
