namespace Korvel.Vosk.Core;

/// <summary>One of the states that the player can choose with a <see cref="SliderControl"/>.</summary>
public sealed class SliderItem : Component, IPointerTarget
{
    Image _activeImage = null!, _inactiveImage = null!;

    public event Action<SliderItem>? OnClick;

    public bool IsActive => _activeImage.Object.ActiveInScene;

    public Sprite? ActiveSprite => _activeImage.Sprite;

    public void SetActiveState(bool isActive)
    {
        _activeImage.Object.SetActive(isActive);
        _inactiveImage.Object.SetActive(!isActive);
    }

    public void SetSpritesForStates(Sprite? active, Sprite? inactive) => (_activeImage.Sprite, _inactiveImage.Sprite) = (active, inactive);

    public void OnPress(Vector2 pixel) => OnClick?.Invoke(this);

    protected override void OnCreated()
    {
        _activeImage = Object.GetChild<Image>("ActiveItemImg");
        _inactiveImage = Object.GetChild<Image>("InactiveItemImg");
    }

    protected override void OnFirstRun() => SetActiveState(false);
}

/// <summary>The handle of a <see cref="SliderControl"/>. It shows the icon of the state that the player has chosen.</summary>
public sealed class SliderHandle : Component
{
    Image _image = null!;

    public bool HandleIsPressed { get; set; }

    public bool IsShowing => Object.ActiveSelf;

    public void SetShowState(bool isShown) => Object.SetActive(isShown);

    public void SetHandleSprite(Sprite? sprite) => _image.Sprite = sprite;

    protected override void OnCreated() => _image = Object.GetChild<Image>("BehaviourIcon");

    protected override void OnDisabled() => HandleIsPressed = false;
}

public sealed class CustomSlider : Slider
{
    public SliderHandle Handle => Object.GetChild<SliderHandle>("Handle Slide Area/Handle");

    public override void OnPress(Vector2 pixel)
    {
        base.OnPress(pixel);
        Handle.HandleIsPressed = true;
    }

    public override void OnRelease(Vector2 pixel) => Handle.HandleIsPressed = false;
}
