// Converts values between C# and scripts. A script value (Val) has four number fields and one for an object.
using quill;

namespace Korvel.Vosk.Bindings;

public sealed class CommonTypes(Types types)
{
    public readonly IType Vector2 = Find(types, "Vector2"), Vector3 = Find(types, "Vector3"), Quaternion = Find(types, "Quaternion"),
        Color = Find(types, "Color"), Entity = Find(types, "ecs.Entity");

    public static CommonTypes Of(VM vm) => (CommonTypes)(vm.types.Bindings ??= new CommonTypes(vm.types));

    static IType Find(Types types, string name) => types.ResolveNamedByPath(name) as IType ?? throw new InvalidOperationException($"There is no script type {name}");
}

public static class ScriptValue
{
    public static void Require(in Entity entity)
    {
        if (!entity.IsAlive)
            throw new EntityGoneException(entity);
    }

    /// <summary>Returns the component to which a script has a reference. Throws if the component was removed.</summary>
    public static ref T Referenced<T>(Val v) where T : struct
    {
        var entity = ToEntity(v);
        if (!entity.Has<T>())
            throw new InvalidOperationException($"Component '{typeof(T).Name}' is no longer valid");
        return ref entity.Get<T>();
    }

    public static Vector2 ToVector2(Val v) => new((float)v._num, (float)v._num2);

    public static Vector3 ToVector3(Val v) => new((float)v._num, (float)v._num2, (float)v._num3);

    public static Quaternion ToQuaternion(Val v) => new((float)v._num, (float)v._num2, (float)v._num3, (float)v._num4);

    public static Color ToColor(Val v) => new((float)v._num, (float)v._num2, (float)v._num3, (float)v._num4);

    public static Entity ToEntity(Val v)
    {
        if (v._obj == null)
            return default;
        var world = (EntityWorld)v._obj;
        int id = Numbers.ToInt32(v._num), generation = Numbers.ToInt32(v._num2);
        return new(id, generation < 0 ? world.GenerationOf(id) : (ushort)generation, world);
    }

    public static T? ToObject<T>(Val v) where T : class => v._obj switch
    {
        null => null,
        EngineObject { } gone when !gone.IsAlive() => null,
        T found => found,
        var other => throw new InvalidCastException($"A {typeof(T).Name} was expected, not a {other.GetType().Name}"),
    };

    /// <summary>Returns the object whose method or field a script uses. Throws if the object is null or was destroyed.</summary>
    public static T Self<T>(Val v, NativeInfo info) where T : class =>
        ToObject<T>(v) ?? throw new NullReferenceException($"{info.Name} was used on {(v._obj == null ? "null" : "a destroyed object")}");

    public static T? ToNullable<T>(Val v) where T : struct => v._obj == null ? null : ToStruct<T>(v);

    public static T ToStruct<T>(Val v) where T : struct => v._obj is T value ? value : throw Unexpected(typeof(T).Name, v);

    public static List<T> ToList<T>(Val v, Func<Val, T> read)
    {
        if (v._obj is List<T> own)
            return [.. own];
        var list = new List<T>();
        Refill(list, v, read);
        return list;
    }

    public static HList<T> ToHList<T>(Val v, Func<Val, T> read)
    {
        var list = new HList<T>();
        foreach (var value in ToList(v, read))
            list.Add(value);
        return list;
    }

    /// <summary>Replaces the contents of a list that other code refers to.</summary>
    public static void Refill<T>(List<T>? list, Val v, Func<Val, T> read)
    {
        if (v._obj is not ValList values)
            throw Unexpected("list", v);
        if (list == null)
            throw new NullReferenceException("There is no list to write into");
        list.Clear();
        for (int i = 0; i < values.Count; i++)
            list.Add(read(values[i]));
    }

    static InvalidCastException Unexpected(string wanted, Val v) => new($"A {wanted} was expected, not {(v._obj == null ? "null" : "a " + v._obj.GetType().Name)}");

    public static void Set(Val r, bool v, IType? _) => r.SetBool(v);

    public static void Set(Val r, string? v, IType? _) => r.SetStr(v);

    public static void Set(Val r, float v, IType? _) => r.SetFlt(v);

    /// <summary>Does not round the number, even if its type is int.</summary>
    public static void Set(Val r, double v, IType? type)
    {
        if (type == Types.Int)
            r.SetInt(v);
        else
            r.SetFlt(v);
    }

    public static void Set(Val r, int v, IType? _) => r.SetInt(v);

    public static void Set(Val r, uint v, IType? _) => r.SetInt(v);

    public static void Set(Val r, long v, IType? _) => r.SetInt(v);

    public static void Set(Val r, ulong v, IType? _) => r.SetInt(v);

    public static void Set(Val r, Vector2 v, IType? _)
    {
        r.Reset();
        r.type = CommonTypes.Of(r.vm).Vector2;
        (r._num, r._num2) = (v.X, v.Y);
    }

    public static void Set(Val r, Vector3 v, IType? _)
    {
        r.Reset();
        r.type = CommonTypes.Of(r.vm).Vector3;
        (r._num, r._num2, r._num3) = (v.X, v.Y, v.Z);
    }

    public static void Set(Val r, Quaternion v, IType? _)
    {
        r.Reset();
        r.type = CommonTypes.Of(r.vm).Quaternion;
        (r._num, r._num2, r._num3, r._num4) = (v.X, v.Y, v.Z, v.W);
    }

    public static void Set(Val r, Color v, IType? _)
    {
        r.Reset();
        r.type = CommonTypes.Of(r.vm).Color;
        (r._num, r._num2, r._num3, r._num4) = (v.R, v.G, v.B, v.A);
    }

    public static void Set(Val r, Entity v, IType? _)
    {
        r.Reset();
        r.type = CommonTypes.Of(r.vm).Entity;
        (r._num, r._num2) = (v.Id, v.Generation);
        r._obj = v.World;
    }

    public static void SetReference(Val r, in Entity v, IType? type)
    {
        Set(r, v, null);
        r.type = type;
    }

    public static void Set(Val r, object? v, IType? type) => r.SetObj(v is EngineObject { } gone && !gone.IsAlive() ? null : v, type);

    /// <summary>Passes a list to a script: a copy if the script expects an array, otherwise the list itself.</summary>
    public static void SetList<T>(Val r, IReadOnlyList<T>? v, IType? type, Action<Val, T, IType?> set)
    {
        if (type is not ArrayTypeSymbol array)
        {
            r.SetObj(v, type);
            return;
        }
        var list = ValList.New(r.vm);
        var element = array.item_type.Get();
        for (int i = 0; i < (v?.Count ?? 0); i++)
        {
            var value = Val.New(r.vm);
            set(value, v![i], element);
            list.Give(value);
        }
        r.SetObj(list, type);
    }

    /// <summary>Converts an entity to a new value for scripts. The value has to be released after use.</summary>
    public static Val ToVal(this in Entity entity, VM vm)
    {
        var value = Val.New(vm);
        Set(value, entity, null);
        return value;
    }
}
