namespace Korvel.Vosk;

/// <summary>Damage numbers and captions that rise from a point of the level. Their items come from pools.</summary>
public sealed class FloatTextWindow : ParameterlessWindow
{
    [Authored] FloatTextWorldItem _worldTextTemplate = null!;
    [Authored] FloatTextUIItem _uiTextTemplate = null!;
    [Authored] float _floatWorldHeight, _floatUIHeight, _floatUIWidth, _floatAnimDuration, _floatWaitDuration;

    /// <summary>Numbers that come this soon after each other, in seconds, get slots beside each other.</summary>
    const float Together = 0.4f;

    /// <summary>Rows above each other, as parts of the height to which a number rises.</summary>
    const float RowHeight = 0.8f;

    static readonly int[] Columns = [0, -1, 1];

    float _lastNumber;
    int _slot;

    public override int ZOrder => 2;

    public void ShowUIText(in ecs.FloatTextEvent evt)
    {
        if (!IsVisible())
            return;
        var item = Assets.Reuse(_uiTextTemplate);
        if (item.Transform.Parent != Transform)
            item.Object.SetParent(Transform);
        item.SetPosition(evt.worldPos, evt.target, evt.offset);
        item.SetText(evt.text);
        item.SetColor(evt.color);
        item.SetSize(evt.fontSize);
        item.SetStyle(evt.isCritical);
        if (item.IsNumber)
            CountNumber();
        var (column, row) = item.IsNumber || evt.isCritical ? Slot : default;      // "crit!" goes with its number
        item.DoAnimation(_floatUIHeight * (1 + RowHeight * row), _floatUIWidth * column, evt.duration, _floatWaitDuration, OnTextCompleted);
    }

    /// <summary>Of the last number. Under automatic fire each one stays readable until the third one after it has come.</summary>
    (int Column, int Row) Slot => (Columns[_slot % 3], _slot / 3 % 2);

    void CountNumber()
    {
        _slot = Clock.Time - _lastNumber < Together ? _slot + 1 : 0;
        _lastNumber = Clock.Time;
    }

    public void ShowWorldText(in ecs.FloatTextEvent textEvent)
    {
        var item = Assets.Reuse(_worldTextTemplate);
        item.SetPosition(textEvent.worldPos, textEvent.target, textEvent.offset);
        item.SetText(textEvent.text);
        item.SetColor(textEvent.color);
        item.SetSize(textEvent.fontSize);
        item.DoAnimation(_floatWorldHeight, _floatAnimDuration, _floatWaitDuration, OnTextCompleted);
    }

    public void OnTextCompleted(SceneObject textWorld) => Assets.Release(textWorld);

    /// <summary>Pools of an earlier level are taken up again.</summary>
    protected override void OnShowed()
    {
        ObjectPoolManager.Instance.EnsurePoolByTemplate(_worldTextTemplate.Object);
        ObjectPoolManager.Instance.EnsurePoolByTemplate(_uiTextTemplate.Object);
    }

    /// <summary>What still rises would stay where it is.</summary>
    protected override void OnHidden()
    {
        foreach (var item in GetComponentsInChildren<FloatTextUIItem>())
            OnTextCompleted(item.Object);
    }
}

/// <summary>How a kind of text looks. Without a shade it takes the color that it comes with.</summary>
[AuthoredRecord]
public sealed class FloatTextStyle
{
    [Authored] public string Shade = "", Line = "ink";

    /// <summary>Multiplies the size that it comes with.</summary>
    [Authored] public float Scale = 1;
    [Authored] public float Outline;
    [Authored] public bool IsInCapitals;
}

/// <summary>A text on the canvas.</summary>
public sealed class FloatTextUIItem : Component
{
    [Authored] Label _text = null!;
    [Authored] FloatTextStyle _number = new(), _criticalNumber = new(), _caption = new(), _captionWithSign = new();

    Vector3 _worldPosition, _target;
    Sequence? _motion;

    public bool IsNumber => _text.Text.Length > 0 && char.IsAsciiDigit(_text.Text[0]);

    RectTransform Rect => (RectTransform)Transform;

    public void SetPosition(Vector3 worldPosition, Vector3 target, float offset)
    {
        (_target, _worldPosition) = (target, worldPosition + Vector3.UnitY * offset);
        Rect.AnchoredPosition = OnCanvas(_worldPosition);
        _text.Rect.AnchoredPosition = Vector2.Zero;
    }

    public void SetText(string text) => _text.Text = text;

    public void SetColor(Color color) => _text.Color = color;

    public void SetSize(float size) => _text.Size = size;

    /// <summary>Sets how the text moves; has to be called after text, color and size.</summary>
    public void SetStyle(bool isCritical)
    {
        int sign = _text.Text.IndexOf('<');
        var style = IsNumber ? isCritical ? _criticalNumber : _number : sign < 0 ? _caption : _captionWithSign;
        if (style.IsInCapitals)
            _text.Text = sign < 0 ? _text.Text.InCapitals() : _text.Text[..sign].InCapitals() + _text.Text[sign..];
        _text.Size *= style.Scale;
        (_text.Outline, _text.Line) = (style.Outline, style.Line);
        if (style.Shade.Length > 0)
            (_text.Shade, _text.Color) = (style.Shade, Color.White);
        else
            _text.Shade = "ffffff";
    }

    /// <param name="aside">To the right of where it would rise to.</param>
    public void DoAnimation(float height, float aside, float duration, float wait, Action<SceneObject> callback)
    {
        var end = new Vector2(aside, height);
        if (_target.LengthSquared() >= 1e-10f)
            end += OnCanvas(_target) - Rect.AnchoredPosition;
        _text.Rect.AnchoredPosition = Inside(default);
        _motion = new Sequence()
            .Append(Tweens.MoveAnchored(_text.Rect, Inside(end), duration).Eased(Ease.OutBack))
            .Join(Tweens.Float(() => _text.Rect.LocalScale.X, x => _text.Rect.LocalScale = new(x, 1, 1), 1, 1).Eased(Ease.OutElastic))
            .Join(Tweens.Fade(_text, 0, duration).Eased(Ease.InOutQuint))
            .Pause(wait)
            .Call(() => callback(Object))
            .OwnedBy(this);
    }

    protected override void OnDisabled() => _motion?.Tween.Kill();

    float Width
    {
        get
        {
            int sign = _text.Text.IndexOf('<');
            return _text.Size * (sign < 0 ? Font.WidthOf(_text.Text) : Font.WidthOf(_text.Text.AsSpan(0, sign)) + 1);
        }
    }

    /// <summary>
    /// Whoever is hit high up in the picture has his texts below the banners there, in the order in which they rise, and the word for
    /// his head beside the news of the fight.
    /// </summary>
    protected override void OnLateUpdate()
    {
        const float Row = 64;
        bool isHeadshot = !IsNumber && _text.Text.Contains('<');
        float highest = HeadShotWindow.LowestBanner - Row * (IsNumber ? 2.5f : isHeadshot ? 0.5f : 1.5f);
        var at = Rect.AnchoredPosition + _text.Rect.AnchoredPosition;
        var free = at with { Y = MathF.Min(at.Y, highest) };
        if (isHeadshot)
            free.X = MathF.Min(at.X, KillFeedWindow.LeftEdgeAt(free.Y) - Width / 2);
        if (free != at)
            _text.Rect.AnchoredPosition += free - at;
    }

    /// <summary>The nearest point where the whole text can be read.</summary>
    Vector2 Inside(Vector2 point)
    {
        const float margin = 24;
        float room = MathF.Max(0, (UI.Canvas.Size.X - Width) / 2 - margin), at = Rect.AnchoredPosition.X;
        return new(Math.Clamp(point.X + at, -room, room) - at, point.Y);
    }

    static Vector2 OnCanvas(Vector3 point)
    {
        var position = UI.Canvas.WorldToCanvasPosition(point, CameraManager.Main);
        return new(position.X, position.Y);
    }
}

/// <summary>A text that stands in the level and faces the camera.</summary>
public sealed class FloatTextWorldItem : Component
{
    [Authored] Label _text = null!;
    [Authored] Canvas _canvas = null!;

    Vector3 _worldPosition, _target;
    Sequence? _motion;

    public void SetPosition(Vector3 worldPosition, Vector3 target, float offset)
    {
        (_target, _worldPosition) = (target, worldPosition + Vector3.UnitY * offset);
        Transform.Position = _worldPosition;
        _text.Rect.AnchoredPosition = Vector2.Zero;
    }

    public void SetText(string text) => _text.Text = text;

    public void SetColor(Color color) => _text.Color = color;

    public void SetSize(float size) => _text.Size = size;

    /// <param name="height">How far it flies is the target's matter.</param>
    public void DoAnimation(float height, float duration, float wait, Action<SceneObject> callback)
    {
        _text.Rect.LocalScale = new(0, 1, 1);
        var way = (_target - _worldPosition) * _canvas.UnitsInMetre;
        _motion = new Sequence()
            .Append(Tweens.MoveAnchored(_text.Rect, new(way.X, way.Y), duration).Eased(Ease.OutBack))
            .Join(Tweens.Float(() => _text.Rect.LocalScale.X, x => _text.Rect.LocalScale = new(x, 1, 1), 1, 1).Eased(Ease.OutElastic))
            .Pause(wait)
            .Call(() => callback(Object))
            .OwnedBy(this);
    }

    protected override void OnDisabled() => _motion?.Tween.Kill();
}

/// <summary>A banner for a hit in the head; it fades and closes by itself. A lesson makes room for it.</summary>
public sealed class HeadShotWindow : ParameterlessWindow
{
    [Authored] float _waitDuration, _fadeDuration;
    [Authored] CanvasGroup _canvasGroup = null!;

    Sequence? _headshotSequence;

    /// <summary>The lower edge, on the canvas, of what is written at the top of the fight: this, or a lesson.</summary>
    public static float LowestBanner
    {
        get
        {
            var banner = UI.IsShowed<HeadShotWindow>() ? (RectTransform)UI.GetWindow<HeadShotWindow>()!._canvasGroup.Transform : UI.GetWindow<TutorialWindow>()?.Lesson;
            return banner is null ? UI.Canvas.Size.Y / 2 : banner.ToWorldPoint(new(banner.Rect.Center, 0)).Y - banner.Height / 2;
        }
    }

    protected override void OnShowed()
    {
        _canvasGroup.Alpha = 1;
        _headshotSequence?.Tween.Kill();
        _headshotSequence = new Sequence().Pause(_waitDuration).Append(Tweens.Fade(_canvasGroup, 0, _fadeDuration)).Call(Close).OwnedBy(this);
    }
}
