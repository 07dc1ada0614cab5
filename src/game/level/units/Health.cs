// How much a unit, a cover or a piece of clothing can still take, and the bars that show it.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

public struct Health
{
    public float Current;
    public float Max;
    public bool IsImmortal;

    public readonly bool IsAlive => Current > 0;

    public readonly bool IsFull => Current == Max;

    public readonly float Normalize => Current / Max;
}

public struct ImmortalHealthActivator
{
    public float HealthForActivate;
}

public struct HealthView
{
    [NotForScripts] public List<BaseStatBar>? Views;

    /// <summary>A bar may go before the unit, with its window; it is dropped here.</summary>
    readonly List<BaseStatBar> Bars
    {
        get
        {
            Views?.RemoveAll(bar => !bar.IsAlive());
            return Views ?? [];
        }
    }

    [NotForScripts]
    public void AddView(BaseStatBar? view)
    {
        if (view.IsAlive())
            (Views ??= []).Add(view);
    }

    /// <summary>The bar over the unit, where it has one.</summary>
    [NotForScripts]
    public readonly StatBar? GetHPBar() => Bars.OfType<StatBar>().FirstOrDefault();

    public readonly void Set(int value)
    {
        foreach (var bar in Bars)
            bar.SetValue(value);
    }

    public readonly void SetBack(float value)
    {
        foreach (var bar in Bars)
            bar.SetBack(value);
    }

    public readonly void HitBack()
    {
        foreach (var bar in Bars)
            bar.HitBack();
    }

    public readonly void Show()
    {
        foreach (var bar in Bars)
            bar.Show();
    }

    public readonly void Hide()
    {
        foreach (var bar in Bars)
            bar.Hide();
    }
}

/// <summary>Moves and scales the bar of an object that is not of the usual size.</summary>
[AuthoredRecord]
public struct HealthBarOffsets
{
    [Authored] public Vector3 Position, Scale;
}
