namespace Korvel.Vosk;

public sealed partial class UnitModelController
{
    const string RIM_COLOR = "_RimColor", RIM_MIN = "_RimMin", RIM_MAX = "_RimMax", BASE_COLOR = "_BaseColor", TINT = "_Color", DANGER = "_Danger",
        FALLEN = "_Fallen";

    const float HitLightSeconds = 0.09f, FallSeconds = 0.5f, LightUpSeconds = 0.6f;

    static readonly Color HitLight = new(3.6f, 3.2f, 2.8f);

    /// <summary>Color that covers a frozen body.</summary>
    static readonly Color Ice = new(0.22f, 0.52f, 0.75f, 0.72f);

    static readonly int VisibleBodyLayer = Layers.IndexOf("Default"), HiddenBodyLayer = Layers.IndexOf("PlayerBody");

    /// <summary>Copies of the body's materials with their original colors. Revive restores the body's color from these copies.</summary>
    Material[] _materials = [];
    [Authored] List<Renderer> _bodyRenderers = [];
    [Authored] Color _defaultOutlineColor = new(247 / 255f, 217 / 255f, 20 / 255f);

    Color _baseColor = Color.White;
    float _hitLight;
    Outline _highlight = null!;
    HighlightData? _highlightData;

    public struct HighlightData
    {
        public Color Color;
        public float Width;
        public HighlightMode Mode;
    }

    public void EnableBody() => _bodyRenderers.ForEach(renderer => renderer.Object.Layer = VisibleBodyLayer);

    public void DisableBody() => _bodyRenderers.ForEach(renderer => renderer.Object.Layer = HiddenBodyLayer);

    /// <summary>Colors the edges of the body. NONE removes the color.</summary>
    [NotForScripts]
    public void SetColorMark(EnumColorMarkType colorMarkType, float rimMin, float rimMax)
    {
        var color = EquipmentExtension.GetColorByColorMark(colorMarkType);
        if (colorMarkType == EnumColorMarkType.NONE)
            rimMin = rimMax = 2;
        foreach (var material in _renderer!.Materials)
        {
            material.SetColor(RIM_COLOR, color);
            material.SetFloat(RIM_MIN, rimMin);
            material.SetFloat(RIM_MAX, rimMax);
        }
    }

    /// <summary>Colors the edges of an enemy, so that it is easier to see.</summary>
    [NotForScripts]
    public void SetDanger(bool isDangerous)
    {
        foreach (var material in _renderer!.Materials)
            material.SetFloat(DANGER, isDangerous ? 1 : 0);
    }

    /// <summary>Lights up the player after his fall, so that he can be seen in the dark.</summary>
    IEnumerator LightUp()
    {
        yield return new WaitSeconds(FallSeconds);
        for (float part = 0; part < 1; )
        {
            part = MathF.Min(1, part + Clock.DeltaTime / LightUpSeconds);
            SetFallen(part);
            yield return null;
        }
    }

    /// <param name="light">How much of the light for the fallen player reaches the body, from 0 to 1.</param>
    void SetFallen(float light)
    {
        foreach (var material in _renderer!.Materials)
            material.SetFloat(FALLEN, light);
    }

    [NotForScripts]
    public void SetFrozen(bool isFrozen)
    {
        foreach (var material in _renderer!.Materials)
            material.SetColor(TINT, isFrozen ? Ice : default);
    }

    [NotForScripts]
    public void SetBaseColor(Color color)
    {
        _baseColor = color;
        Paint(color);
    }

    /// <summary>After a hit, changes the unit's color from bright back to normal, a little in each frame.</summary>
    void StepHitLight(float time)
    {
        if (_hitLight <= 0)
            return;
        _hitLight = MathF.Max(0, _hitLight - time / HitLightSeconds);
        Paint(Color.Lerp(_baseColor, HitLight.WithAlpha(_baseColor.A), _hitLight));
    }

    void Paint(Color color)
    {
        foreach (var material in _renderer!.Materials)
            material.SetColor(BASE_COLOR, color);
    }

    public void Highlight(bool state) => _highlight.Enabled = state;

    public void RestoreHighlightData()
    {
        _highlightData ??= new() { Color = _defaultOutlineColor, Width = 2, Mode = HighlightMode.OutlineVisible };
        _highlight.Color = _highlightData.Value.Color;
        _highlight.Width = _highlightData.Value.Width;
        _highlight.Mode = _highlightData.Value.Mode;
    }

    /// <summary>Changes the outline until RestoreHighlightData is called.</summary>
    public void OverrideHighlightData(Color color, float width) => (_highlight.Color, _highlight.Width) = (color, width);

    public void SetHighlightData(Color color, HighlightMode mode)
    {
        _highlightData = _highlightData!.Value with { Color = color, Mode = mode };
        (_highlight.Color, _highlight.Mode) = (color, mode);
    }

    public void SetHighlightMode(HighlightMode mode)
    {
        _highlightData = _highlightData!.Value with { Mode = mode };
        _highlight.Mode = mode;
    }

    public void SetHighlightWidth(float width)
    {
        _highlightData = _highlightData!.Value with { Width = width };
        _highlight.Width = width;
    }
}
