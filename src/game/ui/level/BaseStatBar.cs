namespace Korvel.Vosk;

/// <summary>Base class of the health bars of units and of the player's health display.</summary>
public abstract class BaseStatBar : Component
{
    public abstract void SetVisibleState(bool state);

    public abstract void SetValues(float current, float max);

    /// <param name="value">Health in points, not as a share.</param>
    public abstract void SetValue(float value);

    public abstract void SetBack(float value);

    public abstract void Show();

    public abstract void Hide();

    public abstract void HitBack();

    public abstract void SetScale(float argsScale);
}
