using Korvel.Engine.Animation;

namespace Korvel.Vosk.Core;

/// <summary>Slides a window, or a part of it, in and out.</summary>
public sealed class WindowAnimationSettings : Component
{
    public enum AnimationType
    {
        Top,
        Bottom,
        Left,
        Right,
    }

    const float Seconds = 0.2f, CardDistance = 420;

    [Authored] AnimationType openAnimation = AnimationType.Bottom, closeAnimation = AnimationType.Bottom;

    /// <summary>The part of the window that slides, or null for the whole window.</summary>
    [Authored] RectTransform? _card;

    /// <summary>Position of the sliding part while no animation is running. Null before the first animation.</summary>
    Vector2? _rest;

    public AnimationType OpenAnimation => openAnimation;

    public AnimationType CloseAnimation => closeAnimation;

    protected override void OnCreated()
    {
        int open = Animator.HashOf("OpenTrigger"), close = Animator.HashOf("CloseTrigger");
        GetComponent<Animator>()!.Triggered += trigger =>
        {
            if (trigger == open)
                Slide(SideOf(openAnimation), Vector2.Zero, Ease.OutCubic);
            else if (trigger == close)
                Slide(Vector2.Zero, SideOf(closeAnimation), Ease.InCubic);
        };
    }

    void Slide(Vector2 from, Vector2 to, Ease ease)
    {
        var rect = _card ?? (RectTransform)Transform;
        _rest ??= rect.AnchoredPosition;
        var group = _card == null ? null : Object.GetOrCreate<CanvasGroup>();
        Tweens.KillAll(this);
        Tweens.Float(0, 1, Seconds, part =>
            {
                rect.AnchoredPosition = _rest.Value + Vector2.Lerp(from, to, ease.At(part));
                if (group != null)
                    group.Alpha = to == Vector2.Zero ? part : 1 - part;
            })
            .Eased(Ease.Linear).Unscaled().OwnedBy(this)
            .OnCompleted(() =>
            {
                // Moves the window back to its place, because it may be shown without an animation next time.
                rect.AnchoredPosition = _rest.Value;
                group?.Alpha = 1;
                GetComponent<Window>()?.AnimationComplete();
            });
    }

    /// <summary>Returns the offset from which the window slides in, or to which it slides out.</summary>
    Vector2 SideOf(AnimationType side)
    {
        var size = _card == null ? ((RectTransform)Transform).Size : new(CardDistance);
        return side switch
        {
            AnimationType.Top => new(0, size.Y),
            AnimationType.Bottom => new(0, -size.Y),
            AnimationType.Left => new(-size.X, 0),
            _ => new(size.X, 0),
        };
    }
}
