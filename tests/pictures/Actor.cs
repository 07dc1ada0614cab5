using Korvel.Engine.Animation;

namespace Korvel.Pictures;

/// <summary>Keeps a body in a pose, or repeats a movement, such as running, firing or being hit.</summary>
public sealed class Actor : Component
{
    FigureBody _body = null!;
    float _shot = 9, _hit = 9;

    [Authored] public string Pose = "stand";

    /// <summary>A second pose, which the body takes after <see cref="After"/> seconds.</summary>
    [Authored] public string Then = "";
    [Authored] public float After = 1, Blend = 0.4f;
    [Authored] public float RunSpeed, AimYaw, AimPitch;

    /// <summary>Whether the body runs without moving forward.</summary>
    [Authored] public bool StaysInPlace;

    /// <summary>The name of the effect at the weapon's muzzle. Empty if the body does not shoot.</summary>
    [Authored] public string Fires = "";

    /// <summary>Seconds between two shots.</summary>
    [Authored] public float Every = 0.3f;

    /// <summary>The point at which this body shoots. If it is not set, the body shoots straight ahead.</summary>
    [Authored] public Vector3 At;

    /// <summary>Seconds between hits on the body. 0 means that it is never hit.</summary>
    [Authored] public float HitEvery;

    protected override void OnCreated()
    {
        _body = GetComponent<FigureBody>()!;
        _body.SetPose(Pose, 0);
        (_body.RunSpeed, _body.RunsOnSpot) = (RunSpeed, StaysInPlace);
        (_body.AimYaw, _body.AimPitch) = (AimYaw, AimPitch);
    }

    protected override void OnUpdate()
    {
        if (Then.Length > 0 && Clock.Time >= After)
            _body.SetPose(Then, Blend);
        if (!StaysInPlace)
            Transform.Position += Transform.Forward * RunSpeed * Clock.DeltaTime;
        _shot += Clock.DeltaTime;
        _hit += Clock.DeltaTime;
        if (Fires.Length > 0 && _shot >= Every)
        {
            _shot = 0;
            var muzzle = _body[Bone.Weapon].ToWorldPoint(new(0, 0.05f, 0.62f));
            var way = At == default ? _body[Bone.Weapon].Forward : (At - muzzle).Normalized();
            Effects.Play(Fires, muzzle, way);
            if (At != default)
                Effects.Play("hit", At);
        }
        if (HitEvery > 0 && _hit >= HitEvery)
        {
            _hit = 0;
            _body.Add("flinch-right", 1);
        }
        _body.Recoil = Fires.Length > 0 ? MathF.Max(0, 1 - _shot / 0.12f) : 0;
    }
}
