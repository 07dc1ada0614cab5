namespace Korvel.Engine;

/// <summary>
/// Holds the view like a spring: a shot or a hit pushes it, it swings a little past its place on the way back and stands
/// still again after about the given time.
/// </summary>
sealed class ViewSpring
{
    const float Damping = 0.62f;

    /// <summary>How far a push leads, as a part of its speed divided by the spring's rate.</summary>
    const float Peak = 0.49f;

    /// <summary>Quickness of the spring for a time of one second.</summary>
    const float Rate = 4.5f;

    /// <summary>Speed of the spring in radians a second.</summary>
    float _rate = 30;
    Vector3 _turn, _speed;

    /// <param name="degrees">Up, to the right, and rolled, at the most.</param>
    public void Push(Vector3 degrees, float seconds)
    {
        _rate = Rate / MathF.Max(seconds, 0.02f);
        _speed += degrees * _rate / Peak;
    }

    /// <summary>The view's turn after so many seconds more.</summary>
    public Quaternion Step(float time)
    {
        if (_speed == default && _turn == default)
            return Quaternion.Identity;
        // The exact way of a damped spring: the same at every frame rate.
        float fade = Damping * _rate, swing = _rate * MathF.Sqrt(1 - Damping * Damping), left = MathF.Exp(-fade * time);
        var (sin, cos) = MathF.SinCos(swing * time);
        (_turn, _speed) = (left * (_turn * cos + (_speed + fade * _turn) / swing * sin),
            left * (_speed * cos - (fade * _speed + _rate * _rate * _turn) / swing * sin));
        if (_turn.LengthSquared() < 1e-8f && _speed.LengthSquared() < 1e-4f)
            _turn = _speed = default;
        return Maths.FromEuler(new(-_turn.X, _turn.Y, _turn.Z));
    }
}
