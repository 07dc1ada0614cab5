using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

/// <summary>After a level that was lost: try again, or go.</summary>
[ScriptType]
public sealed class LoseWindow : ParameterlessWindow
{
    const int Map = 1, Arsenal = 0;

    [Authored] SceneObject _arsenalContainer = null!;
    [Authored] Button _restartButton = null!, _mapButton = null!, _arsenalButton = null!;
    [Authored] SceneObject _arsenalPin = null!;

    public void ShowAppear(uint location, uint level, bool canBackToMap)
    {
        _arsenalContainer.SetActive(canBackToMap);
        if (canBackToMap)
            _arsenalPin.SetActive(G.Character.Inventory.HasBestItemForEquip(G.Character.Equipment));
        var sequence = new Sequence().OwnedBy(this);
        if (canBackToMap)
            sequence.Pause(1);
        sequence.Call(() => _restartButton.Object.SetActive(true));
        if (canBackToMap)
            sequence.Pause(2).Call(() => _mapButton.Object.SetActive(true));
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
