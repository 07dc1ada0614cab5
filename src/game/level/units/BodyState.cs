// What a body should show, such as aiming or running. BodyPoser chooses a pose that fits.
namespace Korvel.Vosk;

public enum ActionState
{
    None,
    Ready,
    Aiming,
    PointAiming,
}

public enum MovementState
{
    Idle,
    Walking,
    Running,
    Sprinting,
}

/// <summary>A short animation of the upper body, such as a reload.</summary>
[AuthoredRecord]
public sealed class BodyClip
{
    /// <summary>Length of the animation at normal speed.</summary>
    [Authored] public float Seconds = 1;

    /// <summary>True if the unit lowers its weapon during the animation, for example to reload.</summary>
    [Authored] public bool Lowers = true;

    /// <summary>Name of the animation. For a reload, it can be empty: the kind of weapon then decides the animation.</summary>
    [Authored] public string Move = "";
}

public sealed class BodyState
{
    public ActionState Action { get; set; }

    public MovementState Movement { get; set; }

    /// <summary>1 while the unit aims, otherwise 0.</summary>
    public float Look { get; set; }

    public float Ready { get; set; }

    public float AimDown { get; set; } = 1;

    public float Locomotion { get; set; } = 1;

    public float Pelvis { get; set; } = 1;

    /// <summary>How firmly the hands hold the weapon, from 0 to 1. Changes gradually to HandsTarget.</summary>
    public float Hands { get; set; }

    public float HandsTarget { get; set; }

    public bool IsUpperBodyOff { get; set; }

    public bool AimsDown { get; set; }

    public bool AimsAtPoint { get; set; }

    public bool SwaysFreely { get; set; } = true;

    public bool IsGraphStopped { get; set; }

    public bool HoldsWeaponLeft { get; set; }

    public bool HoldsCaptive { get; set; }

    public EnumItemType Held { get; set; } = EnumItemType.NONE;

    /// <summary>Kind of weapon for which the body is posed. It can differ from Held.</summary>
    public EnumItemType HeldAs { get; set; } = EnumItemType.NONE;

    /// <summary>True to raise the weapon, false to lower it. If null, the unit raises the weapon while it aims.</summary>
    public bool? HoldsUp { get; set; }

    /// <summary>Maps usual poses and animations to those that this unit shows instead.</summary>
    public Dictionary<string, string>? Replaced { get; set; }

    /// <summary>Direction in which the unit aims, relative to the front of its body: degrees to the right, and degrees down.</summary>
    public Vector2 AimInput { get; set; }

    public Vector2 MoveInput { get; set; }

    public BodyClip? Clip { get; private set; }

    public float ClipTime { get; private set; }

    public float ClipSpeed { get; private set; }

    public float ClipProgress => Clip == null ? 1 : MathF.Min(ClipTime * ClipSpeed / MathF.Max(Clip.Seconds, 0.01f), 1);

    /// <summary>Seconds since the last shot. Set it to a very large number to end the recoil.</summary>
    public float SinceShot { get; set; } = float.MaxValue;

    public string Instead(string shows) => Replaced?.GetValueOrDefault(shows) ?? shows;

    public void Play(BodyClip clip, float speed)
    {
        Clip = clip;
        ClipTime = 0;
        ClipSpeed = speed;
    }

    public void StopClip() => Clip = null;

    public void Step(float time)
    {
        ClipTime += time;
        if (ClipProgress >= 1)
            Clip = null;
        SinceShot += time;
    }
}
