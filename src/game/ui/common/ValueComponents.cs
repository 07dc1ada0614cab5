// Components that react to a number, for example by showing or hiding their object.
namespace Korvel.Vosk;

public enum Comparison
{
    LESS = 0,
    MORE = 1,
    EQUAL = 2,
}

/// <summary>Shows its object only while a number fulfils a condition.</summary>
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

/// <summary>Converts a number with a curve, and reports the result to its listeners.</summary>
public sealed class ValueEvaluator : Component
{
    [Authored] Curve _curve = Curve.Linear;

    public Signal<float> OnValueChange { get; } = new();

    public void SetValue(float v) => OnValueChange.Raise(_curve.Evaluate(v));
}
