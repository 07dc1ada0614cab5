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

    float _end;

    /// <summary>"Head", "Chest" and "Hips" are always among them.</summary>
    [Authored] public List<HitPoint> Points = [];

    /// <summary>The body gives way to hits; the dead do not.</summary>
    public bool IsFullBodyOn { get; set; } = true;

    public bool InProgress => Clock.Time < _end;

    public HitPoint? Find(Collider? collider) => collider.IsAlive() ? Points.Find(point => ReferenceEquals(point.Collider, collider)) : null;

    public HitPoint? Find(string name) => Points.Find(point => point.Name == name);

    public void Hit(Collider? collider, Vector3 direction, Vector3 point)
    {
        if (IsFullBodyOn)
            _end = Clock.Time + Seconds;
    }
}
