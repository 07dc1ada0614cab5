namespace Korvel.Vosk.Core;

/// <summary>Keeps its element from leaving the screen on the left or right.</summary>
public sealed class HoldRectangleInCanvas : Component
{
    const float OFFSET = 20;

    protected override void OnLateUpdate()
    {
        var rect = (RectTransform)Transform;
        float limit = MathF.Max(0, UI.Canvas.Size.X / 2 - rect.Width / 2 - OFFSET), x = Math.Clamp(rect.AnchoredPosition.X, -limit, limit);
        if (x != rect.AnchoredPosition.X)
            rect.AnchoredPosition = rect.AnchoredPosition with { X = x };
    }
}
