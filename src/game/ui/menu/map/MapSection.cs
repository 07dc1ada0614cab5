namespace Korvel.Vosk;

/// <summary>The campaign as a map: the location's name, its levels, and its quest for stars.</summary>
public sealed class MapSection : Component
{
    const float Glide = 5;

    [Authored] Label _title = null!;
    [Authored] RectTransform _mapContainer = null!;
    [Authored] Button? _nextMapButton, _previousMapButton, _playButton;
    [Authored] LocationQuestView? _locationQuestView;

    readonly List<MapView> _maps = [];
    int _currentMap;

    public uint GetCurrentLocationId() => _maps[_currentMap].LocationId;

    /// <summary>Makes the map of the current location anew.</summary>
    public void Init()
    {
        _maps.Clear();
        _mapContainer.DestroyChilds();
        _currentMap = 0;
        var conf = WorldNavigator.GetCurrentLocation();
        if (conf.map_path.Length == 0)
            return;
        var map = LoadMap(conf.map_path);
        map.Init(Save.Progress.EnsureLocation(conf.id), blocked: false);
        _maps.Add(map);
        Refresh();
    }

    public MapView LoadMap(string mapPath) => Assets.Create<MapView>(mapPath, _mapContainer);

    public void NextMap() => GoTo(Math.Min(_currentMap + 1, _maps.Count - 1));

    public void PreviousMap() => GoTo(Math.Max(_currentMap - 1, 0));

    public Transform GetLevelButton(int locationIndex, int levelIndex) => _maps[locationIndex].GetLevelButton(levelIndex);

    public void UpdateLocalization()
    {
        if (_maps.Count == 0)
            return;
        uint location = GetCurrentLocationId();
        string name = Localization.Translate(WorldNavigator.GetLocationConf(location)!.name);
        _title.Text = $"{WorldNavigator.GetLocationSequenceNumber(location)}. {name}".ToUpperInvariant();
    }

    protected override void OnCreated()
    {
        _nextMapButton.OrNull()?.Clicked.Add(NextMap);
        _previousMapButton.OrNull()?.Clicked.Add(PreviousMap);
        _playButton.OrNull()?.Clicked.Add(ShowLevel);
    }

    protected override void OnEnabled() => Localization.Current.LanguageChanged += UpdateLocalization;

    protected override void OnDisabled() => Localization.Current.LanguageChanged -= UpdateLocalization;

    protected override void OnUpdate()
    {
        _nextMapButton.OrNull()?.Object.SetActive(_currentMap < _maps.Count - 1);
        _previousMapButton.OrNull()?.Object.SetActive(_currentMap > 0);
        if (_maps.Count == 0)
            return;
        var target = _mapContainer.AnchoredPosition with { X = -_maps[_currentMap].RectTransform.AnchoredPosition.X };
        if (_mapContainer.AnchoredPosition != target)
            _mapContainer.AnchoredPosition = Vector2.Lerp(_mapContainer.AnchoredPosition, target, Maths.Clamp01(Clock.DeltaTime * Glide));
    }

    void GoTo(int map)
    {
        _currentMap = map;
        Refresh();
    }

    void Refresh()
    {
        UpdateLocalization();
        uint quest = WorldNavigator.GetLocationConf(GetCurrentLocationId())!.quest_id;
        if (_locationQuestView.IsAlive() && G.Quests.GetQuest(quest) is { } stars)
            _locationQuestView.SetQuest(stars);
    }

    void ShowLevel()
    {
        var location = Save.Progress.EnsureLocation(GetCurrentLocationId());
        var level = location.GetLevel(location.GetEnabledLevel())!;
        int number = WorldNavigator.Levels.IndexOf(level.Conf) - (int)location.Conf.start_level_index + 1;
        UI.Show<LevelInfoWindow, uint, (int, Progress.Level)>(location.ProtoID, (number, level));
    }
}
