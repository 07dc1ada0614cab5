namespace Korvel.Vosk;

/// <summary>Shows the map of one location at a time, with its name and the rewards for its stars.</summary>
public sealed class MapSection : Component
{
    [Authored] Label _title = null!;
    [Authored] RectTransform _mapContainer = null!;
    [Authored] Button? _nextMapButton, _previousMapButton, _playButton;
    [Authored] SceneObject? _nextMapDot, _previousMapDot;
    [Authored] LocationQuestView? _locationQuestView;
    [Authored] MapInfoButton? _infoButton;

    /// <summary>The maps of the locations that the player has reached, by their index in <see cref="WorldNavigator.Locations"/>.</summary>
    readonly Dictionary<int, MapView> _maps = [];
    int _currentMap;

    /// <summary>The map to show as soon as its 3D model is ready, or null.</summary>
    MapView? _awaited;

    /// <summary>Whether the player can swipe from map to map.</summary>
    public bool Enable { get; set; }

    public uint GetCurrentLocationId() => WorldNavigator.Locations[_currentMap].id;

    /// <summary>Creates a map for each location that the player has reached, and shows the map of the current location.</summary>
    public void Init()
    {
        _maps.Clear();
        _mapContainer.DestroyChilds();
        for (int i = 0; i < WorldNavigator.Locations.Count; i++)
        {
            var conf = WorldNavigator.Locations[i];
            if (conf.map_path.Length == 0 || !WorldNavigator.IsLocationUnlocked(conf.id))
                continue;
            _maps[i] = LoadMap(conf.map_path);
            _maps[i].Object.SetActive(false);
        }
        GoTo(WorldNavigator.Locations.IndexOf(WorldNavigator.GetCurrentLocation()));
    }

    /// <summary>Prepares the window that describes a boss, but does not show it.</summary>
    public void Show() => UI.GetOrCreate<BossDescriptionWindow>().EnableDefaultState();

    public MapView LoadMap(string mapPath) => Assets.Create<MapView>(mapPath, _mapContainer);

    public void NextMap() => GoTo(_currentMap + 1);

    public void PreviousMap() => GoTo(_currentMap - 1);

    public Transform GetLevelButton(int locationIndex, int levelIndex) => _maps[locationIndex].GetLevelButton(levelIndex);

    public void UpdateLocalization()
    {
        if (_maps.Count == 0)
            return;
        uint location = GetCurrentLocationId();
        string name = Localization.Translate(WorldNavigator.GetLocationConf(location)!.name);
        _title.Text = $"{WorldNavigator.GetLocationSequenceNumber(location)}. {name}".InCapitals();
    }

    protected override void OnCreated()
    {
        _nextMapButton.OrNull()?.Clicked.Add(NextMap);
        _previousMapButton.OrNull()?.Clicked.Add(PreviousMap);
        _playButton.OrNull()?.Clicked.Add(ShowLevel);
        _infoButton.OrNull()?.SetCallback(() => GameEventsService.MakeEvent("Location_Info", quill.Val.NewInt(G.VM, GetCurrentLocationId())));
        var swipes = Object.GetOrCreate<SwipeDetector>();
        swipes.Wants = direction => MapTowards(direction) is { } map && _maps.ContainsKey(map);
        swipes.OnSwipe += direction =>
        {
            if (MapTowards(direction) is { } map)
                GoTo(map);
        };
    }

    protected override void OnEnabled() => Localization.Current.LanguageChanged += UpdateLocalization;

    protected override void OnDisabled() => Localization.Current.LanguageChanged -= UpdateLocalization;

    protected override void OnUpdate()
    {
        ShowAwaited();
        _nextMapButton.OrNull()?.Object.SetActive(_maps.ContainsKey(_currentMap + 1));
        _previousMapButton.OrNull()?.Object.SetActive(_maps.ContainsKey(_currentMap - 1));
        _nextMapDot.OrNull()?.SetActive(_maps.Keys.Any(map => map > _currentMap && HasReward(map)));
        _previousMapDot.OrNull()?.SetActive(_maps.Keys.Any(map => map < _currentMap && HasReward(map)));
    }

    static bool HasReward(int map) => G.Quests.GetQuest(WorldNavigator.Locations[map].quest_id) is { HasReward: true };

    /// <summary>Returns the index of the map to which a swipe leads. Returns null for a vertical swipe, and while <see cref="Enable"/> is false.</summary>
    int? MapTowards(SwipeDetector.SwipeDirection direction) => direction switch
    {
        SwipeDetector.SwipeDirection.LEFT when Enable => _currentMap + 1,
        SwipeDetector.SwipeDirection.RIGHT when Enable => _currentMap - 1,
        _ => null,
    };

    /// <summary>Shows the map with this index if the player has reached its location.</summary>
    void GoTo(int map)
    {
        if (!_maps.TryGetValue(map, out var shown))
            return;
        (_currentMap, _awaited) = (map, shown);
        ShowAwaited();
        UpdateLocalization();
        foreach (var location in WorldNavigator.Locations.Skip(map).Take(2))      // also the next location, because a victory over the boss unlocks it
            LocationPicture.Prepare(location);
        uint quest = WorldNavigator.GetLocationConf(GetCurrentLocationId())!.quest_id;
        if (_locationQuestView.IsAlive() && G.Quests.GetQuest(quest) is { } stars)
            _locationQuestView.SetQuest(stars);
    }

    void ShowAwaited()
    {
        if (_awaited == null || Scenes.FindFirst<MapModel>()?.CanChange(_awaited.Model) == false)
            return;
        foreach (var map in _maps.Values)
            map.Object.SetActive(map == _awaited);
        _awaited.Init(Save.Progress.EnsureLocation(GetCurrentLocationId()), blocked: false);
        _awaited = null;
    }

    void ShowLevel()
    {
        if (_maps.Count == 0)
            return;
        var location = Save.Progress.EnsureLocation(GetCurrentLocationId());
        uint next = location.GetEnabledLevel();
        var level = location.GetLevel(next != 0 ? next : location.GetLastCompletedLevel())!;
        UI.Show<LevelInfoWindow, uint, (int, Progress.Level)>(location.ProtoID, (WorldNavigator.GetLevelNumber(level.Conf), level));
    }
}
