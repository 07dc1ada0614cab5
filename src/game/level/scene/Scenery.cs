// Moves objects in the background of levels and on the map.
namespace Korvel.Vosk;

/// <summary>Moves its object around an ellipse, facing forwards.</summary>
public sealed class Circling : Component
{
    [Authored] Vector2 _radius = new(3, 2);
    [Authored] float _seconds = 10;

    Vector3 _middle;

    protected override void OnCreated() => _middle = Transform.LocalPosition;

    protected override void OnUpdate()
    {
        float angle = (float)(Clock.Time / _seconds % 1) * 2 * MathF.PI;
        Transform.LocalPosition = _middle + new Vector3(MathF.Cos(angle) * _radius.X, 0, MathF.Sin(angle) * _radius.Y);
        Transform.LocalRotation = Maths.LookRotation(new(-MathF.Sin(angle) * _radius.X, 0, MathF.Cos(angle) * _radius.Y));
    }
}

/// <summary>Moves its object slowly back and forth.</summary>
public sealed class Floating : Component
{
    [Authored] Vector3 _way = new(0, 0.06f, 0);
    [Authored] float _seconds = 11;

    Vector3 _middle;

    protected override void OnCreated() => _middle = Transform.LocalPosition;

    protected override void OnUpdate() => Transform.LocalPosition = _middle + _way * MathF.Sin((float)(Clock.Time / _seconds % 1) * 2 * MathF.PI);
}

/// <summary>Swings its object around the point at which it hangs.</summary>
public sealed class Swinging : Component
{
    /// <summary>How far the object swings to each side, in degrees around each axis.</summary>
    [Authored] Vector3 _degrees = new(0, 0, 2);
    [Authored] float _seconds = 6;

    Quaternion _rest;

    protected override void OnCreated() => _rest = Transform.LocalRotation;

    protected override void OnUpdate() =>
        Transform.LocalRotation = _rest * Maths.FromEuler(_degrees * MathF.Sin((float)(Clock.Time / _seconds % 1) * 2 * MathF.PI));
}
