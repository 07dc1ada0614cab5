namespace Korvel.Engine;

public sealed class Dropdown : Component, IPointerTarget
{
    /// <summary>Color of the chosen text in the open list.</summary>
    const string ChosenShade = "gold";

    readonly List<SceneObject> _entries = [];
    string[] _options = [];
    int _value = -1;

    /// <summary>Shows the chosen text.</summary>
    [Authored] public Label? Caption;

    /// <summary>The template for an entry of the list. Its parent is the list.</summary>
    [Authored] public Button Entry = null!;

    /// <summary>A part of <see cref="Entry"/> that is visible only if the entry is chosen.</summary>
    [Authored] public SceneObject? Mark;

    /// <summary>Raised when the player or code changes the choice.</summary>
    public Signal<int> Changed { get; } = new();

    public IReadOnlyList<string> Options => _options;

    public bool IsOpen => List.ActiveSelf;

    SceneObject List => Entry.Transform.Parent!.Object;

    /// <summary>The index of the chosen text, or −1 if there is none.</summary>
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

    /// <summary>Replaces the texts and chooses one of them, without raising <see cref="Changed"/>.</summary>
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

    /// <summary>Closes the list when the player touches something else.</summary>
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
                Mark.SetActive(i == _value);            // changes the template, which the next line copies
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
