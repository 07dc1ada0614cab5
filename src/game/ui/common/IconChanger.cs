namespace Korvel.Vosk;

public sealed class IconChanger : Component
{
    [Authored] Image _iconImage = null!;

    public void SetIcon(string path) => _iconImage.Sprite = Assets.Load<Sprite>(path);
}
