namespace Korvel.Engine;

/// <summary>Something that agents walk around while it is enabled.</summary>
public sealed class NavObstacle : Component
{
    [Authored] public Vector3 Size = new(0.6f, 1.8f, 0.6f);

    protected internal override void OnEnabled() => NavMesh.Current.Add(this,
        new(new(Transform.Position.X, Transform.Position.Z), new Vector2(Size.X, Size.Z) / 2, Transform.LocalEuler.Y));

    protected internal override void OnDisabled() => NavMesh.Current.Remove(this);
}
