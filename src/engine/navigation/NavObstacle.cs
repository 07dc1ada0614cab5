namespace Korvel.Engine;

public sealed class NavObstacle : Component
{
    [Authored] public Vector3 Size = new(0.6f, 1.8f, 0.6f);

    /// <summary>Whether agents always walk around this obstacle. If false, they push past when the detour is too long.</summary>
    [Authored] public bool IsWall;

    protected internal override void OnEnabled()
    {
        var position = Transform.Position;
        NavMesh.Current.Add(this, new(new(position.X, position.Z), new Vector2(Size.X, Size.Z) / 2, Maths.ToEuler(Transform.Rotation).Y, position.Y, position.Y + Size.Y),
            isPerson: !IsWall);
    }

    protected internal override void OnDisabled() => NavMesh.Current.Remove(this);
}
