using HeldWeapon = Demo.Scripts.Runtime.Base.Weapon;

namespace Korvel.Vosk;

public sealed partial class UnitModelController
{
    const string HasWeapon = "HasWeapon";
    const float WidestAim = 90;

    /// <summary>The unit aims from this object, in the object's forward direction.</summary>
    [Authored, NotForScripts] public Transform? _aimForward;

    /// <summary>Metres from _aimForward to the point at which the unit aims.</summary>
    [NotForScripts] public float _distanceToTarget = 5;

    [Authored] Transform? _fpCamera, _tpCamera;
    [Authored] BodyClip? _changeWeaponClip;
    [Authored] BodyClip? _aimMotion;

    /// <summary>Not in use: bodies lean out with a pose, not with an animation of their template.</summary>
    [Authored, NotForScripts] public BodyClip? leanMotion;

    [Authored] WeaponBoneOffsets _weaponBoneOffsets;
    [Authored] float _handsIkChangeSpeed = 1;

    HeldWeapon? _gun;
    bool _aiming;

    /// <summary>Lets the unit aim and fire with a weapon. The weapon's object must already be attached to the unit's hand.</summary>
    public void EquipWeapon(Transform gun_tfm, EnumItemType type)
    {
        SetHasWeapon(true);
        _gun = gun_tfm.GetComponent<HeldWeapon>()
            ?? throw new NullReferenceException($"\"{gun_tfm.Name}\" is no weapon that a unit can hold");
        var offset = _weaponBoneOffsets.GetByType(type);
        gun_tfm.LocalPosition = offset.Location + _gun.BoneLocation;
        gun_tfm.LocalRotation = offset.Rotation * _gun.BoneRotation;
        _state.Held = _state.HeldAs = type;
        if (_poser == null)
            return;
        _poser.Figure.HandsTogether = _gun.HandsTogether;
        _poser.Figure.IsOneHanded = type is EnumItemType.KNIFE or EnumItemType.MACHETE && !_gun.HandsTogether;
        _poser.Figure.HasWideWeapon = type is EnumItemType.CROSSBOW or EnumItemType.BOW;
        _hands!.Weapon = _gun;
    }

    /// <param name="has_weapon">False to pose the body as if the unit had no weapon.</param>
    public void SetHasWeapon(bool has_weapon) => _animator.SetBool(HasWeapon, has_weapon);

    /// <param name="gun">A gun on a mount, which both hands hold by its handles while the unit aims. Null if the unit has none.</param>
    public void SetMountedGun(Transform? gun)
    {
        if (_poser != null)
            _poser.Figure.MountedGun = gun;
    }

    /// <summary>Poses the body for this kind of weapon, even if the unit holds another kind.</summary>
    public void SetWeaponPose(EnumItemType type)
    {
        _state.HeldAs = type;
        _animator.SetFloat("WeaponIndex", type switch
        {
            EnumItemType.KNIFE or EnumItemType.MACHETE => 6,
            EnumItemType.ASSAULT_RIFLE => 5,
            EnumItemType.PISTOL => 4,
            EnumItemType.ROCKET_LAUNCHER => 3,
            EnumItemType.CHAIN_GUN => 2,
            EnumItemType.NONE => 0,
            _ => 1,
        });
    }

    /// <param name="time">Speed of the reload, despite the name "time". 2 is twice as fast as normal.</param>
    public void SetReloading(float time) => Play(Gun.ReloadClip, time);

    /// <summary>Plays the weapon's ShotClip. If the clip names no animation, shows a recoil.</summary>
    public void SetShooting()
    {
        var clip = Gun.ShotClip;
        Play(clip, 1);
        if (clip is { Move: "" })
            OnFire();
    }

    /// <summary>Raises the weapon. The unit keeps this pose until SetWeaponAim, SetWeaponIdle or StopAnim is called.</summary>
    public void SetAimingPose() => HoldUp(Gun.AimingClip, true);

    public void SetOverlayPose() => HoldUp(Gun.OverlayPose, false);

    /// <param name="time">Length in seconds. If negative, the animation keeps its own length.</param>
    public void PlayChangeWeaponAnimation(float time)
    {
        if (_changeWeaponClip is { } clip)
            Play(clip, time >= 0 ? clip.Seconds / time : 1);
    }

    public void StopAnim()
    {
        _state.StopClip();
        _state.HoldsUp = null;
        _poser?.StopReload();
        _hands?.Restore();
    }

    public void OnFire() => _state.SinceShot = 0;

    public void OnFireReleased() => _state.SinceShot = float.MaxValue;

    public void MoveWeaponToLeftHand() => _state.HoldsWeaponLeft = true;

    public void MoveWeaponToRightHand() => _state.HoldsWeaponLeft = false;

    public void SetWeaponAim() => SetWeaponAim(true);

    public void SetWeaponIdle() => SetWeaponAim(false);

    /// <summary>Removes the weapon's shadow, which looks like a stain on the unit's body when the camera is near.</summary>
    public void HideWeaponShadow()
    {
        if (!_gun.IsAlive())
            return;
        foreach (var renderer in _gun.GetComponentsInChildren<Renderer>())
            renderer.CastsShadow = false;
    }

    [NotForScripts]
    public void SetWeaponAim(bool isAim)
    {
        if (!_gun.IsAlive())
            return;
        SetReady(!isAim);
    }

    public void SetScopeAim(bool is_scope, bool is_point = false)
    {
        if (is_scope == _aiming)
            return;
        _aiming = is_scope;
        _state.Action = is_scope ? ActionState.Aiming : ActionState.None;
        _state.AimsDown = is_scope;
        _state.AimsAtPoint = is_scope && is_point;
        _state.SwaysFreely = !is_scope;
        Play(_aimMotion, 1);
    }

    public void SetLookIK(bool need_look)
    {
        _state.Look = need_look ? 1 : 0;
        if (!need_look)
            OnFireReleased();
    }

    public void SetAimTargetPosition(Vector3 position)
    {
        _aimForward!.LookAt(position);
        _distanceToTarget = _aimForward.ToLocalPoint(position).Z;
    }

    public void SetAimIkTarget(Transform? target) => _aimForward = target;

    [NotForScripts]
    public Vector3 GetAimPosition() => _aimForward!.Position + _aimForward.Forward * _distanceToTarget;

    public float GetAimDistanceToTarget() => _distanceToTarget;

    HeldWeapon Gun => _gun.OrNull() ?? throw new NullReferenceException($"\"{Name}\" holds no weapon");

    void InitFPS() => StartRoutine(LowerEmptyHands());

    /// <summary>Lowers the unit's arms if the unit still has no weapon in the next frame.</summary>
    IEnumerator LowerEmptyHands()
    {
        yield return null;
        if (_gun.IsAlive())
            yield break;
        _state.Locomotion = 0;
        DisableUpperBody(true);
    }

    void Play(BodyClip? clip, float speed)
    {
        if (clip == null)
            return;
        _state.Play(clip, speed);
        if (clip.Lowers)
            _poser?.Reload(clip, speed);
        else if (clip.Move.Length > 0)
            _poser?.Figure.PlayUpper(clip.Move, clip.Seconds / speed);
    }

    void HoldUp(BodyClip? pose, bool isUp)
    {
        if (pose == null)
            return;
        _state.HoldsUp = isUp;
        Play(pose, 1);
    }

    void SetReady(bool isReady)
    {
        _state.Action = isReady ? ActionState.Ready : ActionState.None;
        _state.Ready = isReady ? 1 : 0;
        _state.HoldsUp = null;
        SetLookIK(!isReady);
    }

    /// <summary>Calculates how far the unit aims to the side, and up or down, in degrees.</summary>
    void UpdateLook()
    {
        if (!_gun.IsAlive() || !_aimForward.IsAlive())
            return;
        var toAim = GetAimPosition() - _gun.Transform.Position;
        var forward = Transform.Forward;
        var up = Transform.Up;
        var right = Transform.Right;
        float yaw = Maths.SignedAngle(forward, Maths.ProjectOnPlane(toAim, up), up);
        float pitch = Maths.SignedAngle(forward, Maths.ProjectOnPlane(toAim, right), right);
        _state.AimInput = new(Math.Clamp(yaw, -WidestAim, WidestAim), Math.Clamp(pitch, -WidestAim, WidestAim));
    }
}
