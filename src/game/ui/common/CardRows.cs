namespace Korvel.Vosk;

/// <summary>Rows of a card that are only there when they mean something.</summary>
public static class CardRows
{
    /// <summary>The switch for vibration, which is not there where nothing can shake.</summary>
    /// <param name="height">By so much the card gets lower without the row.</param>
    public static void BeginVibration(Toggle box, float height)
    {
        box.Changed.Add(_ => GameSettings.VibrationToggle());
        var row = (RectTransform)box.Transform.Parent!;
        if (!Vibration.IsSupported)
            SetRowActive(row, false, height);
    }

    /// <summary>Shows or hides a row of a card. What is below moves up to its place, and the card gets lower.</summary>
    public static void SetRowActive(RectTransform row, bool isActive, float height)
    {
        if (isActive == row.Object.ActiveSelf)
            return;
        row.Object.SetActive(isActive);
        var card = (RectTransform)row.Parent!;
        var way = new Vector2(0, isActive ? -height : height);
        card.SizeDelta -= way;
        foreach (var child in card)
            if (child is RectTransform { AnchorMin.Y: 1 } below && below.AnchoredPosition.Y < row.AnchoredPosition.Y)
                below.AnchoredPosition += way;
    }
}
