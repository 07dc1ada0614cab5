namespace Korvel.Vosk.Core;

public sealed class UiEffectPulse : Component
{
    [Authored] public float scaleSize, scaleTime, scaleDelay;
    [Authored] public Ease easing = Ease.Linear;

    protected override void OnFirstRun() => new Sequence().Pause(scaleDelay)
        .Append(Tweens.Scale(Transform, new(scaleSize), scaleTime / 2).Eased(easing))
        .Append(Tweens.Scale(Transform, Vector3.One, scaleTime / 2).Eased(easing))
        .OwnedBy(this).Tween.OnCompleted(OnFirstRun);

    protected override void OnDestroyed() => Tweens.KillAll(this);
}

public sealed class UiEffectRotate : Component
{
    [Authored] public float loopTime, loopDelay;
    [Authored] public Ease easing = Ease.Linear;

    protected override void OnFirstRun() => new Sequence().Pause(loopDelay)
        .Append(Tweens.Float(0, 360, loopTime, angle => Transform.LocalEuler = new(0, 0, angle)).Eased(easing))
        .OwnedBy(this).Tween.OnCompleted(OnFirstRun);

    protected override void OnDestroyed() => Tweens.KillAll(this);
}
