namespace Korvel.Vosk.Core;

public static partial class CanvasExtensions
{
    public static Vector3 ViewportToCanvasPosition(this Canvas canvas, Vector3 viewportPosition) => canvas.FromViewport(viewportPosition);
}
