using Korvel.Engine.Animation;

namespace Korvel.Vosk;

/// <summary>The visible part of a weapon. Plays the weapon's animations and changes its color.</summary>
[ScriptType]
public sealed class WeaponModelController : Component
{
    const string RELOADING_SPEED = "ReloadingSpeed", RELOADING = "Reloading", SHOOTING = "Shooting", MASK_COLOR = "_Color";

    [Authored] Animator? _animator;
    [Authored] AnimatorOverride? _animatorOverrideController;
    [Authored] CameraImpulse? _impulse;
    [Authored] Renderer[] _renderers = [];

    IFireListener[] _listeners = [];

    [NotForScripts]
    public void Init()
    {
        OverrideAnimator();
        _listeners = [.. GetComponentsInChildren<IFireListener>(inactive: true)];
        foreach (var renderer in _renderers)
            renderer.Materials = [.. renderer.Materials.Select(material => material.Copy())];
    }

    [NotForScripts]
    public void OverrideAnimator()
    {
        if (_animatorOverrideController != null && _animator.IsAlive())
            _animatorOverrideController.ApplyTo(_animator);
    }

    public void MakeImpulse(float firerate, float impulseForce)
    {
        if (_impulse.IsAlive())
            _impulse.Generate(Vector3.UnitY * impulseForce, firerate);
    }

    public void OnReload(float speed_modificator = 1)
    {
        if (!_animator.IsAlive())
            return;
        _animator.SetFloat(RELOADING_SPEED, speed_modificator);
        _animator.SetTrigger(RELOADING);
    }

    public void OnFire()
    {
        if (_animator.IsAlive())
            _animator.SetTrigger(SHOOTING);
        foreach (var listener in _listeners)
            listener.OnFire();
    }

    /// <summary>Sends an event of the weapon's animation to scripts.</summary>
    [NotForScripts]
    public void MakeEvent(string nameEvent) => GameEventsService.MakeEvent(nameEvent);

    /// <summary>Colors the whole weapon. The rim values have no effect.</summary>
    public void SetColorMark(EnumColorMarkType colorMarkType, float rimMin, float rimMax)
    {
        var color = EquipmentExtension.GetColorByColorMark(colorMarkType).WithAlpha(colorMarkType == EnumColorMarkType.NONE ? 0 : 1);
        foreach (var renderer in _renderers)
            foreach (var material in renderer.Materials)
                material.SetColor(MASK_COLOR, color);
    }
}

/// <summary>Kicks the camera up. The y of "velocity" is the angle in degrees; x and z have no effect.</summary>
public sealed class CameraImpulse : Component
{
    public void Generate(Vector3 velocity, float seconds) => Host.Current.Store<CameraDirector>().Kick(velocity.Y, seconds);
}
