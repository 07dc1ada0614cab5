// Functions that move, turn, scale or fade objects, and wait until this is done.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class TweenNatives
{
    const string Paint = "_BaseColor";

    /// <summary>Moves an object to a target, which may move in the meantime.</summary>
    public static Coroutine DoMoveTFM(VM vm, Transform tfm, Transform? tfm_target, float ttl, Vector3 offset = default, Ease easing = Ease.Unset)
    {
        var start = tfm.Position;
        var wait = CoroutinePool.New<TweenWait>(vm);
        if (!tfm_target.IsAlive())
            return wait;
        Tween? tween = null;
        tween = Tweens.Float(0, 1, ttl, share =>
        {
            if (tfm_target.IsAlive())
                tfm.Position = start + (tfm_target.Position + offset - start) * Math.Clamp(share, 0, 1);
            else
                tween?.Kill();
        });
        return wait.For(tween.Eased(easing).OwnedBy(tfm));
    }

    public static Coroutine DoMove(VM vm, Transform tfm, Vector3 pos, float ttl, Ease easing = Ease.Unset) =>
        Play(vm, Existing(tfm), easing, Tweens.Move(tfm, pos, ttl));

    public static Coroutine DoMoveLocal(VM vm, Transform tfm, Vector3 pos, float ttl, Ease easing = Ease.Unset) =>
        Play(vm, Existing(tfm), easing, Tweens.MoveLocal(tfm, pos, ttl));

    public static Coroutine DoLookAt(VM vm, Transform tfm, Vector3 pos, float ttl, Ease easing = Ease.Unset) =>
        Play(vm, tfm, easing, Tweens.Rotate(tfm, Maths.LookRotation(pos - tfm.Position), ttl));

    public static Coroutine DoScale(VM vm, Transform? tfm, Vector3 scale, float ttl, Ease easing = Ease.Unset) =>
        tfm.IsAlive() ? Play(vm, tfm, easing, Tweens.Scale(tfm, scale, ttl)) : CoroutinePool.New<TweenWait>(vm);

    /// <summary>Moves an object by an offset. Several such movements can run at the same time.</summary>
    public static Coroutine DoBlendableMoveBy(VM vm, Transform tfm, Vector3 offset, float ttl, Ease easing = Ease.Unset)
    {
        float done = 0;
        return Play(vm, Existing(tfm), easing, Tweens.Float(0, 1, ttl, share =>
        {
            tfm.Position += offset * (share - done);
            done = share;
        }));
    }

    public static Coroutine Dissolve(VM vm, Entity agent, float time = 1)
    {
        var wait = CoroutinePool.New<TweenWait>(vm);
        foreach (var renderer in agent.Get<ecs.TRS>().tfm!.GetComponentsInChildren<Renderer>())
            foreach (var material in renderer.Materials)
                wait.For(FadeOut(material, time).OwnedBy(renderer));
        return wait;
    }

    static Tween FadeOut(Material material, float time) =>
        Tweens.Float(() => material.GetColor(Paint).A, alpha => material.SetColor(Paint, material.GetColor(Paint).WithAlpha(alpha)), 0, time);

    /// <summary>Throws if there is no object. Otherwise, the error would come later, without the script's stack trace.</summary>
    static Transform Existing(Transform? tfm) => tfm ?? throw new NullReferenceException("There is no object to move");

    static TweenWait Play(VM vm, Transform subject, Ease easing, Tween tween) =>
        CoroutinePool.New<TweenWait>(vm).For(tween.Eased(easing).OwnedBy(subject));
}
