namespace Korvel.Vosk;

public static class TweeningExtensions
{
    public static Tween DoTMPCounter(this Label text, int startValue, int endValue, float duration, string postfix)
    {
        Write(startValue);
        return Tweens.Float(0, 1, duration, part => Write((int)Math.Round(startValue + ((long)endValue - startValue) * (double)part))).OwnedBy(text);

        void Write(int value) => text.Text = $"{value}{postfix}";
    }

    public static Tween DoAlpha(this Image image, float endValue, float duration) => Tweens.Fade(image, endValue, duration);

    /// <summary>Moves an object to a point beside a target. The target may move, too.</summary>
    public static Tween DOMoveInTargetLocalSpace(this Transform transform, Transform target, Vector3 endOffset, float duration) =>
        Tweens.Vector(() => transform.Position - target.Position, offset => transform.Position = target.Position + offset, endOffset, duration).OwnedBy(transform);
}
