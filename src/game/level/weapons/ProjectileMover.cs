using quill;

namespace Korvel.Vosk;

/// <summary>Moves a projectile straight on. When the projectile hits an object, scripts get an event and decide what happens.</summary>
public sealed class ProjectileMover : Component
{
    Vector3 _force, _delta;
    RaySensor? _sensor;

    RaySensor Sensor => _sensor ??= GetComponent<RaySensor>()!;

    /// <summary>Sets the velocity, in metres per second.</summary>
    public void SetForce(Vector3 value)
    {
        _force = value;
        Look();
    }

    /// <summary>A reused projectile does not move until SetForce is called.</summary>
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
