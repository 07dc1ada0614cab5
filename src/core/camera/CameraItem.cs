using Korvel.Autogen;

namespace Korvel.Vosk.Core;

/// <summary>A virtual camera, and the type by which the game selects it.</summary>
[AuthoredRecord]
public sealed class CameraItem
{
    [Authored] public EnumCameraType type;
    [Authored] public VirtualCamera? camera;
}
