namespace Korvel.Vosk;

/// <summary>Makes a chest jump once for each item, and reports when the item should appear.</summary>
public sealed class ChestOpenAnimationEvents : Component
{
    const float JumpSeconds = 0.25f, Jump = 0.16f, GoneSeconds = 0.2f;

    public event Action? OnShowNextItemEvent;

    public void OpenNext()
    {
        Transform.LocalScale = Vector3.One;
        Tweens.KillAll(this);
        Tweens.PunchScale(Transform, Jump, JumpSeconds * 2, 3).OwnedBy(this);
        Tweens.Later(JumpSeconds, ShowNextItem).OwnedBy(this);
    }

    /// <summary>Shrinks the empty chest until it disappears.</summary>
    public void ChestDisappear()
    {
        Tweens.KillAll(this);
        Tweens.Scale(Transform, Vector3.Zero, GoneSeconds).Eased(Ease.InBack).OwnedBy(this).OnCompleted(() => Object.SetActive(false));
    }

    public void ShowNextItem() => OnShowNextItemEvent?.Invoke();
}
