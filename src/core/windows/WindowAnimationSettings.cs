using Korvel.Engine.Animation;

namespace Korvel.Vosk.Core;

/// <summary>Slides a window in from a side and out to one, when its animator is told to.</summary>
public sealed class WindowAnimationSettings : Component
{
    public enum AnimationType
    {
        Top,
        Bottom,
        Left,
        Right,
    }

    const float Seconds = 0.2f;

    [Authored] AnimationType openAnimation = AnimationType.Bottom, closeAnimation = AnimationType.Bottom;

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
        var rect = (RectTransform)Transform;
        Tweens.KillAll(this);
        Tweens.Float(0, 1, Seconds, part => rect.AnchoredPosition = Vector2.Lerp(from, to, part))
            .Eased(ease).Unscaled().OwnedBy(this)
            .OnCompleted(() => GetComponent<Window>()?.AnimationComplete());
    }

    Vector2 SideOf(AnimationType side)
    {
        var size = ((RectTransform)Transform).Size;
        return side switch
        {
            AnimationType.Top => new(0, size.Y),
            AnimationType.Bottom => new(0, -size.Y),
            AnimationType.Left => new(-size.X, 0),
            _ => new(size.X, 0),
        };
    }
}
