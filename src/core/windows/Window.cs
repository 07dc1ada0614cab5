using System.Runtime.ExceptionServices;
using Korvel.Engine.Animation;

namespace Korvel.Vosk.Core;

/// <summary>
/// A screen, a pop-up or a layer of the interface. It shows, hides and closes itself and tells who listens; of other
/// windows it knows nothing. The event "OnShow" is called <see cref="Shown"/>, since OnShow(argument) is what windows override.
/// </summary>
public abstract class Window : Component
{
    static readonly int OpenTrigger = Animator.HashOf("OpenTrigger"), CloseTrigger = Animator.HashOf("CloseTrigger"),
        Animation = Animator.HashOf("Animation");

    bool _isClosed, _isClosing, _animationIsPlaying;
    Animator? _animator;
    WindowAnimationSettings? _animationSettings;
    Action? _animationCompleteCallback;

    public event Action<Window>? OnClose, OnHide, OnAfterClose, Shown;

    /// <summary>Whether the dim background lies under this window.</summary>
    public virtual bool NeedShowBackground => false;

    /// <summary>Order in depth: the lower, the further in front.</summary>
    public virtual int ZOrder => 0;

    public virtual bool CanBeClosedByBackground => false;

    /// <summary>What Escape presses: the button that its template names "Close", unless a window knows better.</summary>
    public virtual Button? ClosingButton => GetComponentsInChildren<Button>().Find(static button => button.Name == "Close" && CanReach(button));

    /// <summary>What Enter and the space bar press: its amber button, as long as there is only one and it costs nothing.</summary>
    public virtual Button? MainButton =>
        GetComponentsInChildren<Button>().FindAll(static button => button.GetComponent<Panel>() is { IsMainButton: true } && CanReach(button)) is [{ Costs: false } button]
            ? button : null;

    public virtual string WindowOpenSfx => "window_open";

    public virtual string WindowCloseSfx => "window_close";

    public void Init()
    {
        _animator = GetComponent<Animator>();
        if (_animator != null)
            _animationSettings = GetComponent<WindowAnimationSettings>()
                ?? throw new Exception("Window with Animator must have WindowAnimationSettings component.");
        OnInit();
    }

    /// <summary>Shows the window. While the close animation plays it is still visible, and goes on to hide.</summary>
    public void Show(bool immediate = false)
    {
        if (IsVisible())
            return;
        SetVisible();
        if (!immediate && _animator != null)
        {
            _animator.SetInteger(Animation, (int)_animationSettings!.OpenAnimation);
            _animator.SetTrigger(OpenTrigger);
        }
        OnShowed();
        Shown?.Invoke(this);
    }

    public void Hide(bool immediate = false)
    {
        if (!IsVisible() || _animationIsPlaying)
            return;
        if (immediate || _animator == null)
        {
            FinishHiding();
            return;
        }
        _animationIsPlaying = true;
        _animationCompleteCallback = () =>
        {
            // Cleared last: whoever hides the window again while it goes must not start another slide.
            try
            {
                FinishHiding();
            }
            finally
            {
                _animationIsPlaying = false;
            }
        };
        SetMouseInteraction(false);
        _animator.SetInteger(Animation, (int)_animationSettings!.CloseAnimation);
        _animator.SetTrigger(CloseTrigger);
    }

    /// <summary>Hides, and in a later frame destroys the window. One that was shown again meanwhile stays until the next call.</summary>
    public void Close()
    {
        if (_isClosed)
            return;
        Hide();
        if (_isClosing)
            return;
        _isClosing = true;
        UI.StartRoutine(CloseOnceHidden());
    }

    /// <summary>Ends a close that is still to be seen, so that the window can be opened anew.</summary>
    public void FinishClose()
    {
        if (!_isClosing || !_animationIsPlaying)
            return;
        AnimationComplete();
        CloseImmediate();
    }

    public void CloseImmediate()
    {
        if (!_isClosed)
            FinishClosing(DestroyNow);
    }

    /// <summary>Seconds of game time; runs when the caller runs it.</summary>
    public IEnumerator CloseWithDelay(float delay)
    {
        yield return new WaitSeconds(delay);
        Close();
    }

    public bool IsVisible() => this.IsAlive() && Object is { ActiveInScene: true };

    public void SetVisible(bool value = true)
    {
        Object.SetActive(value);
        SetMouseInteraction(value);
    }

    public void SetMouseInteraction(bool state) => Object.GetOrCreate<CanvasGroup>().BlocksPointer = state;

    /// <summary>Called at the end of every animation; only that of a close has something pending.</summary>
    public void AnimationComplete()
    {
        var pending = _animationCompleteCallback;
        _animationCompleteCallback = null;
        pending?.Invoke();
    }

    public override string ToString() => $"{Name} ({GetType().FullName})";

    protected virtual void OnInit() { }

    protected virtual void OnShowed() { }

    protected virtual void OnHidden() { }

    protected static bool CanReach(Button button) => Pointer.CanReach((RectTransform)button.Transform);

    void FinishHiding()
    {
        OnHidden();
        SetVisible(false);
        OnHide?.Invoke(this);
    }

    IEnumerator CloseOnceHidden()
    {
        do
            yield return null;
        while (!_isClosed && IsVisible());
        if (!_isClosed)
            FinishClosing(window => Destroy(window));
    }

    void FinishClosing(Action<EngineObject> destroy)
    {
        _isClosed = true;
        Exception? failure = null;
        foreach (var notice in new[] { OnClose, OnAfterClose })
            try
            {
                notice?.Invoke(this);
            }
            catch (Exception raised)
            {
                failure ??= raised;
            }
        destroy(Object);
        if (failure != null)
            ExceptionDispatchInfo.Throw(failure);
    }
}

public abstract class ParameterlessWindow : Window;

/// <summary>A window that says something only once: the player closes it himself, and whatever comes next waits for that.</summary>
public interface INews;

/// <summary>A window that takes nothing from sight, wherever it lies: counters, bubbles, what lets everything through.</summary>
public interface IAside;

/// <summary>Shown again while it is visible, it takes the new arguments and does nothing else.</summary>
public abstract class ParameterWindow<T> : Window
{
    public void Show(T argument, bool immediate = false)
    {
        Show(immediate);
        OnShow(argument);
    }

    protected abstract void OnShow(T argument);
}

public abstract class ParameterWindow<T1, T2> : Window
{
    public void Show(T1 a1, T2 a2, bool immediate = false)
    {
        Show(immediate);
        OnShow(a1, a2);
    }

    protected abstract void OnShow(T1 a1, T2 a2);
}

public abstract class ParameterWindow<T1, T2, T3> : Window
{
    public void Show(T1 a1, T2 a2, T3 a3, bool immediate = false)
    {
        Show(immediate);
        OnShow(a1, a2, a3);
    }

    protected abstract void OnShow(T1 a1, T2 a2, T3 a3);
}
