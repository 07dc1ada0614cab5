namespace Korvel.Vosk;

/// <summary>A marker over an object or a unit that the player should notice.</summary>
[ScriptType]
public sealed class UIFollowItem : Component
{
    [Authored] Image _icon = null!;
    [Authored] Label _clueText = null!;

    UpdatedAnchorToTarget Follower => GetComponent<UpdatedAnchorToTarget>()!;

    public void SetTarget(Transform? trs) => Follower.SetTarget(trs, needUpdate: true);

    public void SetWorldLocalOffset(Vector3 offset) => Follower.SetWorldLocalOffset(offset);

    public void SetWorldOffset(Vector3 offset) => Follower.SetWorldOffset(offset);

    public void SetClueTerm(string term) => _clueText.Text = LocalizationHelper.GetTranslation(term) ?? "";

    public void SetClueActive(bool isActive) => _clueText.Object.SetActive(isActive);

    protected override void OnCreated() => Tweens.MoveAnchored(_icon.Rect, _icon.Rect.AnchoredPosition with { Y = -22 }, 0.6f)
        .Looped(backAndForth: true).OwnedBy(this);

    /// <summary>Keeps this marker away from buttons and from the goals at the top of the screen. Hides it while the name of a new stage is shown.</summary>
    protected override void OnLateUpdate()
    {
        const float edge = 20;
        var goals = UI.GetWindow<GoalsWindow>();
        bool hasBoss = goals is { HasBoss: true };
        // Height of the list of goals and the boss's health bar at the top of the screen, in canvas units.
        float bars = (Canvas.IsWide, hasBoss) switch
        {
            (true, false) => 180,
            (true, true) => 225,
            (false, false) => 260,
            (false, true) => 365,
        };
        var rect = (RectTransform)Transform;
        float limit = UI.Canvas.Size.Y / 2 - bars;
        bool isAiming = UI.GetWindow<PointAimWindow>() is { IsAiming: true }, isTooHigh = rect.AnchoredPosition.Y > limit;
        Object.GetOrCreate<CanvasGroup>().Alpha = isAiming && isTooHigh ? 0 : 1 - (goals?.StageOpacity ?? 0);
        if (isTooHigh)
            rect.AnchoredPosition = rect.AnchoredPosition with { Y = limit };
        if (UI.GetWindow<BoostersWindow>() is { } buttons && !isAiming)
            KeepOff(buttons, rect);
        float room = MathF.Max(0, (UI.Canvas.Size.X - _clueText.Written.X) / 2 - edge), x = rect.AnchoredPosition.X;
        _clueText.Rect.AnchoredPosition = _clueText.Rect.AnchoredPosition with { X = Math.Clamp(x, -room, room) - x };
    }

    void KeepOff(BoostersWindow buttons, RectTransform rect)
    {
        const float low = 43, high = 80;
        float half = MathF.Max(_icon.Rect.Width, _clueText.Written.X) / 2;
        var at = rect.AnchoredPosition;
        rect.AnchoredPosition += buttons.FindWayBeside(new(at.X - half, at.Y - low, 2 * half, low + high));
    }
}

/// <summary>Contains every <see cref="UIFollowItem"/> of a level.</summary>
[ScriptType]
public sealed class TransformContainerWindow : ParameterlessWindow
{
    readonly List<Transform> _objects = [];

    public Transform View => Transform.GetChild(0);

    public Transform AddTransform(Transform added)
    {
        added.SetParent(View);
        added.RestoreLocalSettingsToDefault();
        _objects.Add(added);
        return added;
    }

    public void RemoveTransform(Transform removed)
    {
        if (_objects.Remove(removed))
            Destroy(removed.Object);
    }
}
