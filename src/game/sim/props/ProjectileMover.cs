using Korvel.Vosk.Bindings;
using quill;

namespace Korvel.Vosk;

/// <summary>
/// Flies straight ahead and tells scripts what it is about to hit. It looks one step ahead and takes that step in the next
/// frame; whether it stops is up to the script.
/// </summary>
public sealed class ProjectileMover : Component
{
    const string Hit = "CollisionC_Enter";

    Vector3 _force, _delta;
    RaySensor? _sensor;

    RaySensor Sensor => _sensor ??= GetComponent<RaySensor>() ?? throw new NullReferenceException($"The projectile \"{Name}\" has no {nameof(RaySensor)}");

    /// <summary>Units a second.</summary>
    public void SetForce(Vector3 value)
    {
        _force = value;
        Probe();
    }

    /// <summary>One that is used again stands still until it gets a new force.</summary>
    protected override void OnEnabled() => (_force, _delta) = (default, default);

    protected override void OnUpdate()
    {
        Transform.Position += _delta;
        Probe();
    }

    void Probe()
    {
        _delta = _force * Clock.DeltaTime;
        Sensor.Length = _delta.Length();
        Sensor.Cast();
        for (int i = 0; i < Sensor.Hits.Count; i++)
        {
            var hit = Sensor.Hits[i];
            GameEventsService.MakeEvent(Hit, ValueOf(Transform, "Transform"),
                ValueOf(new CollisionData { Collider = hit.Collider, Point = hit.Point }, "CollisionData"));
        }
    }

    static Val ValueOf(object subject, string type)
    {
        var value = Val.New(G.VM);
        value.SetObj(subject, G.VM.types.ResolveNamedByPath(type) as IType);
        return value;
    }
}
