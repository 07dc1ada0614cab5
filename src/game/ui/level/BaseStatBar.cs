namespace Korvel.Vosk;

/// <summary>Shows the health of a unit: a bar over its head, or the player's own display.</summary>
public abstract class BaseStatBar : Component
{
    public abstract void SetVisibleState(bool state);

    public abstract void SetValues(float current, float max);

    /// <summary>Shows the current health, in points.</summary>
    public abstract void SetValue(float value);

    public abstract void SetBack(float value);

    public abstract void Show();

    public abstract void Hide();

    public abstract void HitBack();

    public abstract void SetScale(float argsScale);
}
