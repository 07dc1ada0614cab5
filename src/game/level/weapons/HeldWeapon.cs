// The weapon object in a unit's hands: where the hands hold it, and which animations the unit plays with it.
namespace Demo.Scripts.Runtime.Base
{
    public sealed class Weapon : Component
    {
        [Authored] BodyClip? _reloadClip;

        /// <summary>The unit's poses while it aims or carries the weapon.</summary>
        [Authored] BodyClip? _aimingClip = new() { Lowers = false }, _overlayPose = new() { Lowers = false };
        [Authored] List<BodyClip> _shotClips = [];
        int _scopeIndex;

        /// <summary>The scopes of the weapon. Each call of GetAimPoint returns the next one.</summary>
        [Authored] public List<Transform> scopes = [];

        /// <summary>Not in use. <see cref="Korvel.Vosk.UnitModelController.SetAnimatorOverrideController"/> changes how a unit moves.</summary>
        [Authored] public Korvel.Vosk.AnimatorOverride? overrideController;

        /// <summary>True if both hands hold the grip.</summary>
        [Authored] public bool HandsTogether;

        /// <summary>Position and rotation of the weapon in the hand.</summary>
        [Authored] public Vector3 BoneLocation;
        [Authored] public Quaternion BoneRotation = Quaternion.Identity;

        public BodyClip? ReloadClip => _reloadClip;

        /// <summary>Animation that the unit plays when it fires, chosen at random. Null if the weapon has none.</summary>
        public BodyClip? ShotClip => _shotClips.Count > 0 ? _shotClips.RandomValue() : null;

        public BodyClip? AimingClip => _aimingClip;

        public BodyClip? OverlayPose => _overlayPose;

        public Transform GetAimPoint()
        {
            _scopeIndex = _scopeIndex + 1 < scopes.Count ? _scopeIndex + 1 : 0;
            return scopes[_scopeIndex];
        }
    }
}

namespace Korvel.Vosk
{
    [AuthoredRecord]
    public struct WeaponHold()
    {
        [Authored] public Vector3 Location;
        [Authored] public Quaternion Rotation = Quaternion.Identity;
    }

    [AuthoredRecord]
    public struct WeaponBoneOffset()
    {
        [Authored] public EnumItemType Type;
        [Authored] public WeaponHold Offset = new();
    }

    /// <summary>The position and rotation of weapons in a unit's hand, with one entry for each kind of weapon.</summary>
    [AuthoredRecord]
    public struct WeaponBoneOffsets
    {
        [Authored] public List<WeaponBoneOffset>? Offsets;

        public readonly WeaponHold GetByType(EnumItemType type)
        {
            foreach (var entry in Offsets ?? [])
                if (entry.Type == type)
                    return entry.Offset;
            return new();
        }

        public void Add(EnumItemType type, WeaponHold locRot) => (Offsets ??= []).Add(new() { Type = type, Offset = locRot });
    }
}
