// Cameras for single stages of a level, and camera shakes.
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
    /// <summary>Shakes the camera.</summary>
    public sealed class CameraCustomFeedbacks : CameraFeedbacks
    {
        const float Roll = 1.25f, Seconds = 0.2f;

        /// <summary>Strength of the small shake in degrees. If 0, there is no small shake.</summary>
        [Authored] float _smallShake;

        public void SmallShake()
        {
            if (_smallShake > 0)
                Host.Current.Store<CameraDirector>().Kick(new Vector3(1, 0, Roll) * _smallShake, Seconds);
        }
    }
}
