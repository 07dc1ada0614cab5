namespace Korvel.Vosk;

/// <summary>Shows damage numbers and short texts that rise from a point in the level.</summary>
public sealed class FloatTextWindow : ParameterlessWindow
{
    [Authored] FloatTextWorldItem _worldTextTemplate = null!;
    [Authored] FloatTextUIItem _uiTextTemplate = null!;
    [Authored] float _floatWorldHeight, _floatUIHeight, _floatUIWidth, _floatAnimDuration, _floatWaitDuration;

    /// <summary>Changes with each damage number. True if the newest number moves to the left, false if it rises straight up.</summary>
    bool _isAside;

    FloatTextUIItem? _lastNumber;

    public override int ZOrder => 2;

    public void ShowUIText(in ecs.FloatTextEvent evt)
    {
        bool isBehindCamera = CameraManager.Main.WorldToViewport(evt.worldPos).Z < 0;
        if (!IsVisible() || isBehindCamera)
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
        {
            _isAside = !_isAside;
            _lastNumber = item;
        }
        else if (evt.isCritical && _lastNumber != null)
            item.StandOn(_lastNumber);
        item.DoAnimation(_floatUIHeight, _isAside ? -_floatUIWidth : 0, evt.duration, _floatWaitDuration, OnTextCompleted);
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

    protected override void OnShowed()
    {
        ObjectPoolManager.Instance.EnsurePoolByTemplate(_worldTextTemplate.Object);
        ObjectPoolManager.Instance.EnsurePoolByTemplate(_uiTextTemplate.Object);
    }

    /// <summary>Removes the texts that are still rising, because their animations stop when the window is hidden.</summary>
    protected override void OnHidden()
    {
        foreach (var item in GetComponentsInChildren<FloatTextUIItem>())
            OnTextCompleted(item.Object);
    }
}

/// <summary>The look of one kind of text, such as damage numbers.</summary>
[AuthoredRecord]
public sealed class FloatTextStyle
{
    /// <summary>Colors of the text and its outline. If Shade is empty, the text has the color of its <see cref="ecs.FloatTextEvent"/>.</summary>
    [Authored] public string Shade = "", Line = "ink";

    /// <summary>Multiplies the font size that the <see cref="ecs.FloatTextEvent"/> asks for.</summary>
    [Authored] public float Scale = 1;
    [Authored] public float Outline;
    [Authored] public bool IsInCapitals;
}

/// <summary>A text on the canvas, such as a damage number. If it would overlap other texts, it moves to a free place.</summary>
public sealed class FloatTextUIItem : Component
{
    /// <summary>The text moves past its end point by a tenth of the distance, then comes back.</summary>
    const float Overshoot = 1.1f;

    /// <summary>Height of digits and capital letters, as a share of the font size.</summary>
    const float Capitals = 0.75f;

    [Authored] Label _text = null!;
    [Authored] TakenPlace _place = null!;
    [Authored] FloatTextStyle _number = new(), _criticalNumber = new(), _caption = new(), _captionWithSign = new();

    Vector3 _worldPosition, _target;
    Vector2 _end;

    /// <summary>Where <see cref="_worldPosition"/> was on the canvas in the previous frame.</summary>
    Vector2 _seen;

    /// <summary>The damage number below this text, or null. The text moves with it.</summary>
    FloatTextUIItem? _below;

    /// <summary>The text above this damage number, or null.</summary>
    FloatTextUIItem? _word;
    Sequence? _motion;

    public bool IsNumber => _text.Text.Length > 0 && char.IsAsciiDigit(_text.Text[0]);

    RectTransform Rect => (RectTransform)Transform;

    public void SetPosition(Vector3 worldPosition, Vector3 target, float offset)
    {
        (_target, _worldPosition) = (target, worldPosition + Vector3.UnitY * offset);
        Rect.AnchoredPosition = _seen = OnCanvas(_worldPosition);
        _text.Rect.AnchoredPosition = Vector2.Zero;
        _below = _word = null;
        _place.Above = default;
    }

    public void StandOn(FloatTextUIItem number)
    {
        (_below, number._word) = (number, this);
        number._place.Above = new(_text.Written.X, _text.Size);
    }

    public void SetText(string text) => _text.Text = text;

    public void SetColor(Color color) => _text.Color = color;

    public void SetSize(float size) => _text.Size = size;

    /// <summary>Chooses a style that fits the text. Has to be called after SetText, SetColor and SetSize.</summary>
    public void SetStyle(bool isCritical)
    {
        int sign = _text.Text.IndexOf('<');
        FloatTextStyle style;
        if (IsNumber)
            style = isCritical ? _criticalNumber : _number;
        else
            style = sign < 0 ? _caption : _captionWithSign;
        if (style.IsInCapitals)
            _text.Text = sign < 0 ? _text.Text.InCapitals() : _text.Text[..sign].InCapitals() + _text.Text[sign..];
        _text.Size *= style.Scale;
        (_text.Outline, _text.Line) = (style.Outline, style.Line);
        if (style.Shade.Length > 0)
            (_text.Shade, _text.Color) = (style.Shade, Color.White);
        else
            _text.Shade = "ffffff";
    }

    /// <param name="aside">Canvas units by which the text moves to the right.</param>
    public void DoAnimation(float height, float aside, float duration, float wait, Action<SceneObject> callback)
    {
        _end = new(aside, height);
        if (_below != null)
            _end = default;
        else if (_target.LengthSquared() >= 1e-10f)
            _end += OnCanvas(_target) - Rect.AnchoredPosition;
        GiveWay();
        _motion = new Sequence()
            .Append(Tweens.MoveAnchored(_text.Rect, _end, duration).Eased(Ease.OutBack))
            .Join(Tweens.Float(() => _text.Rect.LocalScale.X, x => _text.Rect.LocalScale = new(x, 1, 1), 1, 1).Eased(Ease.OutElastic))
            .Join(Tweens.Fade(_text, 0, duration).Eased(Ease.InOutQuint))
            .Pause(wait)
            .Call(() => callback(Object))
            .OwnedBy(this);
    }

    protected override void OnDisabled() => _motion?.Tween.Kill();

    /// <summary>Keeps the text at its point in the world when the camera turns.</summary>
    protected override void OnLateUpdate()
    {
        if (CameraManager.Main.WorldToViewport(_worldPosition).Z > 0)
        {
            var now = OnCanvas(_worldPosition);
            Rect.AnchoredPosition = Rect.AnchoredPosition + now - _seen;
            _seen = now;
        }
        var edge = UI.Canvas.Size / 2;
        if (MathF.Abs(_seen.X) < edge.X && MathF.Abs(_seen.Y) < edge.Y)
            GiveWay();
    }

    /// <summary>Moves the text to a free place if it overlaps other texts.</summary>
    void GiveWay()
    {
        if (_below is { Object.ActiveInScene: true } number && number._word == this)
        {
            Rect.AnchoredPosition = number.Rect.AnchoredPosition + number._text.Rect.AnchoredPosition + Vector2.UnitY * (number._text.Size * Capitals + _text.Size) / 2;
            _place.NextMove = number._place.NextMove;
            return;
        }
        _place.NextMove = _end * Overshoot - _text.Rect.AnchoredPosition;
        Rect.AnchoredPosition += _place.FindWayOut();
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

    /// <param name="height">Not used. <see cref="SetPosition"/> decides how far the text rises.</param>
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

/// <summary>A banner after a head shot. It fades out and closes by itself.</summary>
public sealed class HeadShotWindow : ParameterlessWindow
{
    [Authored] float _waitDuration, _fadeDuration;
    [Authored] CanvasGroup _canvasGroup = null!;

    Sequence? _headshotSequence;

    protected override void OnShowed()
    {
        _canvasGroup.Alpha = 1;
        _headshotSequence?.Tween.Kill();
        _headshotSequence = new Sequence().Pause(_waitDuration).Append(Tweens.Fade(_canvasGroup, 0, _fadeDuration)).Call(Close).OwnedBy(this);
    }
}
