namespace Korvel.Vosk;

/// <summary>Covers the whole screen; while anything of it is seen, it takes the touches.</summary>
public sealed class FadeWindow : ParameterlessWindow
{
    [Authored] CanvasGroup _group = null!;

    Tween? _fade;

    public override int ZOrder => -19;

    public void SetFade(float value) => (_group.Alpha, _group.BlocksPointer) = (value, value > 0);

    /// <summary>Darkens or lightens the picture over time; a fade that still runs ends.</summary>
    public void Fade(float value, float time)
    {
        _fade?.Kill();
        _fade = Tweens.Float(_group.Alpha, value, time, SetFade).OwnedBy(_group);
    }

    protected override void OnInit() => SetFade(0);
}
