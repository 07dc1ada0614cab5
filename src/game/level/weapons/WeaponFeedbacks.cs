// Small movements of weapons while they are held or fired.
namespace Korvel.Vosk;

/// <summary>A component of a weapon that reacts to each shot.</summary>
public interface IFireListener
{
    void OnFire();
}

/// <summary>A part of a weapon, such as a slide or a bolt, that jumps back at each shot.</summary>
public sealed class RecoilingPart : Component, IFireListener
{
    /// <summary>How far this part of the weapon jumps back at a shot, in metres along each axis.</summary>
    [Authored] public Vector3 Way = new(0, 0, -0.05f);

    /// <summary>Seconds from a shot until this part of the weapon is in its normal place again.</summary>
    [Authored] public float Seconds = 0.09f;

    Vector3 _home;
    float _age = float.MaxValue;

    public void OnFire() => _age = 0;

    protected override void OnCreated() => _home = Transform.LocalPosition;

    protected override void OnUpdate()
    {
        if (_age > Seconds)
            return;
        _age += Clock.DeltaTime;
        float part = _age / Seconds;
        Transform.LocalPosition = _home + Way * Maths.Clamp01(part < 0.25f ? part * 4 : (1 - part) / 0.75f);
    }
}

public sealed class Spinner : Component
{
    /// <summary>Degrees per second, around each axis.</summary>
    [Authored] public Vector3 Speed;

    protected override void OnUpdate() => Transform.LocalRotation *= Maths.FromEuler(Speed * Clock.DeltaTime);
}

public sealed class Wiggle : Component
{
    [Authored] public Vector3 Amplitude = new(0.004f);
    [Authored] public float Rate = 1;

    Vector3 _home;
    float _time;

    protected override void OnEnabled() => (_home, _time) = (Transform.LocalPosition, 0);

    protected override void OnDisabled() => Transform.LocalPosition = _home;

    protected override void OnUpdate()
    {
        _time += Clock.DeltaTime * Rate;
        Transform.LocalPosition = _home + Amplitude * new Vector3(MathF.Sin(_time * 5.1f), MathF.Sin(_time * 7.3f), MathF.Sin(_time * 3.7f));
    }
}

/// <summary>Kicks the weapon up at each shot and lowers it again.</summary>
public sealed class WeaponFeedbacks : Component, IFireListener
{
    const float Kick = 2.5f, Tremble = 0.25f;

    Sequence? _rotSeq;
    Wiggle? _wiggle;
    float _currentAngle, _targetAngle, _trembles;

    public Wiggle? Wiggle => _wiggle ??= GetComponent<Wiggle>();

    /// <summary>Kicks the weapon up. If the weapon has a Wiggle component, it also trembles.</summary>
    public void OnFire()
    {
        MakeKnockback(1, 0.8f);
        if (!Wiggle.IsAlive())
            return;
        EnableWiggle();
        _trembles = Tremble;
    }

    public void MakeKnockback(float power, float duration)
    {
        if (_rotSeq is { Tween.IsActive: true } running)
            running.Tween.Kill();
        _currentAngle = 0;
        _rotSeq = new Sequence()
            .Call(() => _targetAngle = power * Kick)
            .Append(Tweens.Float(0, 1, duration * 0.1f, SetKnockbackAngle))
            .Pause(duration * 0.25f)
            .Call(() => _targetAngle = 0)
            .Append(Tweens.Float(0, 1, duration * 0.65f, SetKnockbackAngle))
            .OwnedBy(this);
    }

    public void SetKnockbackAngle(float t)
    {
        _currentAngle += Maths.Clamp01(t) * Maths.DeltaAngle(_currentAngle, _targetAngle);
        Transform.LocalRotation = Maths.AngleAxis(_currentAngle, -Vector3.UnitX);
    }

    public void EnableWiggle() => Wiggle!.Enabled = true;

    public void DisableWiggle() => Wiggle!.Enabled = false;

    protected override void OnFirstRun()
    {
        if (Wiggle.IsAlive())
            DisableWiggle();
    }

    protected override void OnUpdate()
    {
        if (_trembles <= 0)
            return;
        _trembles -= Clock.DeltaTime;
        if (_trembles <= 0)
            DisableWiggle();
    }
}

/// <summary>Turns the barrels of a machine gun while it fires. The muzzle flash appears only at full speed.</summary>
public sealed class ChaingunFireFX : Component, IFireListener
{
    const float RunDown = 250, Follow = 500, NearlyFull = 50;

    [Authored] Spinner _animation = null!;
    [Authored] ParticleSystem _particle = null!;

    /// <summary>Center and size of the area in which the muzzle flash appears.</summary>
    [Authored] Vector3 _randomCenter, _randomSize;

    Vector3 _rotationSpeed, _currentSpeed;

    public void OnFire()
    {
        Transform.LocalPosition = _randomCenter + _randomSize * new Vector3(Dice.Float(-0.5f, 0.5f), Dice.Float(-0.5f, 0.5f), Dice.Float(-0.5f, 0.5f));
        _currentSpeed = _rotationSpeed;
    }

    protected override void OnCreated()
    {
        _rotationSpeed = _animation.Speed;
        _animation.Speed = default;
    }

    protected override void OnUpdate()
    {
        bool isFull = Vector3.Distance(_currentSpeed, _rotationSpeed) <= NearlyFull;
        if (isFull != _particle.IsPlaying)
        {
            if (isFull)
                _particle.Play();
            else
                _particle.Stop();
        }
        _currentSpeed = Maths.MoveToward(_currentSpeed, default, RunDown * Clock.DeltaTime);
        _animation.Speed = Maths.MoveToward(_animation.Speed, _currentSpeed, Follow * Clock.DeltaTime);
    }
}

/// <summary>Has no effect, because all particles move after everything else.</summary>
public sealed class LateUpdateParticles : Component;

/// <summary>Makes an object look in the same direction as the camera. Despite the name LookAtCamera, the object does not look at the camera.</summary>
public sealed class LookAtCamera : Component
{
    protected override void OnUpdate()
    {
        if (Camera.Main is { } camera)
            Transform.Forward = camera.Transform.Forward;
    }
}

/// <summary>Points on the player's body, for weapons and cameras.</summary>
public sealed class PlayerSkinTransforms : Component
{
    [Authored] Transform? _weapon, _weaponAimPos, _weaponRlAimPos, _weaponRunPoint, _weaponReloadPoint;

    public Transform? Weapon => _weapon;

    public Transform? WeaponAimPos => _weaponAimPos;

    public Transform? WeaponRlAimPos => _weaponRlAimPos;

    public Transform? WeaponRunPoint => _weaponRunPoint;

    public Transform? WeaponReloadPoint => _weaponReloadPoint;
}
