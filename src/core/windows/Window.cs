using System.Runtime.ExceptionServices;
using Korvel.Engine.Animation;

namespace Korvel.Vosk.Core;

/// <summary>A page, a pop-up or another layer of the interface. Use <see cref="UI"/> to open and close windows.</summary>
public abstract class Window : Component
{
    static readonly int OpenTrigger = Animator.HashOf("OpenTrigger"), CloseTrigger = Animator.HashOf("CloseTrigger"),
        Animation = Animator.HashOf("Animation");

    bool _isClosed, _isClosing, _animationIsPlaying;
    Animator? _animator;
    WindowAnimationSettings? _animationSettings;
    Action? _animationCompleteCallback;

    public event Action<Window>? OnClose, OnHide, OnAfterClose, Shown;

    /// <summary>Whether everything behind this window is darkened.</summary>
    public virtual bool NeedShowBackground => false;

    /// <summary>Order in depth: windows with a lower value are further in front.</summary>
    public virtual int ZOrder => 0;

    public virtual bool CanBeClosedByBackground => false;

    /// <summary>The button that Escape presses, or null.</summary>
    public virtual Button? ClosingButton => GetComponentsInChildren<Button>().Find(static button => button.Name == "Close" && CanReach(button));

    /// <summary>The button that Enter and the space bar press, or null.</summary>
    public virtual Button? MainButton
    {
        get
        {
            var amber = GetComponentsInChildren<Button>().FindAll(static button => button.GetComponent<Panel>() is { IsMainButton: true } && CanReach(button));
            return amber is [{ Costs: false } button] ? button : null;
        }
    }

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

    /// <summary>Shows the window. Does nothing while it is visible or closing.</summary>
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
            // FinishHiding may call Hide again. That does nothing while _animationIsPlaying is true.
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

    /// <summary>Hides the window, and destroys it as soon as it is no longer visible.</summary>
    public virtual void Close()
    {
        if (_isClosed)
            return;
        Hide();
        if (_isClosing)
            return;
        _isClosing = true;
        UI.StartRoutine(CloseOnceHidden());
    }

    /// <summary>Destroys the window at once if its closing animation is running.</summary>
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

    /// <summary>Closes the window after a delay in seconds of game time. The caller has to start this routine.</summary>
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

    /// <summary>Must be called when an animation of the window has ended. After the closing animation, hides the window.</summary>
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

/// <summary>Marks a window that tells the player about something new, such as a reward. Scripts wait until he has closed it.</summary>
public interface INews;

/// <summary>Marks a window, such as a speech bubble, that does not count as covering the windows behind it.</summary>
public interface IAside;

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
