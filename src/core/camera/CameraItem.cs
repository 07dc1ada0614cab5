using Korvel.Autogen;

namespace Korvel.Vosk.Core;

/// <summary>One of the rig's views: which kind it is, and the camera that shows it.</summary>
[AuthoredRecord]
public sealed class CameraItem
{
    [Authored] public EnumCameraType type;
    [Authored] public VirtualCamera? camera;
}
