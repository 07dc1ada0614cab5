namespace Korvel.Vosk;

/// <summary>A slider with up to three positions. Add listeners after showing the window, because showing removes all listeners.</summary>
public sealed class SliderControlWindow : ParameterWindow<IReadOnlyList<uint>>
{
    SliderControl _control = null!;

    public event Action<uint>? OnButtonClick;

    public override int ZOrder => 4;

    /// <summary>Does nothing: the slider moves by itself when the player chooses a position.</summary>
    public void SyncControlView() { }

    protected override void OnInit() => _control = Object.GetChild<SliderControl>("View/SliderControl");

    protected override void OnShow(IReadOnlyList<uint> states)
    {
        OnButtonClick = null;
        _control.SetControlStates(states);
        _control.OnSelectedState -= Choose;
        _control.OnSelectedState += Choose;
    }

    protected override void OnHidden() => _control.OnSelectedState -= Choose;

    void Choose(uint state) => OnButtonClick?.Invoke(state);
}
