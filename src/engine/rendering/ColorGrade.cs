namespace Korvel.Engine;

/// <summary>Changes the colors of the whole world while it is active, for example after a defeat. The interface keeps its colors.</summary>
public sealed class ColorGrade : Component
{
    float _time;

    /// <summary>1 for normal colors, 0 for black and white.</summary>
    [Authored] public float Saturation = 1;

    /// <summary>A color over the whole world. Its alpha says how strong it is.</summary>
    [Authored] public Color Veil = new(1, 1, 1, 0);

    /// <summary>Seconds to fade in, to stay, and to fade out. If "Goes" is 0, the colors stay changed while the component is active.</summary>
    [Authored] public float Comes = 0.1f, Stays, Goes;

    /// <summary>Whether the colors change as fast in slow motion as at normal speed.</summary>
    [Authored] public bool IgnoresTimeScale;

    /// <summary>0 while the colors are normal, 1 when they are completely changed.</summary>
    public float Strength
    {
        get
        {
            if (_time < Comes)
                return _time / Comes;
            return Goes <= 0 ? 1 : Maths.Clamp01(1 - (_time - Comes - Stays) / Goes);
        }
    }

    protected internal override void OnEnabled()
    {
        _time = 0;
        Host.Current.Store<ColorGrades>().All.Add(this);
    }

    protected internal override void OnDisabled() => Host.Current.Store<ColorGrades>().All.Remove(this);

    protected internal override void OnUpdate() => _time += IgnoresTimeScale ? Clock.UnscaledDeltaTime : Clock.DeltaTime;
}

public sealed class ColorGrades
{
    internal List<ColorGrade> All { get; } = [];

    /// <summary>Combines all color grades: multiplies their saturations, and takes the strongest <see cref="ColorGrade.Veil"/>.</summary>
    public (float Saturation, Color Veil) Sum()
    {
        float saturation = 1;
        var veil = new Color(1, 1, 1, 0);
        foreach (var grade in All)
        {
            saturation *= Maths.Lerp(1, grade.Saturation, grade.Strength);
            if (grade.Veil.A * grade.Strength > veil.A)
                veil = grade.Veil.WithAlpha(grade.Veil.A * grade.Strength);
        }
        return (saturation, veil);
    }
}
