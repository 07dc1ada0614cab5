namespace Korvel.Vosk;

/// <summary>Leaves a mark where a bullet has hit. Uneven surfaces get no mark.</summary>
public sealed class BulletMark : Component
{
    /// <summary>Length of the ray that looks for the visible surface behind the collider, in metres.</summary>
    const float Depth = 0.6f;

    /// <summary>Metres by which a surface can be uneven and still get a mark.</summary>
    const float Gap = 0.012f;

    /// <summary>Rays that measure the surface start this many metres in front of it.</summary>
    const float Above = 0.1f;

    static readonly Vector2[] Corners = [new(-1, -1), new(1, -1), new(1, 1), new(-1, 1)];

    /// <summary>Metres by which the mark may move sideways to a flat spot.</summary>
    static readonly float[] Aside = [0, 0.05f, -0.05f, 0.1f, -0.1f, 0.15f, -0.15f];

    [Authored] string _effect = "";
    [Authored] float _radius = 0.06f;

    readonly NearSurfaces _near = new();
    bool _isNew;

    /// <summary>The object has no position yet, so the mark has to wait for OnLateUpdate.</summary>
    protected override void OnEnabled() => _isNew = true;

    protected override void OnLateUpdate()
    {
        if (!_isNew)
            return;
        _isNew = false;
        var direction = -Transform.Forward;
        _near.Find(Transform.Position + direction * Depth / 2, Depth);
        if (_near.Meet(Transform.Position - direction * 0.05f, direction, Depth) is not { } hit)
            return;
        var right = Vector3.Cross(Vector3.UnitY, hit.Normal).Normalized();
        foreach (float aside in Aside)
            if (_near.Meet(hit.Point + right * aside + hit.Normal * Above, -hit.Normal, Above * 2) is { } met && IsFlat(met.Point, met.Normal))
            {
                Effects.Play(_effect, met.Point, met.Normal).Ground = met.Of;
                return;
            }
    }

    bool IsFlat(Vector3 middle, Vector3 normal)
    {
        var right = Vector3.Cross(MathF.Abs(normal.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX, normal).Normalized();
        var up = Vector3.Cross(normal, right);
        foreach (var corner in Corners)
        {
            var from = middle + (right * corner.X + up * corner.Y) * _radius + normal * Above;
            if (_near.Meet(from, -normal, Above + Gap) is not { } met || Vector3.Distance(met.Point, from) < Above - Gap)
                return false;
        }
        return true;
    }
}
