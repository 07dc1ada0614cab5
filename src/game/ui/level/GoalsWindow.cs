namespace Korvel.Vosk;

/// <summary>Shows the goal of a level in large letters. In the fight, the goal shrinks to one short line.</summary>
[ScriptType]
public sealed class GoalsWindow : ParameterlessWindow
{
    [Authored] RectTransform _bigView = null!, _smallView = null!;
    [Authored] GoalBigView _goalBigView = null!;
    [Authored] GoalSmallView _goalSmallView = null!;
    [Authored] SceneObject _starTemplate = null!;
    [Authored] RectTransform _stars = null!, _stages = null!;
    [Authored] TakenPlace _starsPlace = null!;
    [Authored] StageMark _stageTemplate = null!;
    [Authored] SceneObject _stageView = null!;
    [Authored] StageBanner _banner = null!;

    const float StarsGlide = 0.25f, StarsStay = 1.2f, StarsTop = -176;

    const float ShrinkSeconds = 0.3f;

    /// <summary>The large text of the goal shrinks to this scale while it fades out.</summary>
    const float ShrunkScale = 0.3f;

    Vector2 _starsHome, _bigHome;
    Sequence? _starsGo, _shrinking;

    /// <summary>Whether the health bar of a boss is shown below the goals.</summary>
    [NotForScripts]
    public bool HasBoss
    {
        get
        {
            for (int i = 0; i < Transform.ChildCount; i++)
                if (Transform.GetChild(i).GetComponent<StatBar>() is { Object.ActiveSelf: true })
                    return true;
            return false;
        }
    }

    /// <summary>Opacity of the name of a new stage, which crosses the screen in large letters. 0 if there is none.</summary>
    [NotForScripts]
    public float StageOpacity => _banner.Opacity;

    /// <summary>Adds a goal, and returns its two views. The caller has to write the progress into them.</summary>
    public GoalView AddGoal(ConfScriptLevelGoal config)
    {
        var view = new GoalView { Big = Assets.Create(_goalBigView, _bigView), Small = Assets.Create(_goalSmallView, _smallView) };
        if (config.icon.Length > 0)
            view.Big.SetIcon(Assets.Load<Sprite>(config.icon));         // the small view shows a skull instead of this icon
        int mission = G.TaskTracker?.Level is { } played ? WorldNavigator.Levels.IndexOf(played.Conf) : Save.Progress.GetCompletedLevels();
        view.Big.SetHeader($"{LocalizationHelper.GetTranslationOrTerm("Mission")} {mission + 1}");
        view.Big.SetDesc(config.desc);
        return view;
    }

    public void Clear()
    {
        foreach (var container in new[] { _bigView, _smallView })
            for (int i = container.ChildCount - 1; i >= 0; i--)
                Destroy(container.GetChild(i).Object);
        _stageView.SetActive(false);
    }

    public void ShowBig()
    {
        _starsGo?.Tween.Kill();
        _shrinking?.Tween.Kill();
        ShowTransition(0);
        _bigView.Object.SetActive(true);
        _smallView.Object.SetActive(false);
        ShowStars();
    }

    /// <summary>Shrinks the goal of the level to a short line, and hides the list of stars that the player can earn.</summary>
    public void ShowSmall()
    {
        _smallView.Object.SetActive(true);
        if (_bigView.Object.ActiveSelf)
            _shrinking = new Sequence().OwnedBy(this)
                .Append(Tweens.Float(0, 1, ShrinkSeconds, ShowTransition).Eased(Ease.InOutQuad))
                .Call(() => _bigView.Object.SetActive(false));
        if (!_stars.Object.ActiveSelf)
            return;
        var group = _stars.Object.GetOrCreate<CanvasGroup>();
        _starsGo = new Sequence().OwnedBy(this)
            .Pause(ShrinkSeconds)
            .Append(Tweens.Float(_starsHome.Y, StarsTop, StarsGlide, y => _stars.AnchoredPosition = _starsHome with { Y = y }).Eased(Ease.OutCubic))
            .Pause(StarsStay)
            .Append(Tweens.Fade(group, 0, StarsGlide))
            .Call(() => _stars.Object.SetActive(false));
    }

    /// <summary>Shows the current stage, counted from 1.</summary>
    public void SetStage(int stage, int count)
    {
        _stageView.SetActive(count > 1);
        while (_stages.ChildCount < count)
            Assets.Create(_stageTemplate, _stages);
        for (int i = 0; i < _stages.ChildCount; i++)
        {
            _stages.GetChild(i).Object.SetActive(i < count);
            _stages.GetChild(i).GetComponent<StageMark>()!.Show(isWon: i + 1 < stage, isNow: i + 1 == stage);
        }
        const float Narrowest = 166, Margins = 26, MarkDistance = 40;       // in canvas units
        var plate = (RectTransform)_stageView.Transform;
        plate.Size = plate.Size with { X = MathF.Max(Narrowest, Margins + MarkDistance * count) };
        if (stage > 1)
            _banner.Show($"{Localization.Translate("Fight/Stage")} {stage} / {count}");
    }

    /// <summary>Moves the list of tasks away if the health bar of a boss appears in its place.</summary>
    protected override void OnLateUpdate()
    {
        bool isLeaving = Transform.LocalPosition.Y > 0;         // the whole window slides off the screen
        if (_stars.Object.ActiveSelf && !isLeaving)
            _stars.AnchoredPosition += _starsPlace.FindWayOut();
    }

    protected override void OnInit() => (_starsHome, _bigHome) = (_stars.AnchoredPosition, _bigView.AnchoredPosition);

    /// <param name="part">0 shows the goal in large letters, and 1 shows it as a short line.</param>
    void ShowTransition(float part)
    {
        var corner = new Vector2(_smallView.Width * (1 - ShrunkScale) / 2 - UI.Canvas.Size.X / 2, _smallView.AnchoredPosition.Y);
        _bigView.AnchoredPosition = Vector2.Lerp(_bigHome, corner, part);
        _bigView.LocalScale = new(Maths.Lerp(1, ShrunkScale, part));
        _bigView.Object.GetOrCreate<CanvasGroup>().Alpha = 1 - part;
        _smallView.Object.GetOrCreate<CanvasGroup>().Alpha = part;
    }

    /// <summary>Lists the tasks that earn stars in this level, and marks the stars that the player already has.</summary>
    void ShowStars()
    {
        _stars.DestroyChilds();
        _stars.AnchoredPosition = _starsHome;
        _stars.Object.GetOrCreate<CanvasGroup>().Alpha = 1;
        _stars.Object.SetActive(true);
        if (G.TaskTracker is not { StarOneTask: { } one, StarTwoTask: { } two, StarThirdTask: { } three } tracker)
            return;
        foreach (var (task, isHeld) in new[] { one, two, three }.Zip(tracker.Held))
        {
            var line = Assets.Create(_starTemplate, _stars).Transform;
            line.Find("Star")!.Object.SetActive(isHeld);
            line.Find("Text")!.GetComponent<Label>()!.Text = task.GetDescription();
        }
    }
}

/// <summary>The large and the small view of one goal.</summary>
[ScriptType]
public sealed class GoalView
{
    public GoalBigView Big = null!;
    public GoalSmallView Small = null!;
}

[ScriptType]
public sealed class GoalBigView : Component
{
    [Authored] Image _icon = null!;
    [Authored] Label _text = null!, _header = null!, _desc = null!;

    public void SetText(string text) => _text.Text = text;

    public void SetHeader(string text) => _header.Text = text;

    public void SetDesc(string term) => _desc.Text = LocalizationHelper.GetTranslationOrTerm(term);

    public void SetIcon(Sprite sprite) => _icon.Sprite = sprite;
}

[ScriptType]
public sealed class GoalSmallView : Component
{
    const float Jump = 1.25f, Up = 0.09f, Back = 0.16f;

    [Authored] Image _icon = null!;
    [Authored] Label _text = null!;
    [Authored] SceneObject? _textContainer, _done;

    Sequence? _jump;

    public void SetIcon(Sprite sprite) => _icon.Sprite = sprite;

    /// <summary>Changes the text. If there was another text before, the icon grows for a moment.</summary>
    public void SetText(string text)
    {
        bool isChange = _text.Text.Length > 0 && _text.Text != text;
        _text.Text = text;
        if (!isChange)
            return;
        _jump?.Tween.Kill();
        _jump = new Sequence().OwnedBy(this).Append(Tweens.Scale(_icon.Transform, new(Jump), Up)).Append(Tweens.Scale(_icon.Transform, Vector3.One, Back));
    }

    public void SetActiveText(bool is_activated) => _textContainer?.SetActive(is_activated);

    public void SetDone()
    {
        SetActiveText(false);
        _done?.SetActive(true);
    }
}

/// <summary>A mark for one stage of the level: won, current, or still to come.</summary>
public sealed class StageMark : Component
{
    [Authored] SceneObject _won = null!, _now = null!;

    public void Show(bool isWon, bool isNow)
    {
        _won.SetActive(isWon);
        _now.SetActive(isNow);
    }
}

/// <summary>Announces a new stage of the level. Waits until no head shot banner is open.</summary>
public sealed class StageBanner : Component
{
    const float Distance = 300, Come = 0.2f, Stay = 0.7f, Leave = 0.2f;

    /// <summary>Seconds to wait before this banner appears. If a head shot banner opens in this time, the head shot banner is shown first.</summary>
    const float HeadShotDelay = 0.15f;

    [Authored] Label _text = null!;
    [Authored] CanvasGroup _group = null!;

    Sequence? _motion;

    public float Opacity => Object.ActiveSelf ? _group.Alpha : 0;

    public void Show(string text)
    {
        _text.Text = text;
        Object.SetActive(true);
        _motion?.Tween.Kill();
        Set(0, 0);
        StopAllRoutines();
        StartRoutine(Cross());
    }

    IEnumerator Cross()
    {
        yield return new WaitSeconds(HeadShotDelay);
        while (UI.IsShowed<HeadShotWindow>())
            yield return null;
        _motion = new Sequence().OwnedBy(this)
            .Append(Tweens.Float(0, 1, Come, part => Set(part, -Distance * (1 - part))))
            .Append(Tweens.Float(0, 1, Stay, part => Set(1, Distance * 0.1f * part)))
            .Append(Tweens.Float(0, 1, Leave, part => Set(1 - part, Distance * (0.1f + part))))
            .Call(() => Object.SetActive(false));
    }

    void Set(float alpha, float x) => (_group.Alpha, _text.Rect.AnchoredPosition) = (alpha, new(x, 0));
}
