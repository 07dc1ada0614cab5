// Finds out how high the player's cover is, and whether an enemy aims at him.
namespace Korvel.Vosk;

sealed class Hideout(Entity unit)
{
    const float Interval = 0.2f, Highest = 1.5f, Lowest = 0.6f;

    static readonly FilterQuery Units = new FilterQuery().With<ecs.UnitView>().With<ecs.Party>().With<ecs.Health>().Without<ecs.DisabledTag>();

    float _wait;

    /// <summary>Height of the cover's edge above the player's feet, in metres. Null if he is not behind a low cover.</summary>
    public float? Edge { get; private set; }

    public bool IsAimedAt { get; private set; }

    public void Step(float time, bool isHidden)
    {
        if (!isHidden)
        {
            _wait = 0;
            Edge = null;
            IsAimedAt = false;
            return;
        }
        _wait -= time;
        if (_wait > 0)
            return;
        _wait = Interval;
        Edge = FindEdge();
        IsAimedAt = false;
        foreach (var other in Units.In(unit.World!))
            IsAimedAt |= IsAimingEnemy(other);
    }

    static bool IsAimingEnemy(Entity other) =>
        other.Get<ecs.Party>().type == EnumParty.EVIL && other.Get<ecs.Health>().IsAlive && other.Get<ecs.UnitView>().Model is { IsAiming: true };

    float? FindEdge()
    {
        if (unit.Get<ecs.CurrentCover>().Entity is not { IsAlive: true } cover)
            return null;
        var at = unit.Get<ecs.TRS>().pos;
        var ahead = cover.Get<ecs.TRS>().forward;
        float edge = 0;
        for (float distance = 0.5f; distance < 1; distance += 0.2f)
            if (Physics.Raycast(at + ahead * distance + Vector3.UnitY * Highest, -Vector3.UnitY, out var top, Highest, Layers.MaskOf("Wall")))
                edge = MathF.Max(edge, top.Point.Y - at.Y);
        return edge > Lowest ? edge : null;
    }
}
