// A weapon is an entity of its own. For the object in the hands of a unit, see HeldWeapon.cs.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

public struct Weapon
{
    public ProtoWeapon? Proto;
    public int Level;
    public EnumUnitEquipmentSlot Slot;

    /// <summary>Returns the smallest and largest damage of one bullet at the weapon's level.</summary>
    public readonly ConfWeaponClassStats GetStats() => Proto!.level_stats.AtLevel(Level) ?? new();

    public readonly ConfWeaponClass GetTechnicalStats() => Proto!.tech_stats;
}

public struct Owner
{
    public Entity Entity;
}

public struct ActiveWeapon
{
    public EnumUnitEquipmentSlot Slot;
    public EnumUnitEquipmentSlot PreviousSlot;
    public Entity Entity;
}

public struct PlayerWeapon
{
    public EnumItemType Type;
}

/// <summary>The magazine. If Max is 0, the magazine never becomes empty.</summary>
public struct WeaponClip
{
    public int Current;
    public int Max;

    public readonly bool IsEmpty => Max != 0 && Current < 1;

    public readonly bool IsFull => Max == 0 || Current == Max;

    public readonly bool Infinity => Max == 0;

    public void Remove(int valie)
    {
        if (Max != 0)
            Current = Math.Max(0, Current - valie);
    }
}

public struct FireRateProgress
{
    public float Current;
    public float Max;

    public readonly bool IsCompleted => Max <= Current;

    [NotForScripts] public readonly float NormalizerTime => Current / Max;

    public void ChangeProgress(float value) => Current = ReloadingProgress.Advance(Current, value, Max);
}

public struct ReloadingProgress
{
    public float Current;
    public float Max;

    public readonly bool IsCompleted => Max <= Current;

    public readonly float NormalizedTime => Current / Max;

    public void ChangeProgress(float value) => Current = Advance(Current, value, Max);

    internal static float Advance(float current, float value, float max) => current + value < 0 ? 0 : MathF.Min(current + value, max);
}

/// <summary>How far the shots of a weapon miss the point at which the weapon aims.</summary>
public struct Scatter
{
    [NotForScripts] public float Min, Max;

    public float Current { get; private set; }

    public void ChangeTo(float value) => Current = Math.Clamp(Current + value, Min, Max);
}

[AuthoredRecord]
public struct BarrelRadius
{
    [Authored] public float Radius;
}

public struct OverridenDamage
{
    public float Value;
}

public struct ShootCounter
{
    public int Value;

    public void Inc() => Value++;
}

public struct IntCounter
{
    public int Value;

    public void Inc() => Value++;
}

public struct WeaponView
{
    public Entity Model;
    public WeaponModelController? Controller;

    public void SetController(EnumItemType weapon_type)
    {
        if (Model.IsNull)
        {
            Log.Error("WeaponView Model == Null");
            return;
        }
        Controller = Model.Get<TRS>().tfm!.GetComponentInChildren<WeaponModelController>();
        Controller?.Init();
    }
}

public struct WeaponFirePoint
{
    public Transform? Point;
}

/// <summary>Shows on the screen how many bullets a weapon has left. Only the player's weapons have this component.</summary>
public struct WeaponUIIndicators
{
    [NotForScripts] public PlayerAmmoView? View;

    /// <summary>The weapon that has this component.</summary>
    [NotForScripts] public Entity Weapon;

    public readonly bool HasView => View.IsAlive();

    /// <summary>Shows the number of bullets. Does nothing while the screen shows another weapon for this slot.</summary>
    public readonly void SetActiveCount(EnumUnitEquipmentSlot proto, int count)
    {
        if (View!.Shows(proto, Weapon.Get<Weapon>().Proto))
            View.SetActiveCount(proto, count, Weapon.Get<WeaponClip>().Max);
    }

    public readonly void ShowReload() => View!.ShowReload();

    public readonly void HideReload() => View!.HideReload();

    public readonly void SetReloadProgress(float progress) => View!.SetReloadProgress(progress);
}

public struct Projectile;

public struct ShootEvent
{
    public Entity Shooter;
}

/// <summary>Lets a script wait until TargetShooter fires. If TargetShooter is not set, any unit's shot counts.</summary>
public struct WaitShootEventRequest
{
    public Entity TargetShooter;
}

public sealed class WaitShootEventSystem : EntitySystem
{
    Filter _waits = null!, _shots = null!;

    public override void Init()
    {
        _waits = new FilterQuery().With<WaitShootEventRequest>().Without<DoneTag>().In(World);
        _shots = new FilterQuery().With<ShootEvent>().In(World);
    }

    public override void Run()
    {
        if (_waits.Count == 0)
            return;
        foreach (var shot in _shots)
            foreach (var wait in _waits)
            {
                var wanted = wait.Get<WaitShootEventRequest>().TargetShooter;
                if (wanted.IsNull || wanted.SameAs(shot.Get<ShootEvent>().Shooter))
                    wait.Add<DoneTag>();
            }
    }
}
