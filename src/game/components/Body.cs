// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
namespace ecs;

public partial struct ViewLimits
{
    public Vector2 MaxHorizontalAngle;
    public Vector2 MaxVerticalAngle;
}

public partial struct SpawnedState
{
    public string? Name;
}

[AuthoredRecord]
public partial struct Party
{
    /// <summary>
    /// Holds bits, not one plain value: IsBad and IsGood test it against the group masks. A value
    /// with bits of neither group has NONE for both Allies and Enemies, so IsEnemy and IsFriendly
    /// are false for it whatever they are asked.
    /// </summary>
    [Authored] public EnumParty type;

    /// <summary>The sides that stand with this one. One that carries bits of both counts as bad.</summary>
    public readonly EnumParty Allies => IsBad ? EnumParty.GROUP_BAD : IsGood ? EnumParty.GROUP_GOOD : EnumParty.NONE;

    /// <summary>
    /// Asks IsBad first, as Allies does, and the two must keep the same order: a side with bits of
    /// both groups then has GROUP_BAD as allies and GROUP_GOOD as enemies, never one group as both.
    /// </summary>
    public readonly EnumParty Enemies => IsBad ? EnumParty.GROUP_GOOD : IsGood ? EnumParty.GROUP_BAD : EnumParty.NONE;

    readonly bool IsBad => (type & EnumParty.GROUP_BAD) != 0;

    readonly bool IsGood => (type & EnumParty.GROUP_GOOD) != 0;

    /// <summary>
    /// QUERY_SELF gives the exact bits of this side, where QUERY_ALLIES widens them to the whole
    /// group. A query not listed gives NONE, which shares no bit with anything.
    /// </summary>
    public readonly EnumParty Resolve(EnumQueryParty party) => party switch
    {
        EnumQueryParty.QUERY_ALLIES => Allies,
        EnumQueryParty.QUERY_ENEMIES => Enemies,
        EnumQueryParty.QUERY_SELF => type,
        _ => EnumParty.NONE,
    };

    /// <summary>
    /// One shared bit is enough. A dst with bits of both groups is therefore enemy and friend at
    /// once to a party that has a side.
    /// </summary>
    public readonly bool IsEnemy(EnumParty dst) => (dst & Enemies) != 0;

    public readonly bool IsFriendly(EnumParty dst) => (dst & Allies) != 0;
}

public partial struct Inflictor
{
    public Entity entity;
    public EnumParty party;

    /// <summary>
    /// Reads the side once and stores it beside the entity, so a later change of the origin's Party
    /// does not reach this copy.
    /// </summary>
    public void AssignFrom(Entity origin) => (entity, party) = (origin, origin.Get<Party>().type);

    /// <summary>Keeps the side on which the origin stands now, whatever becomes of it.</summary>
    public static void AddTo(Entity origin, Entity dest) => AddTo(origin, origin.Get<Party>(), dest);

    /// <summary>
    /// For a caller that has the Party at hand: the origin's own component is not read, and only
    /// the type of the given one is kept.
    /// </summary>
    public static void AddTo(Entity origin, Party party, Entity dest) => AddTo(new Inflictor { entity = origin, party = party.type }, dest);

    public static void AddTo(Inflictor src, Entity dest) => dest.Set(src);
}

public partial struct Abilities
{
}

public partial struct Stamina
{
    public uint max;
    public uint current;

    /// <summary>
    /// The cast makes the division fractional: 30 of 120 gives 0.25, where whole numbers would give
    /// 0. The share is a finite number only with max above zero.
    /// </summary>
    public readonly float normalized => current / (float)max;
}

[Korvel.Vosk.Bindings.Referable]
public partial struct DamageEvent
{
    public Entity inflictor;
    public Entity receiver;
    public DamageData data;
}

public partial struct PushEvent
{
    public Vector3 direction;
    public float power;
    public float ttl;
}

[AuthoredRecord]
public partial struct CollisionRect
{
    [Authored] public Vector3 pos;
    [Authored] public Vector3 fwd;
    [Authored] public float width;
    [Authored] public float length;
}

public partial struct CollisionCircle
{
    public Vector3 pos;
    public Vector3 fwd;
    public float radius;
    public float sector;
}

public partial struct CollisionFilter
{
    /// <summary>
    /// Both are made on first use, as a default struct has neither. ForgetContact only adds to the
    /// first; GetContacts empties and refills the second.
    /// </summary>
    List<Entity>? _forgotten, _contacts;

    public EnumParty party;

    /// <summary>Written by whoever looks for collisions.</summary>
    [Korvel.Vosk.Bindings.NotForScripts] public List<Entity>? ActualContacts;

    /// <summary>The present contacts without the forgotten ones.</summary>
    public List<Entity> GetContacts()
    {
        // One list serves each call, so the result of an earlier call changes with the next one.
        // Whoever needs the contacts for longer must copy them.
        _contacts ??= [];
        _contacts.Clear();
        foreach (var contact in ActualContacts ?? [])
            if (!ContactIsForgotten(contact))
                _contacts.Add(contact);
        return _contacts;
    }

    public void ForgetContact(Entity entity)
    {
        // The check keeps an entity from being listed twice. ActualContacts is not touched:
        // ContactIsActual can still be true for a forgotten contact, and only GetContacts leaves
        // it out.
        if (!ContactIsForgotten(entity))
            (_forgotten ??= []).Add(entity);
    }

    public readonly bool ContactIsForgotten(Entity entity) => _forgotten?.Contains(entity) == true;

    public readonly bool ContactIsActual(Entity entity) => ActualContacts?.Contains(entity) == true;
}

public partial struct TTL
{
    public float ttl;
}
