// Parts of a window that follow a number which something else counts.
namespace Korvel.Vosk;

public enum Comparison
{
    LESS = 0,
    MORE = 1,
    EQUAL = 2,
}

/// <summary>Shows its object for some values and hides it for the others.</summary>
public sealed class ValueActivator : Component
{
    [Authored] float _requireValue;
    [Authored] Comparison _comparison;

    public void SetValue(float v) => Object.SetActive(ValueCompare(v));

    bool ValueCompare(float v) => _comparison switch
    {
        Comparison.LESS => v < _requireValue,
        Comparison.MORE => _requireValue < v,
        Comparison.EQUAL => MathF.Abs(v - _requireValue) < float.Epsilon,
        _ => false,
    };
}

/// <summary>Hands a value on along a curve.</summary>
public sealed class ValueEvaluator : Component
{
    [Authored] Curve _curve = Curve.Linear;

    public Signal<float> OnValueChange { get; } = new();

    public void SetValue(float v) => OnValueChange.Raise(_curve.Evaluate(v));
}
