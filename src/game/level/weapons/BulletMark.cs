namespace Korvel.Vosk;

/// <summary>
/// Leaves a mark where a shot has struck. Its object looks back along the shot and stands on the box of what was hit, which is larger than
/// the thing itself. So the mark looks for the real surface behind that, and where it would not lie flat and whole there is none.
/// </summary>
public sealed class BulletMark : Component
{
    /// <summary>Metres from the box to the surface at most, and from the mark to the surface.</summary>
    const float Depth = 0.6f, Gap = 0.012f;

    /// <summary>From so far above the surface it is looked at.</summary>
    const float Above = 0.1f;

    static readonly Vector2[] Corners = [new(-1, -1), new(1, -1), new(1, 1), new(-1, 1)];

    /// <summary>Corrugated walls have room for it beside the point that was hit.</summary>
    static readonly float[] Aside = [0, 0.05f, -0.05f, 0.1f, -0.1f, 0.15f, -0.15f];

    [Authored] string _effect = "";
    [Authored] float _radius = 0.06f;

    readonly NearSurfaces _near = new();
    bool _isNew;

    /// <summary>Whoever takes it from the pool puts it in its place afterwards.</summary>
    protected override void OnEnabled() => _isNew = true;

    protected override void OnLateUpdate()
    {
        if (!_isNew)
            return;
        _isNew = false;
        var way = -Transform.Forward;
        _near.Find(Transform.Position + way * Depth / 2, Depth);
        if (_near.Meet(Transform.Position - way * 0.05f, way, Depth) is not { } hit)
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
