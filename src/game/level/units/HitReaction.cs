// Where a body can be hit: colliders with the names that hit and death packs use.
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

    /// <summary>"Head", "Chest" and "Hips" are always among them.</summary>
    [Authored] public List<HitPoint> Points = [];

    /// <summary>The body gives way to hits; the dead do not.</summary>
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
