namespace Korvel.Engine;

/// <summary>
/// Changes the colors of the whole world while its object is active, as when the player falls; the interface keeps its own.
/// </summary>
public sealed class ColorGrade : Component
{
    float _time;

    /// <summary>How much is left of the colors: 0 is gray.</summary>
    [Authored] public float Saturation = 1;

    /// <summary>Lies over everything, as strong as it is opaque.</summary>
    [Authored] public Color Veil = new(1, 1, 1, 0);

    /// <summary>Seconds in which it comes, stays and goes. Without the last it stays until its object is gone.</summary>
    [Authored] public float Comes = 0.1f, Stays, Goes;

    /// <summary>It neither hurries nor slows down with the world.</summary>
    [Authored] public bool IgnoresTimeScale;

    /// <summary>How strongly the grade acts now, from 0 to 1.</summary>
    public float Strength => _time < Comes ? _time / Comes : Goes <= 0 ? 1 : Maths.Clamp01(1 - (_time - Comes - Stays) / Goes);

    protected internal override void OnEnabled()
    {
        _time = 0;
        Host.Current.Store<ColorGrades>().All.Add(this);
    }

    protected internal override void OnDisabled() => Host.Current.Store<ColorGrades>().All.Remove(this);

    protected internal override void OnUpdate() => _time += IgnoresTimeScale ? Clock.UnscaledDeltaTime : Clock.DeltaTime;
}

/// <summary>The grades at work.</summary>
public sealed class ColorGrades
{
    internal List<ColorGrade> All { get; } = [];

    /// <summary>What they make of the colors together: how much is left of them, and the strongest veil.</summary>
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
