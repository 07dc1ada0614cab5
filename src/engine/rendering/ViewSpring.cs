namespace Korvel.Engine;

/// <summary>Makes the camera swing like a spring after a shot or a hit.</summary>
sealed class ViewSpring
{
    const float Damping = 0.62f;

    /// <summary>Calculated from <see cref="Damping"/>, so that <see cref="Push"/> turns the camera by the given degrees.</summary>
    const float Peak = 0.49f;

    /// <summary>The value of <see cref="_rate"/> if the camera should swing for one second.</summary>
    const float Rate = 4.5f;

    /// <summary>How fast the camera swings, in radians per second.</summary>
    float _rate = 30;
    Vector3 _turn, _speed;

    /// <param name="degrees">How far the camera turns up (x) and to the right (y), and how far it tilts (z).</param>
    /// <param name="seconds">Time until the camera rests again.</param>
    public void Push(Vector3 degrees, float seconds)
    {
        _rate = Rate / MathF.Max(seconds, 0.02f);
        _speed += degrees * _rate / Peak;
    }

    /// <summary>Advances the spring by a number of seconds. Returns the rotation to add to that of the camera.</summary>
    public Quaternion Step(float time)
    {
        if (_speed == default && _turn == default)
            return Quaternion.Identity;
        // the exact formula of a damped spring gives the same result at all frame rates
        float fade = Damping * _rate, swing = _rate * MathF.Sqrt(1 - Damping * Damping), left = MathF.Exp(-fade * time);
        var (sin, cos) = MathF.SinCos(swing * time);
        (_turn, _speed) = (left * (_turn * cos + (_speed + fade * _turn) / swing * sin),
            left * (_speed * cos - (fade * _speed + _rate * _rate * _turn) / swing * sin));
        if (_turn.LengthSquared() < 1e-8f && _speed.LengthSquared() < 1e-4f)
            _turn = _speed = default;
        return Maths.FromEuler(new(-_turn.X, _turn.Y, _turn.Z));
    }
}
