// Areas on the ground and who is inside them.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

[AuthoredRecord]
public struct CollisionRect
{
    [Authored] public Vector3 pos;
    [Authored] public Vector3 fwd;
    [Authored] public float width;
    [Authored] public float length;
}

public struct CollisionCircle
{
    public Vector3 pos;
    public Vector3 fwd;
    public float radius;
    public float sector;
}

public struct CollisionFilter
{
    List<Entity>? _forgotten, _contacts;

    public EnumParty party;

    /// <summary>Written by whoever looks for collisions.</summary>
    [NotForScripts] public List<Entity>? ActualContacts;

    /// <summary>The present contacts without the forgotten ones.</summary>
    public List<Entity> GetContacts()
    {
        _contacts ??= [];
        _contacts.Clear();
        foreach (var contact in ActualContacts ?? [])
            if (!ContactIsForgotten(contact))
                _contacts.Add(contact);
        return _contacts;
    }

    public void ForgetContact(Entity entity)
    {
        if (!ContactIsForgotten(entity))
            (_forgotten ??= []).Add(entity);
    }

    public readonly bool ContactIsForgotten(Entity entity) => _forgotten?.Contains(entity) == true;

    public readonly bool ContactIsActual(Entity entity) => ActualContacts?.Contains(entity) == true;
}

public struct EntitiesInTrigger
{
    public List<Entity>? Entities;
}
