// The base of scene objects, components and loaded resources. A destroyed object is equal to
// null, but the operators ?. and ?? do not notice that: call IsAlive() or OrNull() first.
using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;

namespace Korvel.Engine;

public abstract partial class EngineObject
{
    static int _lastId;

    readonly int _id = Interlocked.Increment(ref _lastId);

    /// <summary>Whether the object is destroyed. After <see cref="Destroy"/>, this stays false until the end of the frame.</summary>
    internal bool Destroyed { get; set; }

    public virtual string Name { get; set; } = "";

    public static bool operator ==(EngineObject? a, EngineObject? b)
    {
        bool noA = a is null || a.Destroyed, noB = b is null || b.Destroyed;
        if (noA || noB)
            return noA && noB;
        return ReferenceEquals(a, b);
    }

    public static bool operator !=(EngineObject? a, EngineObject? b) => !(a == b);

    public override bool Equals(object? other) => other is EngineObject that ? this == that : other is null && Destroyed;

    public override int GetHashCode() => _id;

    public override string ToString() => $"{Name} ({GetType().Name})";
}

public static class EngineObjectExtensions
{
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool IsAlive([NotNullWhen(true)] this EngineObject? subject) => subject is not null && !subject.Destroyed;

    /// <summary>Returns the object, or a real null if it is destroyed. This makes ?. and ?? safe.</summary>
    public static T? OrNull<T>(this T? subject) where T : EngineObject => subject.IsAlive() ? subject : null;
}
