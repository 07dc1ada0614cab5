namespace Korvel.Vosk;

/// <summary>The map of one location: a marker for each level, and a larger marker for the next level to play.</summary>
public sealed class MapView : Component
{
    [Authored] MapLevelView _marker = null!;
    [Authored] MapSelectView _select = null!;
    [Authored] SceneObject? _blockedScreen, _tutorText;

    /// <summary>Name of the location's model in content/places, and of its light in content/daylight.txt.</summary>
    [Authored] string _model = "map";

    /// <summary>Name of the truck's shape in content/shapes/models.txt. Empty if the map has no truck.</summary>
    [Authored] string _truck = "";

    readonly List<MapLevelView> _levels = [];

    public uint LocationId { get; private set; }

    public string Model => _model;

    public RectTransform RectTransform => (RectTransform)Transform;

    public void Init(Progress.Location location, bool blocked)
    {
        LocationId = location.ProtoID;
        var model = Scenes.FindFirst<MapModel>();
        model?.Change(_model);
        model?.SetTruck(_truck);
        int first = (int)location.Conf.start_level_index, count = (int)location.Conf.finish_level_index - first + 1;
        model?.SetLevelCount(blocked ? 0 : count);
        AddMarkers(count);
        uint enabled = location.GetEnabledLevel();
        int next = location.IsLevelCompleted(enabled) ? -1 : WorldNavigator.Levels.FindIndex(first, count, level => level.id == enabled) - first;
        int lastCompleted = -1;
        for (int i = 0; i < count; i++)
        {
            var marker = _levels[i];
            marker.Object.SetActive(!blocked);
            var level = location.GetLevel(WorldNavigator.Levels[first + i].id)!;
            marker.Init(location.ProtoID, level, i + 1, model);
            if (level.IsCompleted)
            {
                marker.SetCompleted();
                if (i > 0)
                    _levels[i - 1].Road.Fill(animated: false);
                lastCompleted = i;
            }
            else if (i < next)
            {
                marker.Reach();             // an update of the game added this level when the player was already further on the map
            }
        }
        _tutorText.OrNull()?.SetActive(false);
        _blockedScreen.OrNull()?.SetActive(blocked);
        bool isOpen = !blocked && next >= 0;
        _select.Object.SetActive(isOpen);
        if (isOpen)
            SelectLevel(next);
        else if (lastCompleted >= 0)
            _levels[lastCompleted].SetLast(isPlayerHere: location.ProtoID == WorldNavigator.GetCurrentLocation().id);
    }

    public void SelectLevel(int idx)
    {
        _levels[idx].SetSelect();
        _select.MoveTo(_levels[idx]);
        _select.AnimAppear();
    }

    public void ShowTutor(bool isShow) => _tutorText.OrNull()?.SetActive(isShow);

    public Transform GetLevelButton(int levelIndex) => _levels[levelIndex].Transform;

    void AddMarkers(int count)
    {
        while (_levels.Count < count)
        {
            var marker = Assets.Create(_marker, Transform);
            marker.Object.Name = $"Level{_levels.Count + 1}";
            _levels.Add(marker);
        }
        _select.Transform.SiblingIndex = Transform.ChildCount - 1;        // in front of the new markers
    }
}

public sealed class MapLevelView : Component
{
    [Authored] SceneObject _bossIcon = null!, _lockIcon = null!, _stars = null!, _star1 = null!, _star2 = null!, _star3 = null!;
    [Authored] Button _button = null!;
    [Authored] Label _levelNum = null!;
    [Authored] MapLevelTypeView _type = null!;

    [Authored] public MapRoadView Road = null!;

    const float FlashEvery = 8, FlashSeconds = 0.3f, BetweenStars = 0.12f, BesidePlate = 0.95f;

    uint _locationId;
    Progress.Level _level = null!;
    MapModel? _model;

    public RectTransform Rect => (RectTransform)Transform;

    /// <summary>Number of the level on this map, counted from 1.</summary>
    public int Number { get; private set; }

    public int LevelNumber => WorldNavigator.GetLevelNumber(_level.Conf);

    /// <summary>The plate that marks the level on the map's 3D model. Null if there is no such plate.</summary>
    public Transform? Place => _model.IsAlive() && Number <= _model.LevelCount ? _model.PlaceOf(Number - 1) : null;

    public void Init(uint locationId, Progress.Level level, int num, MapModel? model)
    {
        _locationId = locationId;
        _level = level;
        _model = model;
        Number = num;
        Road.Init(model, num - 1);
        ShowPlate(level.Conf.is_boss ? EnumMapPlate.Boss : EnumMapPlate.Locked);
        if (Place is { } place)
            Object.GetOrCreate<UpdatedAnchorToTarget>().SetTarget(place, needUpdate: true);
        _bossIcon.SetActive(false);
        _lockIcon.SetActive(true);
        _stars.SetActive(false);
        _star1.SetActive(level.GetStars() > 0);
        _star2.SetActive(level.GetStars() > 1);
        _star3.SetActive(level.GetStars() > 2);
        _levelNum.Text = $"{LevelNumber}";
        _levelNum.Object.SetActive(false);
        _button.Interactable = false;
        bool isSpecial = !level.Conf.is_boss && level.Conf.level_type != EnumLevelType.COMMON;
        _type.Object.SetActive(isSpecial);
        if (isSpecial)
            _type.SetIcon(level.Conf.level_type);
        _button.Clicked.RemoveAll();
        _button.Clicked.Add(() => UI.Show<LevelInfoWindow, uint, (int, Progress.Level)>(_locationId, (LevelNumber, _level)));
    }

    public void SetCompleted()
    {
        Reach();
        ShowPlate(EnumMapPlate.Done);
        _type.Object.SetActive(false);
        _stars.SetActive(true);
    }

    public void SetSelect()
    {
        Reach();
        ShowPlate(_level.Conf.is_boss ? EnumMapPlate.Boss : EnumMapPlate.Now);
        if (Place is not null)
            _model!.SetPlayer(Number - 1);
        _levelNum.Object.SetActive(false);
    }

    /// <summary>Shows the last level of a completed location, with the number of the level instead of the boss icon.</summary>
    /// <param name="isPlayerHere">True to show the player's figure beside the level.</param>
    public void SetLast(bool isPlayerHere)
    {
        if (Place is null)
            return;
        if (isPlayerHere)
            _model!.SetPlayer(Number - 1, BesidePlate);
        _bossIcon.SetActive(false);
        _levelNum.Object.SetActive(true);
    }

    /// <summary>Makes the stars on the map flash from time to time, one level after the other.</summary>
    protected override void OnUpdate()
    {
        if (!_stars.ActiveSelf)
            return;
        float time = (float)(Clock.UnscaledTime % FlashEvery) - 3 * BetweenStars * Number;
        Flash(_star1, time);
        Flash(_star2, time - BetweenStars);
        Flash(_star3, time - 2 * BetweenStars);

        static void Flash(SceneObject star, float time)
        {
            float scale = 1 + 0.5f * MathF.Sin(MathF.PI * Maths.Clamp01(time / FlashSeconds));
            if (MathF.Abs(star.Transform.LocalScale.X - scale) > 0.001f)
                star.Transform.LocalScale = new(scale);
        }
    }

    /// <summary>Unlocks the level, so that it can be tapped.</summary>
    public void Reach()
    {
        _button.Interactable = true;
        _lockIcon.SetActive(false);
        _bossIcon.SetActive(_level.Conf.is_boss);
        _levelNum.Object.SetActive(!_level.Conf.is_boss);
    }

    void ShowPlate(EnumMapPlate look)
    {
        if (Place is not null)
            _model!.Show(Number - 1, look);
    }
}

/// <summary>The icon of a special level, such as one with a tank or a hostage.</summary>
public sealed class MapLevelTypeView : Component
{
    [Authored] Image _icon = null!;
    [Authored] Sprite _assaultSprite = null!, _thermalSprite = null!, _bossSprite = null!, _teammateSprite = null!, _tankSprite = null!,
        _helicopterSprite = null!, _hostageSprite = null!, _caseSprite = null!, _rlSprite = null!, _chaingunSprite = null!;

    public void SetIcon(EnumLevelType levelType) => _icon.Sprite = levelType switch
    {
        EnumLevelType.HELICOPTER => _helicopterSprite,
        EnumLevelType.TANK => _tankSprite,
        EnumLevelType.BOSS => _bossSprite,
        EnumLevelType.HOSTAGE => _hostageSprite,
        EnumLevelType.ASSAULT => _assaultSprite,
        EnumLevelType.THERMAL => _thermalSprite,
        EnumLevelType.TEAMMATE => _teammateSprite,
        EnumLevelType.CASE => _caseSprite,
        EnumLevelType.ROCKET_LAUNCHER => _rlSprite,
        EnumLevelType.CHAIN_GUN => _chaingunSprite,
        _ => throw new ArgumentOutOfRangeException(nameof(levelType), levelType, null),
    };
}

/// <summary>The road from one level to the next. The lit part shows how far the player has come.</summary>
public sealed class MapRoadView : Component
{
    const float Seconds = 1;

    MapModel? _model;
    int _way;

    public void Init(MapModel? model, int way)
    {
        (_model, _way) = (model, way);
        SetFill(0);
    }

    public void Fill(bool animated)
    {
        if (animated)
            Tweens.Float(0, 1, Seconds, SetFill).Delayed(1).OwnedBy(this);
        else
            SetFill(1);
    }

    void SetFill(float part)
    {
        if (_model.IsAlive() && _way < _model.LevelCount - 1)
            _model.FillWay(_way, part);
    }
}

/// <summary>Marks the next level to play. The marker floats above the level, or below it if there is no room above.</summary>
public sealed class MapSelectView : Component
{
    /// <summary>Height of the location's name at the top of a tall screen, in canvas units. The level marker must not cover the name.</summary>
    const float NameHeight = 300;

    /// <summary>Height of the coin and energy counters at the top of a wide screen, in canvas units. The level marker must not cover them.</summary>
    const float CountersHeight = 130;

    /// <summary>Height of the marker, in canvas units.</summary>
    const float OwnHeight = 80;

    static readonly Vector3 Above = new(0, 1.43f, 0), Below = new(0, 0, -0.6f);

    [Authored] Localize? _text;

    /// <summary>The marker's tip, background and text. The tip always points at the level on the map.</summary>
    [Authored] RectTransform[] _parts = [];

    Transform? _place;
    Tween? _pulse;
    bool _isBelow;

    public RectTransform Rect => (RectTransform)Transform;

    public void MoveTo(MapLevelView level)
    {
        Rect.AnchoredPosition = level.Rect.AnchoredPosition;
        _place = level.Place;
        if (_place is not null)
            Object.GetOrCreate<UpdatedAnchorToTarget>().SetTarget(_place, needUpdate: true);
        _text.OrNull()?.SetParameter("VALUE", $"{level.LevelNumber}");
    }

    /// <summary>Shows the marker after a short wait, with an animation.</summary>
    public void AnimAppear()
    {
        Tweens.KillAll(this);
        var group = Object.GetOrCreate<CanvasGroup>();
        group.Alpha = 0;
        Transform.LocalScale = new(3);
        new Sequence().OwnedBy(this)
            .Pause(1.5f)
            .Call(() => group.Alpha = 1)
            .Append(Tweens.Scale(Transform, Vector3.One, 0.4f).Eased(Ease.OutBack))
            .Call(StartPulse);
    }

    protected override void OnLateUpdate()
    {
        if (!_place.IsAlive())
            return;
        float top = UI.Canvas.Size.Y / 2 - (Canvas.IsWide ? CountersHeight : NameHeight);
        bool isBelow = UI.Canvas.WorldToCanvasPosition(_place.Position + Above).Y + OwnHeight > top;
        if (isBelow == _isBelow)
            return;
        _isBelow = isBelow;
        GetComponent<UpdatedAnchorToTarget>()!.SetWorldOffset(isBelow ? Below : Above);
        foreach (var part in _parts)
            part.AnchoredPosition *= new Vector2(1, -1);
    }

    public void StartPulse()
    {
        _pulse?.Kill();
        _pulse = Tweens.Scale(Transform, new(1.1f), 0.6f).Eased(Ease.Linear).Looped(backAndForth: true).OwnedBy(this);
    }
}
