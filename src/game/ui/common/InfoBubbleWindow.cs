namespace Korvel.Vosk;

/// <summary>Shows short texts that rise and fade, in front of all other windows.</summary>
public sealed class InfoBubbleWindow : ParameterlessWindow, IAside
{
    const string BUBBLE_PATH = "UI/Elements/UIInfoBubble";

    const float Above = 120, Edge = 24;

    /// <summary>Canvas units that must be free above a text, because the text rises.</summary>
    const float Rise = 130;

    UIInfoBubble? _loadedBubble;

    public override int ZOrder => int.MinValue;

    /// <summary>Template of the texts.</summary>
    public UIInfoBubble LoadedBubble => _loadedBubble ??= Assets.Load<UIInfoBubble>(BUBBLE_PATH);

    /// <summary>Shows a text above a point on the canvas. Near the upper edge of the screen, the text is below the point.</summary>
    public static void ShowBubble(string text, Vector3 position) => UI.GetWindow<InfoBubbleWindow>()!.MakeBubble(text, position);

    /// <summary>Lets a tap on a button say that something is still locked. Does nothing if the button is null.</summary>
    public static void ShowLockedOnTap(Button? button)
    {
        if (button.IsAlive())
            button.Clicked.Add(() => ShowBubble(Localization.Translate("Locked"), button.Transform.Position));
    }

    public void MakeBubble(string text, Vector3 position)
    {
        var bubble = GetBubble();
        float half = ((RectTransform)bubble.Transform).Width / 2, free = MathF.Max(0, UI.Canvas.Size.X / 2 - half - Edge);
        bool hasRoom = position.Y + Above + Rise < UI.Canvas.Size.Y / 2;
        bubble.Transform.Position = new(Math.Clamp(position.X, -free, free), position.Y + (hasRoom ? Above : -Above - Rise), position.Z);
        bubble.Play(text);
    }

    /// <summary>Returns an unused text from the pool. The text goes back to the pool when it has faded.</summary>
    public UIInfoBubble GetBubble()
    {
        var bubble = Assets.Reuse(LoadedBubble);
        bubble.Transform.SetParent(Transform);
        bubble.OnComplete(() =>
        {
            bubble.Transform.SetParent(ObjectPoolManager.Instance.EnsurePoolByInstance(bubble.Object).Transform);
            Assets.Release(bubble.Object);
        });
        return bubble;
    }
}

public sealed class UIInfoBubble : Component
{
    [Authored] float _showTime = 0.15f, _animationDelay, _animationTime = 0.9f, _afterAnimationDelay, _hideTime = 0.3f, _yOffset = 90;
    [Authored] Curve _yOffsetCurve = Curve.Linear;
    [Authored] CanvasGroup _group = null!;
    [Authored] Label _text = null!;

    bool _isPlaying;
    float _totalPlayTime;
    Vector2 _initialPosition;
    Action? _onCompleteAction;

    /// <summary>How much of the whole time has passed, from 0 to 1.</summary>
    public float NormalizedTime => _totalPlayTime / GetPlayTime();

    public float GetPlayTime() => GetStartHideTime() + _hideTime;

    public float GetStartAnimationTime() => _showTime + _animationDelay;

    public float GetFinishAnimationTime() => GetStartAnimationTime() + _animationTime;

    public float GetStartHideTime() => GetFinishAnimationTime() + _afterAnimationDelay;

    public void OnComplete(Action action) => _onCompleteAction = action;

    public void Play(string text)
    {
        _text.Text = text;
        _initialPosition = ((RectTransform)Transform).AnchoredPosition;
        (_totalPlayTime, _isPlaying) = (0, true);
        Evaluate();
    }

    public void ForceStop()
    {
        (_totalPlayTime, _isPlaying) = (GetPlayTime(), false);
        Evaluate();
        _onCompleteAction?.Invoke();
    }

    protected override void OnUpdate()
    {
        if (!_isPlaying)
            return;
        _totalPlayTime += Clock.DeltaTime;
        Evaluate();
        if (_totalPlayTime > GetPlayTime())
            ForceStop();
    }

    void Evaluate()
    {
        float hidden = (_totalPlayTime - GetStartHideTime()) / _hideTime;
        _group.Alpha = Maths.Clamp01(hidden < 0 ? _totalPlayTime / _showTime : 1 - hidden);
        ((RectTransform)Transform).AnchoredPosition = _initialPosition + new Vector2(0, _yOffset * _yOffsetCurve.Evaluate(NormalizedTime));
    }
}
