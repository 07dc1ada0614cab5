// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
namespace ecs;

public partial struct MovementInputComponent
{
    public Vector3 axis;
}

public partial struct UnitAimComponent
{
    public float aimSpeed;
}

public partial struct MovementLinearDestination
{
    public Vector3 startPos;
    public Vector3 endPos;
    public float ttl;
    public float spawnTime;

    /// <summary>
    /// Sets all four fields, so a component that has been used can be started anew. The start time
    /// is not passed in but taken from Clock.Time at the call; call this when the movement begins,
    /// not when it is planned.
    /// </summary>
    public void Init(Vector3 startPos, Vector3 endPos, float ttl) =>
        (this.startPos, this.endPos, this.ttl, spawnTime) = (startPos, endPos, ttl, Clock.Time);
}

public partial struct MovementLinear
{
    public Vector3 dir;
    public float speed;
}

public partial struct MovementBezier
{
    public float max_ttl;
    public float curr_ttl;
    public Vector3 bz_p1;
    public Vector3 bz_p2;
    public Vector3 bz_p3;
    public Vector3 bz_p4;
}
