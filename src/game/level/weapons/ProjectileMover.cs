using quill;

namespace Korvel.Vosk;

/// <summary>
/// Flies straight on, a step a frame, and tells scripts what the next step would hit. They decide what becomes of it: nothing
/// stops here by itself.
/// </summary>
public sealed class ProjectileMover : Component
{
    Vector3 _force, _delta;
    RaySensor? _sensor;

    RaySensor Sensor => _sensor ??= GetComponent<RaySensor>()!;

    /// <summary>Sets the velocity in meters a second.</summary>
    public void SetForce(Vector3 value)
    {
        _force = value;
        Look();
    }

    /// <summary>One that is used again stands still until it gets a new force.</summary>
    protected override void OnEnabled() => (_force, _delta) = (default, default);

    protected override void OnUpdate()
    {
        Transform.Position += _delta;
        Look();
    }

    void Look()
    {
        _delta = _force * Clock.DeltaTime;
        Sensor.Length = _delta.Length();
        Sensor.Cast();
        for (int i = 0; i < Sensor.Hits.Count; i++)
            GameEventsService.MakeEvent("CollisionC_Enter", Value(Transform, "Transform"),
                Value(new CollisionData { Collider = Sensor.Hits[i].Collider, Point = Sensor.Hits[i].Point }, "CollisionData"));

        static Val Value(object content, string type) => Val.NewObj(G.VM, content, (IType)G.VM.types.ResolveNamedByPath(type)!);
    }
}
