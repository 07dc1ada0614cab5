using Korvel.Vosk.EntityConversion;

namespace Korvel.Vosk;

/// <summary>The scene object of a unit. In a level's scene, its fields say which unit to create.</summary>
public sealed class UnitObject : ConvertToEntityBase
{
    [Authored, SheafConfig(typeof(ProtoUnit))] string _alias = "";
    [Authored, SheafConfig(typeof(ProtoWeapon))] string _weaponAlias = "";
    [Authored] bool _needSpawnWeapon;
    [Authored] Transform? _pathPointsContainer, _combatPoint, _view;
    [Authored] UnitModelController? _model;
    [Authored] Renderer? _renderer;
    [Authored] EnumParty _party;
    [Authored] EnumEnemyType _type;
    [Authored] EnumHighlightType _highlightType;
    [Authored] int _targetStage;

    public event Action<UnitObject>? OnDeath;

    public ProtoUnit Proto => G.Configs.Get<ProtoUnit>(_alias);

    public ProtoWeapon WeaponProto => G.Configs.Get<ProtoWeapon>(_weaponAlias);

    /// <summary>Empty if the unit has no weapon.</summary>
    public string WeaponAlias => _weaponAlias;

    public bool NeedSpawnWeapon => _needSpawnWeapon;

    public Transform? WalkPathContainer => _pathPointsContainer;

    public Transform? CombatPoint => _combatPoint;

    public UnitModelController? Model => _model;

    public Renderer? Renderer => _renderer;

    public EnumParty Party => _party;

    public EnumEnemyType Type => _type;

    public EnumHighlightType HighlightType => _highlightType;

    public int TargetStage => _targetStage;

    /// <summary>Parent of the player's body. Not used for other units.</summary>
    public Transform? View => _view;

    public void SetModel(UnitModelController model) => _model = model;

    /// <summary>Returns no entity, because UnitEntityCreator or a script creates the unit's entity.</summary>
    public override Entity Convert() => default;

    protected override void OnFirstRun() { }

    public void Die() => OnDeath?.Invoke(this);
}
