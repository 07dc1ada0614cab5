namespace Korvel.Vosk;

/// <summary>Opens the information about a location. The button pulses until the player taps it for the first time.</summary>
public sealed class MapInfoButton : Component
{
    [Authored] SceneObject _dot = null!;
    [Authored] Button _button = null!;

    Tween? _pulsing;

    public void SetCallback(Action callback) => _button.Clicked.Add(callback);

    protected override void OnCreated()
    {
        bool isNew = !Save.Tutorial.LocationDescription;
        _dot.SetActive(isNew);
        if (!isNew)
            return;
        _pulsing = Tweens.Scale(_button.Transform, new(1.1f), 0.6f).Eased(Ease.Linear).Looped(backAndForth: true).OwnedBy(this);
        _button.Clicked.Add(() =>
        {
            Save.Tutorial.LocationDescription = true;
            _dot.SetActive(false);
            _pulsing?.Kill();
            _button.Transform.LocalScale = Vector3.One;
        });
    }
}
