using InterstitialRemotes;
using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

/// <summary>The pages of the main menu, and the buttons that open them.</summary>
public sealed class MainWindowMenu : Component
{
    [Authored] PageView _screensScroll = null!;
    [Authored] MainWindowMenuButton[] _buttons = [];

    public event Action<int>? OnScreenChanged, OnClickLockedButton;

    public IReadOnlyList<MainWindowMenuButton> Buttons => _buttons;

    public void Init()
    {
        for (int i = 0; i < _buttons.Length; i++)
        {
            int index = i;
            _buttons[i].Init();
            _buttons[i].SetOnClickAction(() => Click(index));
        }
        _screensScroll.Changed.Add(page =>
        {
            SetActiveButton(page);
            OnScreenChanged?.Invoke(page);
        });
    }

    public void SetActiveScreen(int index)
    {
        if (index == _screensScroll.Page)
            return;
        Vibration.VibrateMedium();
        _screensScroll.GoTo(index);
    }

    public int GetActiveScreen() => _screensScroll.Page;

    public void SetActiveButton(int index)
    {
        int before = Array.FindIndex(_buttons, static button => button.IsSelected);
        for (int i = 0; i < _buttons.Length; i++)
            _buttons[i].SetSelected(i == index);
        if (before >= 0 && before != index)
            _buttons[index].SlideFrame(from: _buttons[before]);
    }

    public void SetUnlockState(int index, bool isUnlocked) => _buttons[index].SetLocked(!isUnlocked);

    public void SetAvailability(int index, bool state)
    {
        if (_buttons.HasIndex(index))
            _buttons[index].SetAvailable(state);
    }

    public Transform GetMenuButtonTransform(int idx) => _buttons.HasIndex(idx) ? _buttons[idx].Transform
        : throw new IndexOutOfRangeException($"Try get menu button with index {idx}. Buttons count {_buttons.Length}");

    void Click(int index)
    {
        if (_buttons[index].IsLocked)
        {
            OnClickLockedButton?.Invoke(index);
            return;
        }
        if (InterstitialPlacements.Get().MenuButtons)
            Ads.ShowInterstitialWindow("MenuButtons");
        SetActiveScreen(index);
    }
}

public sealed class MainWindowMenuButton : Component
{
    [Authored] Graphic _icon = null!;
    [Authored] Label _text = null!, _lockedText = null!;

    /// <summary>Text of the mark that shows something new. Null if the mark has no text.</summary>
    [Authored] Label? _notifyText;
    [Authored] SceneObject _focusTab = null!, _locked = null!, _notify = null!;
    [Authored] Color _defaultIconColor = Color.White, _defaultTextColor = Color.White, _activeIconColor = Color.White, _activeTextColor = Color.White;

    const float Jump = 1.18f, JumpSeconds = 0.09f, SlideSeconds = 0.18f;

    Action? _clickAction;
    Tween? _slide;

    public bool IsSelected => _focusTab.ActiveSelf;

    public bool IsLocked { get; private set; }

    public void Init()
    {
        GetComponent<Button>()!.Clicked.RemoveAll();
        GetComponent<Button>()!.Clicked.Add(() => _clickAction?.Invoke());
        SetSelected(false);
        SetLocked(false);
        SetAvailable(false);
    }

    public void SetOnClickAction(Action action) => _clickAction = action;

    /// <summary>Highlights the button while its page is open.</summary>
    public void SetSelected(bool selected)
    {
        if (selected && !_focusTab.ActiveSelf)
            new Sequence().OwnedBy(this)
                .Append(Tweens.Scale(_icon.Transform, new(Jump), JumpSeconds))
                .Append(Tweens.Scale(_icon.Transform, Vector3.One, JumpSeconds));
        _icon.Color = selected ? _activeIconColor : _defaultIconColor;
        _text.Color = selected ? _activeTextColor : _defaultTextColor;
        _focusTab.SetActive(selected);
    }

    /// <summary>Slides the highlight from another button to this button.</summary>
    public void SlideFrame(MainWindowMenuButton from)
    {
        var frame = (RectTransform)_focusTab.Transform;
        _slide?.Kill();
        float distance = from.Transform.Position.X - Transform.Position.X;
        _slide = Tweens.Float(distance, 0, SlideSeconds, x => frame.AnchoredPosition = frame.AnchoredPosition with { X = x })
            .Eased(Ease.OutCubic).Unscaled().OwnedBy(this);
    }

    public void SetLocked(bool locked)
    {
        IsLocked = locked;
        _locked.SetActive(locked);
        _icon.Object.SetActive(!locked);
    }

    public void SetLockText(string text) => _lockedText.Text = text;

    public void SetAvailable(bool state) => _notify.SetActive(state);

    public void SetAvailableText(string text) => _notifyText.OrNull()?.Text = text;
}
