namespace Korvel.Engine;

/// <summary>Shows the chosen one of several texts; a tap opens the list to choose another.</summary>
public sealed class Dropdown : Component, IPointerTarget
{
    /// <summary>Of the chosen text in the open list.</summary>
    const string ChosenShade = "gold";

    readonly List<SceneObject> _entries = [];
    string[] _options = [];
    int _value = -1;

    /// <summary>The label with the chosen text.</summary>
    [Authored] public Label? Caption;

    /// <summary>One entry of the list, with a button and a label. Its parent is the list, which is seen only while it is open.</summary>
    [Authored] public Button Entry = null!;

    /// <summary>A part of the entry that is seen only on the chosen one.</summary>
    [Authored] public SceneObject? Mark;

    /// <summary>Raised whenever the choice changes, also by code.</summary>
    public Signal<int> Changed { get; } = new();

    public IReadOnlyList<string> Options => _options;

    public bool IsOpen => List.ActiveSelf;

    SceneObject List => Entry.Transform.Parent!.Object;

    /// <summary>The index of the chosen one; −1 while there is none.</summary>
    public int Value
    {
        get => _value;
        set
        {
            value = Math.Clamp(value, -1, _options.Length - 1);
            if (value == _value)
                return;
            _value = value;
            ShowValue();
            Changed.Raise(value);
        }
    }

    /// <summary>Chooses one of the new texts without telling anybody.</summary>
    public void SetOptions(IEnumerable<string> options, int value)
    {
        _options = [.. options];
        _value = Math.Clamp(value, -1, _options.Length - 1);
        ShowValue();
        Close();
    }

    public void OnClick()
    {
        if (!IsActiveAndEnabled || !Controls.IsInteractable(Transform))
            return;
        if (IsOpen)
            Close();
        else
            Open();
    }

    public void Close()
    {
        foreach (var entry in _entries)
            Destroy(entry);
        _entries.Clear();
        List.SetActive(false);
    }

    /// <summary>A press anywhere else closes the list, as one on its own element does.</summary>
    protected internal override void OnUpdate()
    {
        if (IsOpen && Pointer.Current.WentDown && !IsPressed())
            Close();
    }

    bool IsPressed()
    {
        var place = Pointer.Current.Position;
        for (Transform? at = Pointer.Find(new(place.X, place.Y))?.Transform; at is not null; at = at.Parent)
            if (ReferenceEquals(at, Transform))
                return true;
        return false;
    }

    protected internal override void OnFirstRun()
    {
        if (_entries.Count == 0)
            Close();
    }

    protected internal override void OnDisabled()
    {
        if (Entry.IsAlive())
            Close();
    }

    void Open()
    {
        Entry.Object.SetActive(false);
        List.SetActive(true);
        for (int i = 0; i < _options.Length; i++)
        {
            int option = i;
            if (Mark.IsAlive())
                Mark.SetActive(i == _value);            // each entry is a copy of what it is now
            var entry = Instantiate(Entry, Entry.Transform.Parent);
            var label = entry.GetComponentInChildren<Label>(inactive: true)!;
            label.Text = _options[i];
            if (i == _value)
                label.Shade = ChosenShade;
            entry.Clicked.Add(() =>
            {
                Close();
                Value = option;
            });
            entry.Object.SetActive(true);
            _entries.Add(entry.Object);
        }
    }

    void ShowValue()
    {
        if (Caption.IsAlive())
            Caption.Text = _value >= 0 ? _options[_value] : "";
    }
}
