namespace Korvel.Vosk;

/// <summary>Hides rows of a card (a panel in a window) without leaving gaps.</summary>
public static class CardRows
{
    /// <summary>Lets a switch turn vibration on and off. Hides the row of the switch on machines that cannot vibrate.</summary>
    /// <param name="height">Height of the row, in canvas units.</param>
    public static void BeginVibration(Toggle box, float height)
    {
        box.Changed.Add(_ => GameSettings.VibrationToggle());
        var row = (RectTransform)box.Transform.Parent!;
        if (!Vibration.IsSupported)
            SetRowActive(row, false, height);
    }

    /// <summary>Shows or hides a row of a card, without leaving a gap.</summary>
    public static void SetRowActive(RectTransform row, bool isActive, float height)
    {
        if (isActive == row.Object.ActiveSelf)
            return;
        row.Object.SetActive(isActive);
        var card = (RectTransform)row.Parent!;
        var shift = new Vector2(0, isActive ? -height : height);
        card.SizeDelta -= shift;
        foreach (var child in card)
            if (child is RectTransform { AnchorMin.Y: 1 } below && below.AnchoredPosition.Y < row.AnchoredPosition.Y)
                below.AnchoredPosition += shift;
    }
}
