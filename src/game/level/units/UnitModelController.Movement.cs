using Korvel.Engine.Animation;

namespace Korvel.Vosk;

public sealed partial class UnitModelController
{
    [Authored] float _poseTypeChangeSpeed = 1;

    float _poseType;
    bool _isSit, _upperBodyDisabled;
    Vector2 _smoothMoveInput;

    /// <summary>Moves the unit. The legs are animated at the agent's speed.</summary>
    NavAgent? _navAgent;

    public void SetNavAgent(NavAgent? agent) => _navAgent = agent;

    public void StartMove(bool is_sprint)
    {
        if (_gun.IsAlive())
        {
            (_state.AimDown, _state.Ready) = (0, 0);
            if (!_upperBodyDisabled)
                _state.IsUpperBodyOff = is_sprint;
        }
        _state.Movement = is_sprint ? MovementState.Sprinting : MovementState.Running;
        _state.Action = ActionState.None;
        if (is_sprint)
            _animator.SetBool(BodyParameter.Sprint, true);
        SetBehindLowCover(false);
    }

    public void StopMove()
    {
        if (_gun.IsAlive())
        {
            (_state.AimDown, _state.Ready) = (1, 1);
            if (!_upperBodyDisabled)
                _state.IsUpperBodyOff = false;
        }
        _state.Movement = MovementState.Walking;
        _animator.SetBool(BodyParameter.Sprint, false);
    }

    public void SetMoveMultiplier(float value) => _animator.SetFloat(BodyParameter.MoveMultiplier, value);

    public void SetSprintMultiplier(float value) => _animator.SetFloat(BodyParameter.SprintMultiplier, value);

    public void SetMoveAnimationOffset(float offset) => _animator.SetFloat(BodyParameter.MoveAnimationOffset, offset);

    public void SetSit(bool is_sit)
    {
        if (is_sit)
            Crouch();
        else
            Uncrouch();
    }

    [NotForScripts]
    public void Crouch()
    {
        _state.Pelvis = 0;
        _animator.SetBool(BodyParameter.Crouch, true);
        _isSit = true;
        if (_animator.GetBool(BodyParameter.InCoverBool))
            SetBehindLowCover(true);
    }

    [NotForScripts]
    public void Uncrouch()
    {
        _state.Pelvis = 1;
        _animator.SetBool(BodyParameter.Crouch, false);
        _isSit = false;
    }

    public void SetCombatPose(bool is_combat)
    {
        _poseType = is_combat ? 1 : 0;
        DisableUpperBody(!is_combat);
        _state.HandsTarget = 1;
    }

    public void DisableUpperBody(bool is_disable)
    {
        _state.IsUpperBodyOff = is_disable;
        _state.HandsTarget = is_disable ? 0 : 1;
        if (_gun.IsAlive())
            _state.Locomotion = _state.HandsTarget;
        _upperBodyDisabled = is_disable;
    }

    /// <param name="need_animation">False to change the pose without an animation. <see cref="SetCoverOut"/> cannot undo such a change.</param>
    public void SetCoverIn(bool need_animation = true)
    {
        if (need_animation)
        {
            _animator.SetFloat(BodyParameter.InCover, 1);
            _animator.SetTrigger(BodyParameter.CoverIn);
        }
        _state.HandsTarget = 0;
        _state.IsUpperBodyOff = true;
        _state.Look = 0;
        _animator.SetBool(BodyParameter.InCoverBool, true);
    }

    public void SetCoverOut()
    {
        if (_animator.GetFloat(BodyParameter.InCover) == 0)
            return;
        _animator.SetBool(BodyParameter.InCoverBool, false);
        _animator.SetFloat(BodyParameter.InCover, 0);
        _animator.SetTrigger(BodyParameter.CoverOut);
        _state.HandsTarget = 1;
        _state.IsUpperBodyOff = false;
        _state.Look = 1;
    }

    public void ResetCoverTriggers()
    {
        _animator.ResetTrigger(BodyParameter.CoverIn);
        _animator.ResetTrigger(BodyParameter.CoverOut);
    }

    public void SetCoverSide(EnumCoverSideType Side) => _animator.SetFloat(BodyParameter.CoverSide, Side == EnumCoverSideType.LEFT ? 1 : 0.5f);

    public void SetCameraSide(EnumCoverSideType Side)
    {
        var position = _tpCamera!.LocalPosition;
        float aside = MathF.Abs(position.X) * (Side == EnumCoverSideType.LEFT ? -1 : 1);
        Tweens.MoveLocal(_tpCamera, position with { X = aside }, 0.6f).Eased(Ease.InOutCubic).OwnedBy(this);
    }

    public void SetConfusion(bool value)
    {
        _animator.SetBool(BodyParameter.Confusion, value);
        DisableUpperBody(value);
    }

    public void SetHasDanger(bool hasDanger) => _animator.SetBool(BodyParameter.HasDanger, hasDanger);

    public void SetPlanting(bool isPlanting) => _animator.SetBool(BodyParameter.IsPlanting, isPlanting);

    public void SetHostage() => SetCaptive(BodyParameter.IsHostage);

    public void SetPilot() => SetCaptive(BodyParameter.IsPilot);

    public void FreeFromCaptivity() => _animator.SetBool(BodyParameter.IsHostage, false);

    public void HoldHostage()
    {
        _animator.SetBool(BodyParameter.IsKidnapper, true);
        _state.Locomotion = 0;
        _state.HoldsCaptive = true;
        DisableUpperBody(true);
    }

    public void ReleaseHostage()
    {
        _state.HoldsCaptive = false;
        DisableUpperBody(false);
    }

    public void SetIdleType()
    {
        _animator.SetFloat(BodyParameter.IdleType, 0);
        int kind = Dice.Int(0, 2);
        _animator.SetFloat(BodyParameter.IdleIndex, kind);
        _poser?.Idle(kind);
    }

    /// <param name="seconds">Time until the unit lands.</param>
    [NotForScripts]
    public void Jump(float seconds) => _poser?.Jump(seconds);

    public void MeleeAttack() => _animator.SetTrigger(BodyParameter.MeleeAttack);

    public void Toss() => _poser?.Toss();

    public void SetMeleeAttackType(int value) => _animator.SetFloat(BodyParameter.MeleeAttackType, value);

    /// <summary>Loads animator parameters, poses and animations that replace the usual ones of this body.</summary>
    public void SetAnimatorOverrideController(string path) => Override(Assets.Load<AnimatorOverride>(path));

    void Override(AnimatorOverride other)
    {
        other.ApplyTo(_animator);
        _state.Replaced = other.Poses;
    }

    void SetCaptive(string pose)
    {
        _animator.SetBool(pose, true);
        _animator.SetLayerWeight(2, 0);
        DisableUpperBody(true);
    }

    void SetBehindLowCover(bool value)
    {
        if (_poser != null)
            _poser.IsBehindLowCover = value;
    }

    void UpdateMovement(float time)
    {
        if (!_navAgent.IsAlive())
            return;
        var speed = _navAgent.Transform.ToLocalDirection(_navAgent.Velocity);
        _state.MoveInput = new(speed.X, speed.Z);
        float aside = _state.Movement == MovementState.Sprinting ? 0 : speed.X;
        _smoothMoveInput = new(Blend(_smoothMoveInput.X, aside, 5), Blend(_smoothMoveInput.Y, speed.Z, 4));
        _animator.SetBool(BodyParameter.Moving, MathF.Abs(aside) >= 0.4f || MathF.Abs(speed.Z) >= 0.4f);
        _animator.SetFloat(BodyParameter.MoveX, _smoothMoveInput.X);
        _animator.SetFloat(BodyParameter.MoveY, _smoothMoveInput.Y);

        float Blend(float from, float to, float rate) => Maths.Lerp(from, to, 1 - MathF.Exp(-rate * time));
    }
}

/// <summary>Not in use. Bodies get these animations from their templates.</summary>
public sealed class CharacterMotionCurves : DataAsset
{
    [Authored] public BodyClip? aimMotion, leanMotion;
    [Authored] public Curve sprintBlendCurve = Curve.Linear;
}

/// <summary>Animator parameters, poses and animations that a kind of unit has instead of the usual ones.</summary>
public sealed class AnimatorOverride : DataAsset
{
    [Authored] public Dictionary<string, float> Parameters = [];

    /// <summary>Maps usual poses to what the unit shows instead: another pose or, if the name begins with "~", an animation.</summary>
    [Authored] public Dictionary<string, string> Poses = [];

    public void ApplyTo(Animator animator)
    {
        foreach (var (name, value) in Parameters)
            animator.SetFloat(name, value);
    }
}
