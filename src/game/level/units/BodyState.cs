// What the game last told a body to do, as plain numbers. The poser turns it into a pose; nothing reads it back but the model.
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

/// <summary>What the upper body does once: its length at speed 1.</summary>
[AuthoredRecord]
public sealed class BodyClip
{
    [Authored] public float Seconds = 1;

    /// <summary>Whether the weapon goes down meanwhile, as it does while reloading.</summary>
    [Authored] public bool Lowers = true;

    /// <summary>The movement that shows it; a reload without one has that of its kind of weapon.</summary>
    [Authored] public string Move = "";
}

public sealed class BodyState
{
    public ActionState Action { get; set; }

    public MovementState Movement { get; set; }

    /// <summary>How much the body looks at its aim, stands ready with the weapon low, holds it to the eye, walks.</summary>
    public float Look { get; set; }

    public float Ready { get; set; }

    public float AimDown { get; set; } = 1;

    public float Locomotion { get; set; } = 1;

    public float Pelvis { get; set; } = 1;

    /// <summary>How firmly the hands hold the weapon: where it is now, and where it is going.</summary>
    public float Hands { get; set; }

    public float HandsTarget { get; set; }

    public bool IsUpperBodyOff { get; set; }

    public bool AimsDown { get; set; }

    public bool AimsAtPoint { get; set; }

    public bool SwaysFreely { get; set; } = true;

    public bool IsGraphStopped { get; set; }

    public bool HoldsWeaponLeft { get; set; }

    /// <summary>Whether the unit holds somebody before it.</summary>
    public bool HoldsCaptive { get; set; }

    /// <summary>The kind of weapon in the hands.</summary>
    public EnumItemType Held { get; set; } = EnumItemType.NONE;

    /// <summary>The kind of weapon for which the body stands.</summary>
    public EnumItemType HeldAs { get; set; } = EnumItemType.NONE;

    /// <summary>Whether the weapon is held up as if it aimed, or carried; without a value that follows from what it does.</summary>
    public bool? HoldsUp { get; set; }

    /// <summary>Poses and movements that this kind of unit shows instead of others.</summary>
    public Dictionary<string, string>? Replaced { get; set; }

    /// <summary>Angles from what is ahead to the aim, to the right and downwards.</summary>
    public Vector2 AimInput { get; set; }

    public Vector2 MoveInput { get; set; }

    public BodyClip? Clip { get; private set; }

    public float ClipTime { get; private set; }

    public float ClipSpeed { get; private set; }

    public float ClipProgress => Clip == null ? 1 : MathF.Min(ClipTime * ClipSpeed / MathF.Max(Clip.Seconds, 0.01f), 1);

    /// <summary>Seconds since the last shot; long ago when the weapon rests.</summary>
    public float SinceShot { get; set; } = float.MaxValue;

    public string Instead(string shows) => Replaced?.GetValueOrDefault(shows) ?? shows;

    public void Play(BodyClip clip, float speed) => (Clip, ClipTime, ClipSpeed) = (clip, 0, speed);

    public void StopClip() => Clip = null;

    public void Step(float time)
    {
        ClipTime += time;
        if (ClipProgress >= 1)
            Clip = null;
        SinceShot += time;
    }
}
