// How a killed unit falls. Its script calls Death, which chooses an animation that fits the hit, and a direction with enough room for it (FallRoom).
// If there is no room, if the unit crouches, or if the hit asks for it, the body falls limp: physics moves its bones until it lies (LimpBody).
using Korvel.Engine.Animation;

namespace Korvel.Vosk;

public sealed partial class UnitModelController
{
    const string RagdollLayer = "Ragdoll";

    /// <summary>Force above which a hit throws the body. The force of a bullet is 3.</summary>
    const float BlastForce = 8;

    /// <summary>Speed of a killed body after a hit with a force of 1, in metres per second.</summary>
    const float Push = 0.6f;

    /// <summary>Speed at which the upper body of a killed unit tips over, in metres per second.</summary>
    const float TopplePush = 2.6f;

    /// <summary>Speed of each further push if the killed unit does not lie, in metres per second.</summary>
    const float SecondTopplePush = 3.9f;

    /// <summary>Heights above the hips at which a body can lean on a wall or on low cover, and the distance at which it can, in metres.</summary>
    const float ChestHeight = 0.25f, ThighHeight = -0.1f, WallReach = 0.6f;

    /// <summary>Seconds between two checks whether a limp body lies.</summary>
    const float CheckEvery = 0.35f;

    /// <summary>Number of checks after which a limp body always stops moving. Most bodies disappear then.</summary>
    const int MostChecks = 11;

    /// <summary>Seconds from a deadly hit to the fall.</summary>
    const float HitSeconds = 0.11f;

    /// <summary>Seconds after a deadly hit at which the body begins to turn away from a wall.</summary>
    const float TurnsAfter = 0.1f;

    /// <summary>Seconds that a falling body takes to turn away from a wall.</summary>
    const float TurnsFor = 0.42f;

    /// <summary>Animations for deaths. The animator's parameter "Death" is an index in this list. 0 means that the hit decides how the unit falls.</summary>
    static readonly string[] Deaths = ["", "death-back", "death-face", "death-side", "death-cover", "death-blast", "death-kneeling", "death-pilot"];

    /// <summary>Death animations to try if there is no room for the one that fits the hit.</summary>
    [Authored] string[] _otherDeaths = ["death-side", "death-back", "death-face"];

    /// <summary>Whether the body is limp. Physics then moves it instead of animations.</summary>
    [NotForScripts]
    public bool IsRagdoll { get; private set; }

    public void Death(DamageData data, bool explosiveDeath = false)
    {
        Parts.IsFullBodyOn = false;
        DisableUpperBody(true);
        SetColorMark(EnumColorMarkType.NONE, 2, 2);
        if (Unit.Has<ecs.IsPlayerControlTag>())
            _falls.Add(StartRoutine(LightUp()));
        if (CameraManager.GetActiveCamera()?.type != EnumCameraType.FINISH)         // Havrik dies in this last scene, and has to stay recognisable
            SetDanger(false);
        var color = _materials[0].GetColor(BASE_COLOR);
        SetBaseColor(new(color.R / 2, color.G / 2, color.B / 2, color.A));          // so that the player can tell living enemies from dead ones
        _hitLight = 1;
        _state.IsGraphStopped = true;
        if (explosiveDeath)
            _renderer!.Enabled = false;
        if (data.NoAnim || _isSit)
        {
            // Only a standing unit shows the hit before it falls.
            bool stands = !_isSit && !_animator.GetBool(BodyParameter.IsPilot);
            _poser?.Die(stands ? DeathBy(data.Force) : "");
            _falls.Add(StartRoutine(FallWith(data.Force, stands ? HitSeconds : 0)));
            return;
        }
        FindPossibleAnimations(data.Collider, data.Force, _deathConfigs);
        if (_possibleAnimations.Count > 0)
            ApplyAnimationData(AwayFromWall(_possibleAnimations.RandomValue()), BodyParameter.Die);
        FallDown(data.Force);                   // even if no animation fits: otherwise the dead unit would stay on its feet
    }

    /// <summary>Makes the body fall in a direction that has enough room.</summary>
    void FallDown(Vector3 force)
    {
        if (_poser == null)
            return;
        string wanted = DeathBy(force, CanHang());
        Fall? fall = null;
        if (wanted == "death-cover")
        {
            fall = FallRoom.FindOnCover(Transform);
            if (fall == null)
                wanted = DeathBy(force);
        }
        fall ??= FallRoom.Find(Transform, [wanted, .. _otherDeaths]);
        _poser.Die(fall?.Move ?? wanted);
        if (fall == null)
            _falls.Add(StartRoutine(FallWith(force, HitSeconds)));      // no animation has enough room, but a limp body fits anywhere
        else if (fall.Value.Turn != 0 || fall.Value.Offset != default)
            _falls.Add(StartRoutine(TurnInFall(fall.Value)));
    }

    /// <summary>Returns the name of the death animation that fits the direction and force of the hit.</summary>
    string DeathBy(Vector3 force, bool canHang = false)
    {
        int wanted = (int)_animator.GetFloat(BodyParameter.Death);
        if (wanted > 0 && wanted < Deaths.Length)
            return Deaths[wanted];
        if (force.Length() > BlastForce && !HasWallBehind)
            return "death-blast";
        if (canHang)
            return "death-cover";
        var from = Transform.ToLocalDirection(-force);
        if (MathF.Abs(from.X) > MathF.Abs(from.Z) * 1.2f)
            return "death-side";
        bool fallsForward = from.Z < 0 || HasWallBehind || Dice.Int(0, 3) == 0;
        return fallsForward ? "death-face" : "death-back";
    }

    /// <summary>Decides at random whether a dying unit falls onto the low cover in front of it. The player never does.</summary>
    bool CanHang() => _poser is { IsBehindLowCover: true } && !Unit.Has<ecs.IsPlayerControlTag>() && Dice.Int(0, 3) == 0;

    IEnumerator TurnInFall(Fall fall)
    {
        yield return new WaitSeconds(TurnsAfter);
        var offset = Transform.ToWorldDirection(fall.Offset);
        for (float time = 0, done = 0; done < 1; )
        {
            time += Clock.DeltaTime * _animatorSpeed;
            float part = Maths.Clamp01(time / TurnsFor);
            float step = part * part * (3 - 2 * part) - done;
            done += step;
            Transform.Rotation = Maths.AngleAxis(fall.Turn * step, Vector3.UnitY) * Transform.Rotation;
            Transform.Position += offset * step;
            yield return null;
        }
    }

    public void Revive()
    {
        _falls.ForEach(StopRoutine);    // otherwise the unit would fall over again
        _falls.Clear();
        Parts.IsFullBodyOn = true;
        _state.IsGraphStopped = false;
        _animator.SetLayerWeight(2, 1);
        DisableUpperBody(false);
        _renderer!.Enabled = true;
        SetBaseColor(_materials[0].GetColor(BASE_COLOR));
        SetFallen(0);
        IsRagdoll = false;
        EndFall();
        _animator.ResetTrigger(BodyParameter.Die);
        _hands?.Restore();              // the unit may have fallen while it reloaded
        _poser?.Revive();
        if (Unit.TryGet(out ecs.TRS unit) && !ReferenceEquals(unit.tfm, Transform))
            _falls.Add(StartRoutine(ComeBack()));
        Object.SetLayer(VisibleBodyLayer);
    }

    /// <summary>While the player gets up, moves his body from where it lies to his cover.</summary>
    IEnumerator ComeBack()
    {
        const float seconds = 0.8f;
        var unit = Transform.Parent!;
        var (position, turn) = (Transform.Position, Transform.Rotation);
        for (float part = 0; part < 1; )
        {
            part = MathF.Min(1, part + Clock.DeltaTime / seconds);
            float done = part * (2 - part);         // fast at first, while the camera moves, too
            Transform.Position = Vector3.Lerp(position, unit.Position, done);
            Transform.Rotation = Maths.Slerp(turn, unit.Rotation, done);
            yield return null;
        }
    }

    public void ActiveRagdoll() => ActiveRagdoll(0);

    [NotForScripts]
    public void ActiveRagdoll(float velocity)
    {
        if (IsRagdoll)
            return;
        IsRagdoll = true;
        Object.SetLayer(Layers.IndexOf(RagdollLayer));
        if (_poser == null)
            return;
        _poser.Die("");
        _limp = new LimpBody(_poser.Figure);
        _ragdoll = Object.AddComponent<Ragdoll>();
        _ragdoll.EnableRagdoll(-Transform.Forward, velocity);
        _falls.Add(StartRoutine(Settle()));
    }

    LimpBody? _limp;
    Ragdoll? _ragdoll;

    /// <summary>Tips the limp body over until it lies, and stops it when it no longer moves.</summary>
    IEnumerator Settle()
    {
        for (int checks = 0; checks < MostChecks; checks++)
        {
            yield return new WaitSeconds(CheckEvery);
            if (!_limp!.Lies)           // a crouching body can come to rest on its folded legs
                _limp.Topple(WayDown(_limp) * SecondTopplePush);
            else if (!_limp.Moves)
                break;
        }
        _limp!.Rest();
    }

    /// <summary>Lets animations move a limp body again.</summary>
    void EndFall()
    {
        if (_limp == null)
            return;
        var hips = _limp.Position;
        bool hasGround = Physics.Raycast(hips, -Vector3.UnitY, out var ground, 1, Layers.MaskOf("Wall", "Ground"));
        _limp.End(hasGround ? ground.Point : hips.WithY(Transform.Position.Y));
        Destroy(_ragdoll);
        (_limp, _ragdoll) = (null, null);
    }

    /// <summary>Routines that belong to a fall. Revive stops them.</summary>
    readonly List<Routine> _falls = [];

    bool HasWallBehind => Physics.Raycast(Transform.Position + Transform.Up, -Transform.Forward, out _, 1, Layers.MaskOf("Wall"));

    /// <summary>Chooses another animation if the dead body would fall backwards into a wall.</summary>
    ConfAnimationPack AwayFromWall(ConfAnimationPack chosen)
    {
        if (!chosen.hitConstraints.effectorNames.Contains(Head) || !HasWallBehind)
            return chosen;
        var sinking = _deathConfigs.FindAll(pack => pack.hitConstraints.effectorNames.Contains(Hips));
        return sinking.Count > 0 ? sinking.RandomValue() : chosen;
    }

    IEnumerator FallAfter(float delay)
    {
        if (delay > 0)
            yield return new WaitSeconds(delay);
        ActiveRagdoll(1);
    }

    IEnumerator FallWith(Vector3 force, float delay)
    {
        if (delay > 0)
            yield return new WaitSeconds(delay);
        ActiveRagdoll(0);
        if (_isSit && Unit.Has<ecs.IsPlayerControlTag>())
        {
            // The hit would throw him off a boat or a lorry, or under objects behind him.
            _limp?.Topple(FallRoom.DirectionBesideCover(Transform, _limp.Lean) * TopplePush / 2);
            yield break;
        }
        _ragdoll?.EnableRagdoll(force, Push);
        _limp?.Topple((force == Vector3.Zero ? -Transform.Forward : force.Normalized()) * TopplePush);
    }

    /// <summary>Returns the direction in which a limp body already leans, or the opposite direction if it leans on a wall or on low cover.</summary>
    static Vector3 WayDown(LimpBody body)
    {
        var lean = body.Lean;
        return HasWall(ChestHeight) || HasWall(ThighHeight) ? -lean : lean;

        bool HasWall(float height) => Physics.Raycast(body.Position + Vector3.UnitY * height, lean, out _, WallReach, Layers.MaskOf("Wall"));
    }
}
