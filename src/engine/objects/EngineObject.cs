// What scenes, resources and scripts refer to: scene objects, their components, and loaded resources.
// A destroyed one equals null wherever it is still referred to. The operators ?. and ?? do not see that, so test with
// IsAlive() before using a reference that may be old.
using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;

namespace Korvel.Engine;

public abstract partial class EngineObject
{
    static int _lastId;

    readonly int _id = Interlocked.Increment(ref _lastId);

    /// <summary>False from the end of the frame in which it was destroyed.</summary>
    internal bool Destroyed { get; set; }

    public virtual string Name { get; set; } = "";

    public static bool operator ==(EngineObject? a, EngineObject? b)
    {
        bool noA = a is null || a.Destroyed, noB = b is null || b.Destroyed;
        return noA || noB ? noA && noB : ReferenceEquals(a, b);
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

    /// <summary>The object itself, or a real null where it is destroyed: makes ?. and ?? safe.</summary>
    public static T? OrNull<T>(this T? subject) where T : EngineObject => subject.IsAlive() ? subject : null;
}
