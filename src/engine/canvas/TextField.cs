namespace Korvel.Engine;

public sealed class TextField : Component, IPointerTarget
{
    const float Blink = 0.53f;

    string _text = "";
    int _caret;
    double _movedAt;
    bool _wasTouched;

    [Authored] public Label Label = null!;

    [Authored] public RectTransform? Caret;

    [Authored] public int MostLetters = 200;

    /// <summary>Raised when the player or code changes the text.</summary>
    public Signal<string> Changed { get; } = new();

    public bool HasFocus => ReferenceEquals(Keyboard.Current.Field, this);

    public string Text
    {
        get => _text;
        set
        {
            value = value.Length > MostLetters ? value[..MostLetters] : value;
            bool changed = value != _text;
            (_text, _caret) = (value, value.Length);
            Show();
            if (changed)
                Changed.Raise(value);
        }
    }

    /// <summary>Lets the player type without tapping the field first.</summary>
    public void TakeKeyboard()
    {
        Keyboard.Current.Field = this;
        Show();
    }

    public void OnPress(Vector2 pixel)
    {
        if (!IsActiveAndEnabled || !Controls.IsInteractable(Transform) || GetComponentInParent<Canvas>() is not { } canvas)
            return;
        TakeKeyboard();
        _wasTouched = true;
        _caret = Label.LetterAt(canvas.FromScreen(pixel));
        Show();
    }

    /// <summary>Handles a typed letter, backspace or Enter.</summary>
    internal void Type(char letter)
    {
        if (letter == '\b' && _caret > 0)
            Change(_text.Remove(_caret - 1, 1), _caret - 1);
        else if (letter is '\r' or '\n')
            Leave();
        else if (!char.IsControl(letter) && _text.Length < MostLetters)
            Change(_text.Insert(_caret, letter.ToString()), _caret + 1);
    }

    protected internal override void OnEnabled()
    {
        Label.HasMarks = false;
        Show();
    }

    protected internal override void OnUpdate()
    {
        if (Pointer.Current.WentDown && !_wasTouched && HasFocus)
            Leave();
        _wasTouched = false;
        if (Caret.IsAlive())
            Caret.Object.SetActive(HasFocus && (Host.Current.Clock.UnscaledTime - _movedAt) % (2 * Blink) < Blink);
    }

    protected internal override void OnDisabled()
    {
        if (HasFocus)
            Leave();
    }

    void Leave()
    {
        Keyboard.Current.Field = null;
        if (Caret.IsAlive())
            Caret.Object.SetActive(false);
    }

    void Change(string text, int caret)
    {
        (_text, _caret) = (text, caret);
        Show();
        Changed.Raise(text);
    }

    void Show()
    {
        Label.Text = _text;
        _movedAt = Host.Current.Clock.UnscaledTime;
        if (Caret.IsAlive())
            Caret.Position = Label.PositionOf(_caret);
    }
}
