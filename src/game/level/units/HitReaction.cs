// The parts of a body that can be hit. The design data refers to them by name.
namespace Korvel.Vosk;

[AuthoredRecord]
public sealed class HitPoint
{
    [Authored] public string Name = "";
    [Authored] public Collider? Collider;
}

public sealed class HitReaction : Component
{
    const float Seconds = 0.35f;

    double _end;

    /// <summary>Must contain "Head", "Chest" and "Hips".</summary>
    [Authored] public List<HitPoint> Points = [];

    /// <summary>Whether hits move the body. False after death.</summary>
    public bool IsFullBodyOn { get; set; } = true;

    public bool InProgress => Clock.Time < _end;

    public HitPoint? Find(Collider? collider)
    {
        if (collider.IsAlive())
            foreach (var point in Points)
                if (ReferenceEquals(point.Collider, collider))
                    return point;
        return null;
    }

    public HitPoint? Find(string name)
    {
        foreach (var point in Points)
            if (point.Name == name)
                return point;
        return null;
    }

    public void Hit()
    {
        if (IsFullBodyOn)
            _end = Clock.Time + Seconds;
    }
}
