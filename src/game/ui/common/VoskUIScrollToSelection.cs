namespace Korvel.Vosk;

/// <summary>Keeps a chosen element of a list in sight. The list glides there; a touch ends that.</summary>
public sealed class VoskUIScrollToSelection : Component
{
    [Authored] ScrollView? _targetScrollRect;

    SceneObject? _selection, _lastCheckedSelection;

    /// <summary>Sets the element; with none the next choice counts, also when it is the same.</summary>
    public void SetSelection(SceneObject? selection) => (_selection, _lastCheckedSelection) = (selection, null);

    protected override void OnCreated() => _targetScrollRect ??= GetComponent<ScrollView>();

    protected override void OnLateUpdate()
    {
        if (_selection is not { ActiveInScene: true } || ReferenceEquals(_selection, _lastCheckedSelection))
            return;
        _lastCheckedSelection = _selection;
        _targetScrollRect!.Show((RectTransform)_selection.Transform);
    }
}
