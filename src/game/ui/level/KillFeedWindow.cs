namespace Korvel.Vosk;

/// <summary>Shows short messages about what happens in the fight.</summary>
public sealed class KillFeedWindow : ParameterlessWindow
{
    [Authored] public KillFeedBlock KillFeedBlock { get; private set; } = null!;

    public override int ZOrder => -3;
}

/// <summary>A list of messages that disappear after a while.</summary>
public sealed class KillFeedBlock : Component
{
    const float Stay = 2;

    readonly List<KillFeedView> _cachedView = [];

    [Authored] int _maxItems = 4;

    /// <summary>Not used: to show a bonus, pass a <see cref="KillFeedBonusView"/> to <see cref="Create"/>.</summary>
    public void CreateBonus(string term, int value) { }

    /// <param name="view">A view from an object pool. The view returns to the pool when it closes.</param>
    public void Create(KillFeedView view)
    {
        view.Object.SetParent(Transform);
        view.Transform.RestoreLocalSettingsToDefault();
        GetComponent<LayoutGroup>()?.Arrange();   // because the line above has reset the message's position
        view.StartRoutine(CloseLater(view));
        _cachedView.Add(view);
        while (_cachedView.Count > _maxItems)
            CloseFirst();
    }

    public void ClearItems()
    {
        while (_cachedView.Count > 0)
            CloseFirst();
    }

    void CloseFirst()
    {
        var view = _cachedView[0];
        _cachedView.RemoveAt(0);
        view.OrNull()?.Close();
    }

    IEnumerator CloseLater(KillFeedView view)
    {
        yield return new WaitSeconds(Stay);
        _cachedView.Remove(view);
        view.Close();
    }
}

public class KillFeedView : Component
{
    const float Leave = 0.5f;

    [Authored] CanvasGroup _group = null!;
    [Authored] protected Label _title = null!;

    public bool IsClosing { get; private set; }

    public void SetText(string text) => _title.Text = text;

    /// <summary>Fades the message out. Then its view returns to the pool.</summary>
    public void Close()
    {
        if (IsClosing)
            return;
        IsClosing = true;
        StopAllRoutines();
        Tweens.Fade(_group, 0, Leave);
        Assets.Release(Object, Leave);
    }

    protected override void OnEnabled() => (IsClosing, _group.Alpha) = (false, 1);
}

/// <summary>A message with an amount of coins that counts up.</summary>
public sealed class KillFeedBonusView : KillFeedView
{
    const float Seconds = 1;

    [Authored] Label _value = null!;

    public void Init(string term, int value)
    {
        SetText(LocalizationHelper.GetTranslationOrTerm(term));
        _value.Object.SetActive(value != 0);
        Tweens.Float(0, value, Seconds, shown => _value.Text = $"+{MathF.Ceiling(shown):0} <sprite=0>").OwnedBy(this);
    }
}
