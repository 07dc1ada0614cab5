namespace Korvel.Engine;

/// <summary>A shape that rays, overlaps and triggers meet. It follows the transform of its object.</summary>
public abstract partial class Collider : Component;
