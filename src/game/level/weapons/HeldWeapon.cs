// How units hold a weapon and move with it.
namespace Demo.Scripts.Runtime.Base
{
    public sealed class Weapon : Component
    {
        [Authored] BodyClip? _reloadClip;

        /// <summary>How it is held up and how it is carried: as all of its kind, or with a movement of its own.</summary>
        [Authored] BodyClip? _aimingClip = new() { Lowers = false }, _overlayPose = new() { Lowers = false };
        [Authored] List<BodyClip> _shotClips = [];
        int _scopeIndex;

        /// <summary>Points that the eye looks through, in turn.</summary>
        [Authored] public List<Transform> scopes = [];

        /// <summary>It is short: both hands hold its handle.</summary>
        [Authored] public bool HandsTogether;

        /// <summary>Where the weapon sits in the hand.</summary>
        [Authored] public Vector3 BoneLocation;
        [Authored] public Quaternion BoneRotation = Quaternion.Identity;

        public BodyClip? ReloadClip => _reloadClip;

        /// <summary>Returns one of the movements for a shot, drawn by chance.</summary>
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

    /// <summary>Where each kind of weapon sits in the hands; without an entry, as the weapon itself says.</summary>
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
