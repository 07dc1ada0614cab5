namespace Korvel.Vosk;

/// <summary>Shows lessons: a text, pointing fingers, and a gesture for aiming.</summary>
[ScriptType]
public sealed class TutorialWindow : ParameterlessWindow
{
    readonly Dictionary<Transform, TutorialFinger> _targetFingers = [];

    [Authored] TutorialFinger _finger = null!;
    [Authored] SceneObject _lookTutorial = null!, _textTutorialContainer = null!, _locks = null!;
    [Authored] Label _textTutorial = null!;
    [Authored] TakenPlace _textPlace = null!;
    [Authored] RectTransform _lockTop = null!, _lockBottom = null!, _lockLeft = null!, _lockRight = null!;

    /// <summary>Seconds between two attempts to put a lesson that has moved away back in its usual place.</summary>
    const float ReturnsEvery = 0.5f;

    bool _canUseBlockingScreen;
    Vector2 _canvasSize;
    double _returnsAt;

    /// <summary>Windows with a smaller number are further in front. Lessons that block touches have to cover most other windows.</summary>
    public override int ZOrder => _canUseBlockingScreen ? -9 : IsUpgradeTaught ? -4 : -2;

    /// <summary>Whether the player can make his free first upgrade now. The finger then points at a button of the item's window.</summary>
    static bool IsUpgradeTaught => UI.IsShowed<ItemInfoWindow>() && !Save.Tutorial.IsCompleted("FreeImprovement");

    [NotForScripts]
    public bool IsHardTutorial() => _canUseBlockingScreen;

    public void SetTarget(Transform target, EnumSide side = EnumSide.DOWN, bool canUseBlockingScreen = false)
    {
        if (_targetFingers.ContainsKey(target))
            return;
        var finger = Assets.Reuse(_finger);
        finger.Transform.SetParent(Transform, keepWorldPose: false);
        finger.Transform.Position = MiddleOf(target);
        finger.SetSide(side);
        _targetFingers.Add(target, finger);
        _canUseBlockingScreen = canUseBlockingScreen;
        if (!canUseBlockingScreen)
            return;
        Transform.SiblingIndex = Transform.Parent!.ChildCount - 1;
        SetBlockingScreen(target);
    }

    /// <summary>Moves the pointing finger to the present position of its element.</summary>
    public void UpdateTarget(Transform target)
    {
        if (!_targetFingers.TryGetValue(target, out var finger))
            return;
        finger.Transform.Position = MiddleOf(target);
        if (_canUseBlockingScreen)
            SetBlockingScreen(target);
    }

    public void ClearTarget(Transform target)
    {
        if (!_targetFingers.Remove(target, out var finger))
            return;
        Assets.Release(finger.Object);
        _locks.SetActive(false);
    }

    /// <summary>Puts four dark panels around an element of the screen. The panels block all touches outside the element.</summary>
    [NotForScripts]
    public void SetBlockingScreen(Transform target)
    {
        if (target is not RectTransform element)
            return;
        _locks.SetActive(true);
        var (half, size) = (((RectTransform)Transform).Size / 2, element.Size);
        var middle = MiddleOf(element);
        float left = middle.X - size.X / 2, right = middle.X + size.X / 2, low = middle.Y - size.Y / 2, high = middle.Y + size.Y / 2;
        Stretch(_lockTop, -half.X, high, half.X, half.Y);
        Stretch(_lockBottom, -half.X, -half.Y, half.X, low);
        Stretch(_lockLeft, -half.X, low, left, high);
        Stretch(_lockRight, right, low, half.X, high);
        foreach (var finger in _targetFingers.Values)
            finger.Transform.SiblingIndex = Transform.ChildCount - 1;

        static void Stretch(RectTransform panel, float left, float low, float right, float high)
        {
            panel.Size = new(MathF.Max(0, right - left), MathF.Max(0, high - low));
            panel.AnchoredPosition = new((left + right) / 2, (low + high) / 2);
        }
    }

    /// <summary>Removes the dark panels around an element that was destroyed. They would block touches forever.</summary>
    protected override void OnUpdate()
    {
        foreach (var target in _targetFingers.Keys)
            if (!target.IsAlive())
            {
                ClearTarget(target);
                return;
            }
        bool isBlocked = _locks.ActiveSelf;
        foreach (var target in _targetFingers.Keys)
            UpdateTarget(target);       // elements move when the size of the game's window changes
        _locks.SetActive(isBlocked);    // UpdateTarget also shows panels that ClearTarget has hidden
    }

    /// <summary>Moves the lesson's text away from other texts. Hides it while a head shot banner is open.</summary>
    protected override void OnLateUpdate()
    {
        bool isHidden = UI.IsShowed<HeadShotWindow>();
        _textTutorialContainer.GetOrCreate<CanvasGroup>().Alpha = isHidden ? 0 : 1;
        var lesson = (RectTransform)_textTutorialContainer.Transform;
        if (_canvasSize != UI.Canvas.Size)          // the player has resized the game's window
            (_canvasSize, lesson.AnchoredPosition) = (UI.Canvas.Size, Vector2.Zero);
        if (!_textTutorialContainer.ActiveSelf || isHidden)
            return;
        if (Clock.UnscaledTime >= _returnsAt)
        {
            _returnsAt = Clock.UnscaledTime + ReturnsEvery;
            TryToReturn(lesson);
        }
        lesson.AnchoredPosition += _textPlace.FindWayOut();
    }

    void TryToReturn(RectTransform lesson)
    {
        var place = lesson.AnchoredPosition;
        lesson.AnchoredPosition = Vector2.Zero;
        if (_textPlace.FindWayOut() != Vector2.Zero)
            lesson.AnchoredPosition = place;
    }

    public void ShowTextTutorial(string term)
    {
        _textTutorial.Text = LocalizationHelper.GetTranslationOrTerm(term);
        _textTutorial.Object.GetOrCreate<Localize>().Term = Localization.Has(term) ? term : "";         // for the case that the player changes the language
        ((RectTransform)_textTutorialContainer.Transform).AnchoredPosition = Vector2.Zero;
        _textTutorialContainer.SetActive(true);
    }

    public void HideTextTutorial() => _textTutorialContainer.SetActive(false);

    public void ShowLookTutorial(bool needShow) => _lookTutorial.SetActive(needShow);

    /// <summary>Removes all pointing fingers, so that the next lesson does not show them again.</summary>
    protected override void OnHidden()
    {
        foreach (var target in _targetFingers.Keys.ToArray())
            ClearTarget(target);
    }

    static Vector3 MiddleOf(Transform target) =>
        target is RectTransform element ? element.ToWorldPoint(new(element.Rect.Center, 0)) : target.Position;
}

/// <summary>The image of a finger that points at a button or another element of the screen.</summary>
public sealed class TutorialFinger : Component
{
    [Authored] Transform _hand = null!;
    [Authored] float _distance = 70, _way = 26, _seconds = 0.4f;

    public RectTransform Rect => (RectTransform)Transform;

    public void SetSide(EnumSide side)
    {
        var (turn, from) = side switch
        {
            EnumSide.UP => (180, Vector3.UnitY),
            EnumSide.LEFT => (-90, -Vector3.UnitX),
            EnumSide.RIGHT => (90, Vector3.UnitX),
            _ => (0, -Vector3.UnitY),
        };
        Tweens.KillAll(this);
        _hand.LocalEuler = new(0, 0, turn);
        _hand.LocalPosition = from * (_distance + _way);
        Tweens.MoveLocal(_hand, from * _distance, _seconds).Eased(Ease.InOutSine).Looped(backAndForth: true).OwnedBy(this);
    }

    /// <summary>Does the same as <see cref="SetSide"/>, with the name of a side, such as "Left". Ignores other names.</summary>
    public void SetTrigger(string name)
    {
        if (Enum.TryParse<EnumSide>(name, ignoreCase: true, out var side))
            SetSide(side);
    }

    protected override void OnDisabled() => Tweens.KillAll(this);
}

/// <summary>Shows how to aim: a finger goes down, is dragged to the side, and is lifted.</summary>
public sealed class AimGesture : Component
{
    [Authored] float _reach = 170, _seconds = 1.8f;
    [Authored] CanvasGroup _group = null!;

    protected override void OnUpdate()
    {
        float part = (float)(Clock.UnscaledTime / _seconds % 1), along = Ease.InOutSine.At(Maths.Clamp01((part - 0.2f) / 0.6f));
        ((RectTransform)Transform).AnchoredPosition = new(_reach * (along * 2 - 1), 0);
        Transform.LocalScale = new(1 + 0.25f * Maths.Clamp01(1 - part / 0.15f));
        _group.Alpha = MathF.Min(Maths.Clamp01(part / 0.1f), Maths.Clamp01((1 - part) / 0.15f));
    }
}
