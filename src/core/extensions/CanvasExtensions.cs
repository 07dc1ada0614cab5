namespace Korvel.Vosk.Core;

/// <summary>Converts positions between world, canvas and viewport. Canvas positions are measured from the centre, viewport positions go from 0 to 1.</summary>
public static partial class CanvasExtensions
{
    public static Vector3 WorldToCanvasPosition(this Canvas canvas, Vector3 worldPosition, Camera? camera = null) =>
        canvas.FromViewport((camera ?? Camera.Main)!.WorldToViewport(worldPosition));

    /// <summary>Returns the canvas position for a sign at a point of the world: far below the screen if the point is behind the camera.</summary>
    public static Vector3 FindPlaceForSign(this Canvas canvas, Vector3 worldPosition)
    {
        var seen = Camera.Main!.WorldToViewport(worldPosition);
        return seen.Z > 0 ? canvas.FromViewport(seen) : new(0, -canvas.Size.Y, 0);
    }

    public static Vector3 CanvasToViewportPosition(this Canvas canvas, Vector3 canvasPosition) =>
        new(canvasPosition.X / canvas.Size.X + 0.5f, canvasPosition.Y / canvas.Size.Y + 0.5f, 0);

    /// <summary>Returns the point of the world that is visible at a canvas position, dist metres from the camera.</summary>
    public static Vector3 CanvasToWorldPosition(this Canvas canvas, Vector3 canvasPosition, float dist, Camera? camera = null) =>
        dist < 0 ? Vector3.Zero : (camera ?? CameraManager.Main).ViewportToWorld(canvas.CanvasToViewportPosition(canvasPosition) with { Z = dist });

    public static Vector3 ScreenToCanvasPosition(this Canvas canvas, Vector3 screenPosition) =>
        canvas.FromScreen(new(screenPosition.X, screenPosition.Y));
}
