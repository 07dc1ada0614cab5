using InterstitialRemotes;
using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

/// <summary>Appears after a defeat. The player can try again or go back to the menu.</summary>
[ScriptType]
public sealed class LoseWindow : ParameterlessWindow
{
    const int Map = 1, Arsenal = 0;

    [Authored] SceneObject _arsenalContainer = null!;
    [Authored] Button _restartButton = null!, _mapButton = null!, _arsenalButton = null!;
    [Authored] SceneObject _arsenalPin = null!;
    [Authored] Label _cost = null!, _place = null!, _who = null!, _hint = null!;
    [Authored] Image _face = null!;

    /// <param name="level">Id of a level or an operation. For an operation, <see cref="SetPlace"/> has to be called, too.</param>
    public void ShowAppear(uint location, uint level, bool canBackToMap)
    {
        if (InterstitialPlacements.Get().LevelEnd)
            Ads.ShowInterstitialWindow("LevelEnd");
        var operation = G.Configs.Find<ConfSpecialOperation>(level);
        WindowsHelper.ShowDestination(_mapButton, operation != null);
        if (operation != null)
            _cost.Text = LevelInfoWindow.EnergyText(operation.energy_cost);
        if (G.Configs.Find<ConfLevel>(level) is { } conf)
        {
            _cost.Text = LevelInfoWindow.EnergyText(conf.energy_cost);
            SetPlace($"{Localization.Translate(conf.name).InCapitals()} · "
                + Localization.Translate("Menu/Level", new Dictionary<string, string> { ["VALUE"] = $"{WorldNavigator.GetLevelNumber(conf)}" }));
        }
        _arsenalContainer.SetActive(canBackToMap);
        _arsenalButton.Object.SetActive(MainWindow.IsPageOpen<MainWindowArsenalScreen>());
        if (canBackToMap)
            _arsenalPin.SetActive(G.Character.Inventory.HasBestItemForEquip(G.Character.Equipment));
        var sequence = new Sequence().OwnedBy(this);
        if (canBackToMap)
            sequence.Pause(1);
        sequence.Call(() => _restartButton.Object.SetActive(true));
        if (canBackToMap)
            sequence.Pause(2).Call(() => _mapButton.Object.SetActive(true));
    }

    public void SetPlace(string place) => _place.Text = place;

    /// <summary>Shows which enemy has defeated the player, and how to beat this enemy. Null changes nothing.</summary>
    public void SetKiller(ProtoUnit? killer)
    {
        if (killer == null)
            return;
        _face.Sprite = Assets.Load<Sprite>(killer.icon);
        _who.Text = Localization.Translate(killer.name);
        _hint.Text = Localization.Find(killer.name + "/Hint") ?? _hint.Text;
    }

    /// <summary>Replaces the icon, the name and the hint from <see cref="SetKiller"/>. An empty argument changes nothing.</summary>
    [NotForScripts]
    public void Explain(string icon, string who, string hint)
    {
        if (icon.Length > 0)
            _face.Sprite = Assets.Load<Sprite>(icon);
        if (who.Length > 0)
            _who.Text = Localization.Translate(who);
        _hint.Text = Localization.Find(hint) ?? _hint.Text;
    }

    protected override void OnInit()
    {
        _restartButton.Clicked.Add(() => GameEventsService.MakeEvent("LevelLoseWnd_RestartClick"));
        _mapButton.Clicked.Add(() => GoToMenu(Map));
        _arsenalButton.Clicked.Add(() => GoToMenu(Arsenal));
    }

    protected override void OnShowed()
    {
        Sound.Play("lose");
        _mapButton.Object.SetActive(false);
        _restartButton.Object.SetActive(false);
    }

    static void GoToMenu(int screen)
    {
        Ads.ShowLevelExitInter();
        GameEventsService.MakeEvent("LevelLoseWnd_GoMapClick", screen);
    }
}
