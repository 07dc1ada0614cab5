// Scenes and templates use these classes to add data to the entities of their objects. For example, CoverAuthoringComponent adds a Cover.
using Korvel.Vosk.EntityConversion;

namespace ecs
{
    /// <summary>
    /// The empty body is enough: the inherited Process sets data on the entity just as it was
    /// authored. ShootableAC also looks for this component on its own object to tell a cover from
    /// other targets.
    /// </summary>
    public sealed class CoverAuthoringComponent : EntityAuthoringComponent<Cover>;

    public sealed class CoverLinkAuthoringComponent : EntityAuthoringComponent<CoverLink>;

    public sealed class SpawnerAC : EntityAuthoringComponent<Spawner>;

    /// <summary>
    /// ConvertToEntity sets a TRS from the object's Transform before the components run, so the
    /// authored data is set after that one. The same goes for Animated when the object or a child
    /// has an Animator.
    /// </summary>
    public sealed class TRSAuthoringComponent : EntityAuthoringComponent<TRS>;

    public sealed class AnimatedAuthoringComponent : EntityAuthoringComponent<Animated>;

    public sealed class PersonViewPointsAuthoringComponent : EntityAuthoringComponent<PersonViewPoints>;

    public sealed class BarrelRadiusAuthoringComponent : EntityAuthoringComponent<BarrelRadius>;

    public sealed class CameraHeadAuthoringComponent : EntityAuthoringComponent<CameraHead>;

    [AlsoNamed("Korvel.Vosk.CollisionAuthoringComponent")]
    public sealed class CollisionRectAuthoringComponent : EntityAuthoringComponent<CollisionRect>;

    [AlsoNamed("Korvel.Vosk.CollisionAreaSyncPosWithTRSTagAuthoringComponent")]
    public sealed class CollisionAreaSyncPosWithTRSTagAuthoringComponent : EntityAuthoringComponent<CollisionAreaSyncPosWithTRSTag>;

    public sealed class ConvoyUnitAuthoringComponent : EntityAuthoringComponent<ConvoyUnit>;

    public sealed class DrivableAuthoringComponent : EntityAuthoringComponent<Drivable>;

    public sealed class HealthBarOffsetsAC : EntityAuthoringComponent<HealthBarOffsets>;

    public sealed class HighlightAuthoringComponent : EntityAuthoringComponent<Highlight>;

    public sealed class CanActivateTagAuthoringComponent : EntityAuthoringComponent<CanActivateTag>;

    public sealed class ForceUnscopeOnKillTagAuthoringComponent : EntityAuthoringComponent<ForceUnscopeOnKillTag>;

    public sealed class HelicopterTagAuthoringComponent : EntityAuthoringComponent<HelicopterTag>;

    public sealed class IgnoreTargetVisibilityTagAuthoringComponent : EntityAuthoringComponent<IgnoreTargetVisibilityTag>;

    public sealed class IgnorePilotTagAC : EntityAuthoringComponent<IgnorePilotTag>;

    public sealed class PilotTagAuthoringComponent : EntityAuthoringComponent<PilotTag>;

    public sealed class DestructibleAC : EntityAuthoringComponent<Destructible>
    {
        [Authored] SceneObject? _core;
        [Authored] List<SceneObject> _details = [], _ignoredDetails = [];

        /// <summary>
        /// Builds the component from the fields above and does not call base.Process, so the
        /// inherited data has no effect here. The lists are passed on without making new ones.
        /// </summary>
        public override void Process(Entity entity) =>
            entity.Set(new Destructible { Core = _core, Details = _details, IgnoredDetails = _ignoredDetails });
    }

    /// <summary>Cameras for one stage of a level. They are inactive until the stage begins.</summary>
    public sealed class OverrideStageCameraAC : EntityAuthoringComponent<OverrideStageCamera>
    {
        [Authored] VirtualCamera? _firstPerson, _thirdPerson, _firstPersonAim, _thirdPersonAim;

        public override void Process(Entity entity)
        {
            // Replaces the whole of data, so anything authored in the inherited field is lost.
            // Each call to Rest also switches its camera off, which makes this more than a plain
            // assignment.
            data = new()
            {
                FirstPerson = Rest(_firstPerson), ThirdPerson = Rest(_thirdPerson),
                FirstPersonAim = Rest(_firstPersonAim), ThirdPersonAim = Rest(_thirdPersonAim),
            };
            base.Process(entity);
        }

        /// <summary>
        /// Wraps a camera as a custom one. A slot left empty in the scene, or a camera that is no
        /// longer alive, gives null, so whoever reads the four cameras must expect null.
        /// </summary>
        static CameraItem? Rest(VirtualCamera? camera)
        {
            if (!camera.IsAlive())
                return null;
            camera.Object.SetActive(false);
            return new() { type = EnumCameraType.CUSTOM, camera = camera };
        }
    }
}

namespace Korvel.Vosk
{
    public sealed class IsDTPathForStageAC : EntityAuthoringComponent<ecs.IsDTPathForStageTag>;

    public sealed class PartyAuthoringComponent : EntityAuthoringComponent<ecs.Party>;

    public sealed class SpawnedStateAuthoringComponent : EntityAuthoringComponent<ecs.SpawnedState>
    {
        [Authored, SheafConfig(typeof(ProtoCharacter))] string _name = "";

        public string Who => _name;

        public override void Process(Entity entity)
        {
            data.Name = _name;
            base.Process(entity);
        }
    }

    public sealed class TargetLevelStageAC : EntityAuthoringComponent<ecs.TargetLevelStage>
    {
        [Authored] int _targetWave;

        public override void Process(Entity entity)
        {
            data.Index = _targetWave;
            base.Process(entity);
        }
    }

    public sealed class AimPointAC : EntityAuthoringComponent<ecs.AimPoint>
    {
        [Authored] int _stage;

        public override void Process(Entity entity)
        {
            data.Transform = Transform;
            data.ID = _stage;
            base.Process(entity);
        }
    }

    public sealed class PathPointAC : EntityAuthoringComponent<ecs.PathPoint>
    {
        public override void Process(Entity entity)
        {
            // Sets a TRS of its own, so the point has one even when its entity was not made by
            // ConvertToEntity.
            entity.Set(new ecs.TRS(Transform));
            // The position is read once, during conversion; moving the object later does not
            // change it here.
            data.Position = Transform.Position;
            base.Process(entity);
        }
    }

    /// <summary>Gives a unit its path. The children of _path are the points of the path.</summary>
    public sealed class TargetPathAC : EntityAuthoringComponent<ecs.TargetPath>
    {
        [Authored] Transform? _path;

        public override void Process(Entity entity)
        {
            // Without a living _path, data.Path keeps its authored value. Nothing is shared
            // between units: two that name the same _path each call CreatePathEntity for it.
            if (_path.IsAlive())
                data.Path = UnitEntityCreator.CreatePathEntity(_path);
            base.Process(entity);
        }
    }

    public sealed class DTPathAC : EntityAuthoringComponent<ecs.DTPath>
    {
        public override void Process(Entity entity)
        {
            data.Spline = GetComponent<SplineComputer>();
            base.Process(entity);
        }
    }

    public sealed class DTPathFollowerAC : EntityAuthoringComponent<ecs.DTPathFollower>
    {
        /// <summary>
        /// Has to be assigned in the scene: null! merely silences the compiler, and Process reads
        /// _follower.spline without a check.
        /// </summary>
        [Authored] SplineFollower _follower = null!;

        public override void Process(Entity entity)
        {
            data.Follower = _follower;
            data.SetSpline(_follower.spline);
            base.Process(entity);
        }
    }

    /// <summary>A junction of paths. The object also needs a SplineNode.</summary>
    public sealed class DTPathConnectorAC : EntityAuthoringComponent<ecs.DTPathConnector>
    {
        public override void Process(Entity entity)
        {
            data.Node = GetComponent<SplineNode>();
            base.Process(entity);
        }
    }

    /// <summary>Clothes that a unit wears as soon as it is created.</summary>
    public sealed class DressesAC : EntityAuthoringComponent<ecs.Dresses>
    {
        [Authored, SheafConfig(typeof(ProtoUnitEquipment))] List<string> _dresses = [];

        public override void Process(Entity entity)
        {
            // Here the base call comes first. AddUnitDresses works on the entity, and a later Set
            // of data would go over anything it had written to Dresses.
            base.Process(entity);
            UnitNatives.AddUnitDresses(entity, _dresses.ConvertAll(G.Configs.Get<ProtoUnitEquipment>));
        }
    }

    public sealed class PlayerWeaponAC : EntityAuthoringComponent<ecs.PlayerWeapon>
    {
        [Authored] EnumItemType _type;

        public override void Process(Entity entity)
        {
            data.Type = _type;
            base.Process(entity);
        }
    }

    public sealed class RBAuthoringComponent : EntityAuthoringComponent<ecs.RB>
    {
        [Authored] RigidBody? _rigidbody;

        public override void Process(Entity entity)
        {
            // An assigned body wins, for example one on a child object; otherwise the body on this
            // object is used. OrNull comes first because ?? reacts to a real null only and not to
            // a destroyed object.
            data.rb = _rigidbody.OrNull() ?? GetComponent<RigidBody>();
            base.Process(entity);
        }
    }

    public sealed class RigidbodyPartsAC : EntityAuthoringComponent<ecs.RigidbodyParts>
    {
        [Authored] List<RigidBody> _rigidbodies = [];

        public override void Process(Entity entity)
        {
            data.Rigidbodies = new(_rigidbodies);
            base.Process(entity);
        }
    }

    public sealed class ScriptableActionsAC : EntityAuthoringComponent<ecs.ScriptableActions>
    {
        [Authored] ScriptableAction[] _actions = [];

        public override void Process(Entity entity)
        {
            data.Actions = [.. _actions];
            base.Process(entity);
        }
    }

    public sealed class ViewLimitsAC : EntityAuthoringComponent<ecs.ViewLimits>
    {
        /// <summary>Limits for the angle of the camera, in degrees: first the smallest angle, then the largest.</summary>
        [Authored] Vector2 _maxHorizontalAngle, _maxVerticalAngle;

        public override void Process(Entity entity)
        {
            data.MaxHorizontalAngle = _maxHorizontalAngle;
            data.MaxVerticalAngle = _maxVerticalAngle;
            base.Process(entity);
        }
    }

    public sealed class WheelsAC : EntityAuthoringComponent<ecs.Wheels>
    {
        [Authored] Transform[] _wheels = [];

        public override void Process(Entity entity)
        {
            data.Transforms = [.. _wheels];
            base.Process(entity);
        }
    }

    public class ShootableScriptAC : EntityAuthoringComponent<ecs.Shootable>
    {
        [Authored, SheafConfig(typeof(ConfShootable))] string _config = "";

        public string What => _config;

        public override void Process(Entity entity)
        {
            // The config stays in data because ShootableAC reads data.Config again after this
            // method.
            data.Config = G.Configs.Get<ConfShootable>(_config);
            base.Process(entity);
            // Starts last, when the Shootable is already on the entity, so that the script can
            // find it there.
            UnitParts.StartScript(data.Config.script, entity);
        }
    }

    /// <summary>An object that can be damaged, for example a cover. The health of covers depends on the player's equipment, not on _health.</summary>
    public sealed class ShootableAC : ShootableScriptAC
    {
        [Authored] int _health;
        [Authored] bool _doubleHP, _isImmortal;
        [Authored] Collider[] _cols = [];

        /// <summary>
        /// Needs at least one collider and some source of health. _isImmortal plays no part in the
        /// answer.
        /// </summary>
        public bool CanBreak => _cols.Length > 0 && HasHealth;

        /// <summary>
        /// A cover counts even with _health at 0, since Process works out its health from the
        /// equipment.
        /// </summary>
        bool HasHealth => _health > 0 || GetComponent<ecs.CoverAuthoringComponent>() != null;

        public override void Process(Entity entity)
        {
            // The base call must come first: it loads data.Config, whose damage_resolver is read
            // at the end. It also starts the script, which therefore happens before Health and the
            // colliders are set.
            base.Process(entity);
            entity.Add<ecs.DamageableTag>();
            entity.Set(new ecs.DamageableColliders { Colliders = [.. _cols] });
            float health = _health;
            // For a cover total of 300, _doubleHP gives 600 and without it 300, whatever _health
            // says. Another object with _health 50 starts at 50 of 50, and _doubleHP does not
            // count.
            if (GetComponent<ecs.CoverAuthoringComponent>() != null)
                health = StatsHelper.GetHpCoverTotal(G.Character.Equipment) * (_doubleHP ? 2 : 1);
            entity.Set(new ecs.Health { Current = health, Max = health, IsImmortal = _isImmortal });
            entity.Get<ecs.DamageResolver>().Resolver = data.Config!.damage_resolver;
        }
    }

    public sealed class EntitiesInTriggerAC : EntityAuthoringComponent<ecs.EntitiesInTrigger>
    {
        /// <summary>
        /// The entity's component gets this very list, so what the trigger methods add and remove
        /// shows there without another Set.
        /// </summary>
        readonly List<Entity> _entities = [];
        /// <summary>
        /// Kept so that the object's own colliders do not put it on its own list.
        /// </summary>
        Entity _self;

        public override void Process(Entity entity)
        {
            _self = entity;
            data.Entities = _entities;
            base.Process(entity);
        }

        /// <summary>
        /// Drops dead entities at each physics step, because one that dies inside the trigger need
        /// not have left it first.
        /// </summary>
        protected override void OnPhysicsStep() => _entities.RemoveAll(static entity => !entity.IsAlive);

        protected override void OnTriggerEntered(Collider other)
        {
            var entity = EntityOf(other);
            // Colliders that belong to no living entity are ignored, and an entity with several
            // colliders is listed once.
            if (entity.IsAlive && !entity.SameAs(_self) && !_entities.Contains(entity))
                _entities.Add(entity);
        }

        protected override void OnTriggerLeft(Collider other) => _entities.Remove(EntityOf(other));

        /// <summary>
        /// Searches upwards, since a collider may sit on a child while the EntityProvider is on the
        /// converted object. No provider gives the empty entity.
        /// </summary>
        static Entity EntityOf(Collider collider) => collider.GetComponentInParent<EntityProvider>()?.Entity ?? default;
    }

    public sealed class MaterialsAC : EntityAuthoringComponent<ecs.MaterialsComponent>
    {
        [Authored] Renderer[] _renderers = [];

        public override void Process(Entity entity)
        {
            // Flattens the renderers in order: two with 2 and 3 materials give 5 entries, with
            // nothing to tell which renderer each came from.
            data.Materials = [.. _renderers.SelectMany(static renderer => renderer.Materials)];
            base.Process(entity);
        }
    }

    public sealed class ObjectMaterialsAC : EntityAuthoringComponent<ecs.ObjectMaterials>
    {
        [Authored] List<Renderer> _renderers = [];

        public override void Process(Entity entity)
        {
            data.Renderers = _renderers;
            base.Process(entity);
        }
    }

    public sealed class OldEnemyCombatActionTagAuthoringComponent : EntityAuthoringComponent<ecs.OldEnemyCombatActionTag>;
}
