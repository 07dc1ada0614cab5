namespace ecs;

/// <summary>A position, a rotation, or both.</summary>
public struct TR(Vector3 t, Quaternion r)
{
    public static readonly Vector3 empty_vector = new(float.NegativeInfinity);
    public static readonly Quaternion empty_quaternion =
        new(float.NegativeInfinity, float.NegativeInfinity, float.NegativeInfinity, float.NegativeInfinity);
    public static readonly TR empty = new(empty_vector, empty_quaternion);

    public Vector3 t { get; set; } = t;

    public Quaternion r { get; set; } = r;

    public static implicit operator TR(Transform tfm) => new(tfm.Position, tfm.Rotation);

    public static implicit operator TR(Vector3 t) => new(t, empty_quaternion);

    public static implicit operator TR(Quaternion r) => new(empty_vector, r);

    public static implicit operator Vector3(TR tr) => tr.t;

    public static implicit operator Quaternion(TR tr) => tr.r;

    public readonly void SetTo(Transform tfm)
    {
        if (!t.IsEmpty())
            tfm.Position = t;
        if (!r.IsEmpty())
            tfm.Rotation = r;
    }

    public readonly void SetTo(ref Vector3 t, ref Quaternion q)
    {
        SetTo(ref t);
        SetTo(ref q);
    }

    public readonly void SetTo(ref Vector3 t) => t = this.t.IsEmpty() ? t : this.t;

    public readonly void SetTo(ref Quaternion r) => r = this.r.IsEmpty() ? r : this.r;
}
