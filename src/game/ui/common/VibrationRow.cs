namespace Korvel.Vosk;

/// <summary>The row of a card in which the player switches vibration. It is not there where nothing can shake.</summary>
public static class VibrationRow
{
    /// <param name="height">By so much the card gets lower without the row.</param>
    public static void Begin(Toggle box, float height)
    {
        box.Changed.Add(_ => GameSettings.VibrationToggle());
        var row = (RectTransform)box.Transform.Parent!;
        if (Vibration.IsSupported || !row.Object.ActiveSelf)
            return;
        row.Object.SetActive(false);
        var card = (RectTransform)row.Parent!;
        card.SizeDelta -= new Vector2(0, height);
        foreach (var child in card)
            if (child is RectTransform { AnchorMin.Y: 1 } below && below.AnchoredPosition.Y < row.AnchoredPosition.Y)
                below.AnchoredPosition += new Vector2(0, height);
    }
}
