// Cameras that a level brings along, and how they shake.
namespace ecs
{
    public struct OverrideStageCamera
    {
        public CameraItem? FirstPerson;
        public CameraItem? ThirdPerson;
        public CameraItem? FirstPersonAim;
        public CameraItem? ThirdPersonAim;
    }

    [AuthoredRecord]
    public struct CameraHead
    {
        [Authored] public Transform? Head;
    }
}

namespace Korvel.Vosk
{
    /// <summary>The game's shakes: the rig's own, and a slight one that also rolls the view, for a hit.</summary>
    public sealed class CameraCustomFeedbacks : CameraFeedbacks
    {
        const float Roll = 1.25f, Seconds = 0.2f;

        /// <summary>Strength of the shake in degrees; 0 is none.</summary>
        [Authored] float _smallShake;

        public void SmallShake()
        {
            if (_smallShake > 0)
                Host.Current.Store<CameraDirector>().Kick(new Vector3(1, 0, Roll) * _smallShake, Seconds);
        }
    }
}
