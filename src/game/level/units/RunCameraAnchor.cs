namespace Korvel.Vosk;

/// <summary>
/// A place behind a running unit that keeps to the course: it looks to where the way ends, and does not swing around with
/// the unit at every corner. While the unit stands, it stands behind it as the template says.
/// </summary>
public sealed class RunCameraAnchor : Component
{
    const float Turning = 140, Near = 1.5f;

    Vector3 _offset;
    Quaternion _tilt, _heading;
    NavAgent? _agent;

    protected override void OnCreated()
    {
        (_offset, _tilt) = (Transform.LocalPosition, Transform.LocalRotation);
        _agent = GetComponentInParent<NavAgent>();
        _heading = Transform.Parent!.Rotation;
    }

    protected override void OnLateUpdate()
    {
        var unit = Transform.Parent!;
        if (_agent is { HasPath: true } agent)
        {
            var way = (agent.Destination - unit.Position).WithY(0);
            if (way.Length() > Near)
                _heading = Maths.RotateToward(_heading, Maths.LookRotation(way), Turning * Clock.DeltaTime);
        }
        else
            _heading = unit.Rotation;
        Transform.Position = unit.Position + Vector3.Transform(_offset, _heading);
        Transform.Rotation = _heading * _tilt;
    }
}
