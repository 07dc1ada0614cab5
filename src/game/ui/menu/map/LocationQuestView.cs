namespace Korvel.Vosk;

/// <summary>Shows how many stars the player has in a location, and the reward for them.</summary>
public sealed class LocationQuestView : Component
{
    [Authored] Image? _icon;
    [Authored] SceneObject _fillerSection = null!, _claimSection = null!;
    [Authored] Slider _filler = null!;
    [Authored] Label _progressText = null!;
    [Authored] Transform? _stagesLayout;
    [Authored] SceneObject? _stageActiveItemTemplate, _stageDisabledItemTemplate;
    [Authored] Button _button = null!;

    readonly List<SceneObject> _stageItems = [];
    LocationStarQuest _owner = null!;

    public void SetQuest(LocationStarQuest quest)
    {
        _owner = quest;
        Transform.GetChild(0).Object.SetActive(!quest.IsFinished);
        if (quest.IsFinished)
            return;
        int active = quest.GetActiveStageIndex();
        var stage = quest.GetActiveStage();
        if (_icon.IsAlive())
            _icon.Sprite = stage.GetReward().GetIcon();
        _filler.Normalized = stage.GetNormalizedProgress();
        _progressText.Text = $"{stage.GetProgress()} / {stage.GetTargetProgress()}";
        ShowStages(active, quest.StagesCount);
        _button.Interactable = stage.IsCompleted;
        _fillerSection.SetActive(!stage.IsCompleted);
        _claimSection.SetActive(stage.IsCompleted);
        _button.Clicked.RemoveAll();
        _button.Clicked.Add(OnCollectButtonClick);
    }

    public void OnCollectButtonClick()
    {
        if (_owner.IsFinished || !_owner.GetActiveStage().IsCompleted)
            return;
        CollectLoot();
        G.Metrics.AddEvent("Reward", "reward_stars_open", $"Conf_{_owner.ConfId}_Stage_{_owner.GetActiveStageIndex()}");
        _owner.FinishActiveStage();
        G.SaveGameState();
        SetQuest(_owner);
    }

    public void CollectLoot()
    {
        var reward = _owner.GetActiveStage().GetReward();
        LootHelper.AddItemToCharacter(reward);
        var window = UI.Prepare<RewardOpenWindow>();
        window.AddItems(reward);
        window.Show();
    }

    void ShowStages(int active, int count)
    {
        _stageItems.ForEach(EngineObject.DestroyNow);
        _stageItems.Clear();
        if (!_stagesLayout.IsAlive())
            return;
        for (int i = 0; i < count; i++)
        {
            var item = Assets.Create(i < active ? _stageActiveItemTemplate : _stageDisabledItemTemplate, _stagesLayout);
            item.SetActive(true);
            _stageItems.Add(item);
        }
    }
}
