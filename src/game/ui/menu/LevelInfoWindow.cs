using InterstitialRemotes;
using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

/// <summary>What waits in one level: its tasks, enemies and rewards, and whether the player is up to it.</summary>
[ScriptType]
public sealed class LevelInfoWindow : ParameterWindow<uint, (int Number, Progress.Level Level)>
{
    const int STARS_FOR_AUTOPLAY = 3;
    const uint MostInARow = 10;
    const string OnAmber = "on-amber";

    /// <summary>So many times the power that a level asks for makes it easy.</summary>
    const float Plenty = 1.5f;

    [Authored] Localize _locationInfo = null!, _playerPower = null!, _requiredPower = null!;
    [Authored] Label? _energyInfo, _energyX1Info, _energyX10Info;
    [Authored] Button _closeButton = null!, _playButton = null!;
    [Authored] Button? _playAutoX1Button, _playAutoX10Button;

    /// <summary>Says how often it will play.</summary>
    [Authored] Localize? _playAutoX10Text;
    [Authored] EnemiesInfo _enemiesInfo = null!;
    [Authored] ColorLabels _labels = new();
    [Authored] ChallengesInfo _challengesInfo = null!;
    [Authored] RewardsInfo _rewardsInfo = null!;

    ConfLevel _showedLevel = null!;
    uint _locationId;
    bool _playsItself;

    /// <summary>As often as there is energy for.</summary>
    uint TimesInARow => Math.Min(MostInARow, EnergyHelper.GetCurrentEnergy() / Math.Max(_showedLevel.energy_cost, 1));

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
        _playAutoX1Button.OrNull()?.Clicked.Add(() => AutoPlay(1));
        _playAutoX10Button.OrNull()?.Clicked.Add(() => AutoPlay(TimesInARow));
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
        _playsItself = level.GetStars() == STARS_FOR_AUTOPLAY;
        _playButton.Object.SetActive(!_playsItself || !_playAutoX1Button.IsAlive());
        _playAutoX1Button.OrNull()?.Object.SetActive(_playsItself);
        ShowEnergy();
        _enemiesInfo.Clear();
        _enemiesInfo.SetEnemies(_showedLevel);
        _rewardsInfo.Clear();
        if (_playsItself)
            _rewardsInfo.AddPossible(LootHelper.GetPossibleLoot(G.Configs.Get<ConfLootSheet>(G.Configs.Get<ConfLocation>(locationId).auto_loot_table)));
        else
            _rewardsInfo.SetRewards(_showedLevel, level.IsCompleted, isSorted: false);
    }

    protected override void OnHidden() => G.Character.Inventory.OnChange -= OnEnergyChange;

    /// <summary>Which level it is stands behind the count.</summary>
    void AutoPlay(uint count) => GameEventsService.MakeEvent("Level_AutoPlay", Number(count), Number(_locationId), Number(_showedLevel.id));

    static quill.Val Number(long number) => quill.Val.NewInt(G.VM, number);

    static ChallengeInfoData Challenge(uint task, uint value, bool isCompleted) =>
        new(G.Configs.Get<ConfTask>(task).description, value, isCompleted);

    void OnEnergyChange(Inventory inventory, InventoryEvent change) => ShowEnergy();

    /// <summary>Playing several times at once is only offered to whoever has the energy for two.</summary>
    void ShowEnergy()
    {
        bool canRepeat = _playsItself && TimesInARow > 1;
        if (_playAutoX10Button.IsAlive() && _playAutoX1Button.IsAlive())
        {
            _playAutoX10Button.Object.SetActive(canRepeat);
            var (one, more) = ((RectTransform)_playAutoX1Button.Transform, (RectTransform)_playAutoX10Button.Transform);
            one.AnchoredPosition = one.AnchoredPosition with { X = canRepeat ? -more.AnchoredPosition.X : 0 };
        }
        _playAutoX10Text.OrNull()?.SetParameter("COUNT", $"{TimesInARow}");
        Write(_energyInfo, 1, OnAmber);
        Write(_energyX1Info, 1, OnAmber);
        Write(_energyX10Info, TimesInARow, "text");

        void Write(Label? label, uint times, string color)
        {
            if (label.IsAlive())
                label.Text = EnergyText(_showedLevel.energy_cost * times, color);
        }
    }

    /// <summary>
    /// A level is a real fight for whoever has what it asks for: only much more is green. What it asks for is where an ordinary player wins
    /// more often than not; "tests/balance powers" measures it.
    /// </summary>
    public static void ShowPower(Localize playerPower, Localize requiredPower, ConfLevel level)
    {
        int power = G.Character.GetTotalPower();
        playerPower.SetParameter("VALUE", UiText.Number(power));
        requiredPower.SetParameter("VALUE", UiText.Number(level.target_power));
        playerPower.GetComponent<Label>()!.Shade = power < level.target_power ? "amber" : power < level.target_power * Plenty ? "text" : "good";
    }

    /// <summary>Red while the player has too little.</summary>
    public static string EnergyText(uint cost, string color = OnAmber) =>
        UiText.Colored(EnergyHelper.GetCurrentEnergy() < cost ? "red-low" : color, cost);
}
