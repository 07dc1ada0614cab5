namespace Korvel.Pictures;

/// <summary>Scales, moves and tints an object over time, for scenes that show an animation.</summary>
public sealed class Grower : Component
{
    [Authored] public float From = 1, To = 1, Begin, Seconds = 1, Until = 99, Arc;
    [Authored] public Vector3 Fly;
    [Authored] public float TurnSpeed;
    [Authored] public Color Tint, Rim;
    [Authored] public bool IsTinted, Stays;
    [Authored] public string Plays = "";
    Vector3 _start;
    bool _played;

    protected override void OnCreated() => _start = Transform.LocalPosition;

    protected override void OnUpdate()
    {
        float part = (float)Math.Clamp((Clock.Time - Begin) / Seconds, 0, 1);
        bool isRunning = Clock.Time >= Begin && Clock.Time <= Until;
        Transform.LocalScale = new(isRunning || Stays ? From + (To - From) * part : 0.0001f);
        Transform.LocalPosition = _start + Fly * part + new Vector3(0, 4 * part * (1 - part) * Arc, 0);
        if (TurnSpeed != 0)
            Transform.LocalEuler = TurnSpeed * (float)Clock.Time * new Vector3(1, 0.4f, 0);
        if (Plays.Length > 0 && !_played && Clock.Time >= Begin)
        {
            _played = true;
            Effects.Play(Plays, Transform.Position, Transform.Forward);
        }
        if (!IsTinted)
            return;
        foreach (var renderer in GetComponentsInChildren<Renderer>())
        {
            var material = renderer.Materials[0];
            material.SetColor("_Color", isRunning ? Tint : default);
            material.SetColor("_RimColor", isRunning ? Rim : default);
            material.SetFloat("_RimMin", 0.35f);
            material.SetFloat("_RimMax", 1f);
        }
    }
}
