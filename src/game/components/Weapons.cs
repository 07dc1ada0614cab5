// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
using Korvel.Logs;
using Korvel.Vosk.Bindings;
using quill;

namespace ecs;

public partial struct Weapon
{
    public ProtoWeapon? Proto;
    public int Level;
    public EnumUnitEquipmentSlot Slot;

    /// <summary>Levels count from 0; beyond the last one the last one holds.</summary>
    public readonly ConfWeaponClassStats GetStats()
    {
        var stats = Proto!.level_stats;
        return stats[Math.Clamp(Level, 0, stats.Count - 1)];
    }

    public readonly ConfWeaponClass GetTechnicalStats() => Proto!.tech_stats;
}

public partial struct ShootCounter
{
    public int Value;

    public void Inc() => Value++;
}

public partial struct IntCounter
{
    public int Value;

    public void Inc() => Value++;
}

public partial struct SpawnerInfo
{
    [NotForScripts] public List<SpawnInfo>? Infos;

    public readonly int Count => Infos?.Count ?? 0;

    public void Add(float percent, List<SpawnUnitInfo> info) => (Infos ??= []).Add(new(percent, info));

    public readonly float GetPercentById(int id) => Infos![id].Percent;

    public readonly List<SpawnUnitInfo> GetUnitsInfoById(int id) => Infos![id].UnitInfos;
}

public partial struct UnitPauseInfo
{
    [NotForScripts] public float MinPause, MaxPause;

    public readonly float GetPauseTime() => Dice.Float(MinPause, MaxPause);
}

/// <summary>A clip without a size never gets empty.</summary>
public partial struct WeaponClip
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

public partial struct Owner
{
    public Entity Entity;
}

public partial struct ActiveWeapon
{
    public EnumUnitEquipmentSlot Slot;
    public EnumUnitEquipmentSlot PreviousSlot;
    public Entity Entity;
}

public partial struct WeaponView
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

public partial struct WeaponFirePoint
{
    public Transform? Point;
}

/// <summary>Only the player's weapons have something to show.</summary>
public partial struct WeaponUIIndicators
{
    [NotForScripts] public PlayerAmmoView? View;

    public readonly bool HasView => View.IsAlive();

    public readonly void SetActiveCount(EnumUnitEquipmentSlot proto, int count) => View!.SetActiveCount(proto, count);

    public readonly void ShowReload() => View!.ShowReload();

    public readonly void HideReload() => View!.HideReload();

    public readonly void SetReloadProgress(float progress) => View!.SetReloadProgress(progress);
}

public partial struct FireRateProgress
{
    public float Current;
    public float Max;

    public readonly bool IsCompleted => Max <= Current;

    public void ChangeProgress(float value) => Current = ReloadingProgress.Advance(Current, value, Max);
}

public partial struct ReloadingProgress
{
    public float Current;
    public float Max;

    public readonly bool IsCompleted => Max <= Current;

    public readonly float NormalizedTime => Current / Max;

    public void ChangeProgress(float value) => Current = Advance(Current, value, Max);

    internal static float Advance(float current, float value, float max) => current + value < 0 ? 0 : MathF.Min(current + value, max);
}

public partial struct ShootEvent
{
    public Entity Shooter;
}

public partial struct LastDamageData
{
    public DamageData Data;
}

public partial struct DamageRequest
{
    public Entity receiver;
    public Entity inflictor;
    public DamageData data;
}

/// <summary>Some units of one kind.</summary>
[ScriptType]
public struct SpawnUnitInfo
{
    public ProtoCharacter? Unit;
    public int Count;
}

public readonly record struct SpawnInfo(float Percent, List<SpawnUnitInfo> UnitInfos);

/// <summary>Can be hurt through its colliders.</summary>
public struct DamageableTag;

/// <summary>A script waits until this unit fires, or anybody, when it names none.</summary>
public struct WaitShootEventRequest
{
    public Entity TargetShooter;
}
