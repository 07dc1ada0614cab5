// Reads and writes single fields of records. If the context has a reader, the field is
// read, otherwise it is written. A field that is missing in the data is not changed.
using System.Runtime.CompilerServices;

namespace sheaf;

public static class MetaIO
{
    /// <summary>The key of a record's class id, in lists whose records can have different classes.</summary>
    public const string CLASS_ID_KEY = "$id";

    public static void Read<M>(ref M data, Func<uint, IMetaStruct?>? factory, IDataReader r, MetaSyncOpts opts) where M : IMetaStruct, new()
    {
        r.Configure(opts);
        Sync(MetaSyncContext.NewForRead(factory, r, opts), ref data, "", MetaSyncFieldOpts.NONE);
    }

    public static void Write<M>(M data, IDataWriter w, MetaSyncOpts opts) where M : IMetaStruct, new()
    {
        w.Configure(opts);
        Sync(MetaSyncContext.NewForWrite(w, opts), ref data, "", MetaSyncFieldOpts.NONE);
    }

    /// <summary>Fills a record whose class is only known at run time. Fields that are missing in the data do not change.</summary>
    public static void ReadAny(BaseMetaStruct data, Func<uint, IMetaStruct?>? factory, IDataReader r, MetaSyncOpts opts)
    {
        r.Configure(opts);
        r.Advance("");
        r.PushStruct();
        data.SyncFields(MetaSyncContext.NewForRead(factory, r, opts));
        r.PopStruct();
    }

    public static void WriteAny(BaseMetaStruct data, IDataWriter w, MetaSyncOpts opts)
    {
        w.Configure(opts);
        w.Advance("");
        w.PushStruct(data.GetFieldsCount());
        data.SyncFields(MetaSyncContext.NewForWrite(w, opts));
        w.PopStruct();
    }

    /// <summary>Makes a deep copy by writing and reading the record.</summary>
    public static void Clone<M>(M src, ref M dst, Func<uint, IMetaStruct?>? factory) where M : IMetaStruct, new()
    {
        var writer = new MsgPackDataWriter();
        Write(src, writer, MetaSyncOpts.NONE);
        Read(ref dst, factory, new MsgPackDataReader(writer.Written.ToArray()), MetaSyncOpts.NONE);
    }

    public static void Reset<M>(ref M? v) where M : class, IMetaStruct, new()
    {
        v ??= new M();
        v.Reset();
    }

    public static void ClearList<M>(ref List<M> v)
    {
        if (v is null)
            v = [];
        else
            v.Clear();
    }

    public static int GetWriteFieldsCount<M>(in MetaSyncContext ctx, M record) where M : IMetaStruct =>
        ctx.changed_only ? record.GetDirtyFieldsCount() + (ctx.is_flattened ? 1 : 0) : record.GetFieldsCount();

    public static void Sync(in MetaSyncContext ctx, ref string v, Key key, MetaSyncFieldOpts opts)
    {
        if (BeginWrite(ctx, key, opts)) ctx.writer!.SetString(v);
        else if (BeginRead(ctx, key, opts)) ctx.reader!.GetString(out v);
    }

    public static void Sync(in MetaSyncContext ctx, ref int v, Key key, MetaSyncFieldOpts opts)
    {
        if (BeginWrite(ctx, key, opts)) ctx.writer!.SetI32(v);
        else if (BeginRead(ctx, key, opts)) ctx.reader!.GetI32(out v);
    }

    public static void Sync(in MetaSyncContext ctx, ref uint v, Key key, MetaSyncFieldOpts opts)
    {
        if (BeginWrite(ctx, key, opts)) ctx.writer!.SetU32(v);
        else if (BeginRead(ctx, key, opts)) ctx.reader!.GetU32(out v);
    }

    public static void Sync(in MetaSyncContext ctx, ref long v, Key key, MetaSyncFieldOpts opts)
    {
        if (BeginWrite(ctx, key, opts)) ctx.writer!.SetI64(v);
        else if (BeginRead(ctx, key, opts)) ctx.reader!.GetI64(out v);
    }

    public static void Sync(in MetaSyncContext ctx, ref ulong v, Key key, MetaSyncFieldOpts opts)
    {
        if (BeginWrite(ctx, key, opts)) ctx.writer!.SetU64(v);
        else if (BeginRead(ctx, key, opts)) ctx.reader!.GetU64(out v);
    }

    public static void Sync(in MetaSyncContext ctx, ref bool v, Key key, MetaSyncFieldOpts opts)
    {
        if (BeginWrite(ctx, key, opts)) ctx.writer!.SetBool(v);
        else if (BeginRead(ctx, key, opts)) ctx.reader!.GetBool(out v);
    }

    public static void Sync(in MetaSyncContext ctx, ref float v, Key key, MetaSyncFieldOpts opts)
    {
        if (BeginWrite(ctx, key, opts)) ctx.writer!.SetFloat(v);
        else if (BeginRead(ctx, key, opts)) ctx.reader!.GetFloat(out v);
    }

    public static void Sync(in MetaSyncContext ctx, ref double v, Key key, MetaSyncFieldOpts opts)
    {
        if (BeginWrite(ctx, key, opts)) ctx.writer!.SetDouble(v);
        else if (BeginRead(ctx, key, opts)) ctx.reader!.GetDouble(out v);
    }

    /// <summary>Reads or writes an enumeration as a number. Accepts numbers that belong to no member.</summary>
    public static void SyncEnum<E>(in MetaSyncContext ctx, ref E v, Key key, MetaSyncFieldOpts opts) where E : unmanaged, Enum =>
        Sync(ctx, ref Unsafe.As<E, int>(ref v), key, opts);

    public static void Sync(in MetaSyncContext ctx, ref List<string> v, Key key, MetaSyncFieldOpts opts)
    {
        int count = SyncBeginList(ctx, ref v, key, opts);
        for (int i = 0; i < count; i++)
        {
            string element = ctx.is_read ? "" : v[i];
            Sync(ctx, ref element, "", MetaSyncFieldOpts.NONE);
            if (ctx.is_read)
                v.Add(element);
        }
        SyncEndList(ctx, count);
    }

    public static void Sync(in MetaSyncContext ctx, ref List<uint> v, Key key, MetaSyncFieldOpts opts)
    {
        int count = SyncBeginList(ctx, ref v, key, opts);
        for (int i = 0; i < count; i++)
        {
            uint element = ctx.is_read ? 0 : v[i];
            Sync(ctx, ref element, "", MetaSyncFieldOpts.NONE);
            if (ctx.is_read)
                v.Add(element);
        }
        SyncEndList(ctx, count);
    }

    public static void Sync(in MetaSyncContext ctx, ref List<int> v, Key key, MetaSyncFieldOpts opts) => SyncNumbers(ctx, ref v, key, opts);

    public static void SyncEnums<E>(in MetaSyncContext ctx, ref List<E> v, Key key, MetaSyncFieldOpts opts) where E : unmanaged, Enum =>
        SyncNumbers(ctx, ref v, key, opts);

    /// <summary>Reads or writes a nested record. If it is a class, it can be null.</summary>
    public static void Sync<M>(in MetaSyncContext ctx, ref M v, Key key, MetaSyncFieldOpts opts) where M : IMetaStruct, new()
    {
        if (ctx.CanReadField(opts))
        {
            var reader = ctx.reader!;
            if (!TryAdvance(reader, key, opts, out var kind))
                return;
            if (kind == TypeIO.Nil && v is null)
            {
                reader.GetNil();
                return;
            }
            reader.PushStruct();
            v ??= new M();
            v.Reset();
            v.SyncFields(ctx);
            reader.PopStruct();
        }
        else if (ctx.CanWriteField(opts))
        {
            var writer = ctx.writer!;
            writer.Advance(key);
            if (v is null)
            {
                writer.SetNil();
                return;
            }
            writer.PushStruct(GetWriteFieldsCount(ctx, v));
            v.SyncFields(ctx);
            writer.PopStruct();
        }
    }

    public static void Sync<M>(in MetaSyncContext ctx, ref List<M> v, Key key, MetaSyncFieldOpts opts) where M : IMetaStruct, new()
    {
        int count = SyncBeginList(ctx, ref v, key, opts);
        for (int i = 0; i < count; i++)
        {
            var element = ctx.is_read ? new M() : v[i];
            Sync(ctx, ref element, "", MetaSyncFieldOpts.NONE);
            if (ctx.is_read)
                v.Add(element);
        }
        SyncEndList(ctx, count);
    }

    /// <summary>Reads or writes a list whose records can have different classes.</summary>
    public static void SyncGeneric<M>(in MetaSyncContext ctx, ref List<M> v, Key key, MetaSyncFieldOpts opts) where M : BaseMetaStruct, new()
    {
        int count = SyncBeginList(ctx, ref v, key, opts);
        for (int i = 0; i < count; i++)
        {
            var element = SyncGeneric(ctx, ctx.is_read ? null : v[i], "", MetaSyncFieldOpts.NONE);
            if (ctx.is_read)
                v.Add(element!);
        }
        SyncEndList(ctx, count);
    }

    public static M? SyncGeneric<M>(in MetaSyncContext ctx, M? v, Key key, MetaSyncFieldOpts opts) where M : BaseMetaStruct, new()
    {
        if (ctx.CanReadField(opts))
        {
            var reader = ctx.reader!;
            if (reader.Advance(key) == TypeIO.Nil && v is null)
            {
                reader.GetNil();
                return null;
            }
            reader.PushStruct();
            uint id = 0;
            if (reader.TryAdvance(CLASS_ID_KEY, out _, out var missing))
                reader.GetU32(out id);
            else if (missing != MetaError.NO_KEY_VALUE)
                throw new MetaException(missing);
            var made = id == 0 ? new M() : (M)(ctx.factory?.Invoke(id)
                ?? throw new MetaException(MetaError.TYPE_MISMATCH, "Could not create struct: " + id));
            made.SyncFields(ctx);
            reader.PopStruct();
            return made;
        }
        if (ctx.CanWriteField(opts))
        {
            var writer = ctx.writer!;
            writer.Advance(key);
            if (v is null)
            {
                writer.SetNil();
                return v;
            }
            writer.PushStruct(GetWriteFieldsCount(ctx, v) + 1);
            writer.Advance(CLASS_ID_KEY);
            writer.SetU32(v.CLASS_ID());
            v.SyncFields(ctx);
            writer.PopStruct();
        }
        return v;
    }

    /// <summary>Begins to read or write a list. Returns its length, or -1 if the field is skipped or missing. SyncEndList ends the list.</summary>
    public static int SyncBeginList<M>(in MetaSyncContext ctx, ref List<M> v, Key key, MetaSyncFieldOpts opts)
    {
        if (BeginWrite(ctx, key, opts))
        {
            int count = v?.Count ?? 0;
            ctx.writer!.PushArray(count);
            return count;
        }
        if (!BeginRead(ctx, key, opts))
            return -1;
        ctx.reader!.PushArray();
        ctx.reader.GetArraySize(out int size);
        ClearList(ref v);
        v.EnsureCapacity(Math.Min(size, ctx.reader.BytesLeft));         // a damaged size could ask for too much memory
        return size;
    }

    /// <param name="count">The result of SyncBeginList.</param>
    public static void SyncEndList(in MetaSyncContext ctx, int count)
    {
        if (count < 0)
            return;
        ctx.reader?.PopArray();
        ctx.writer?.PopArray();
    }

    /// <summary>Whether an exception only says that an optional field is missing in the data.</summary>
    public static bool CanSkipOptionalRead(MetaException e, MetaSyncFieldOpts opts)
    {
        bool isMissing = e.err is MetaError.NO_KEY_VALUE or MetaError.CONTAINER_FULL;
        return isMissing && (opts & MetaSyncFieldOpts.REQUIRED) == 0;
    }

    static void SyncNumbers<T>(in MetaSyncContext ctx, ref List<T> v, Key key, MetaSyncFieldOpts opts) where T : unmanaged
    {
        int count = SyncBeginList(ctx, ref v, key, opts);
        for (int i = 0; i < count; i++)
        {
            T element = ctx.is_read ? default : v[i];
            Sync(ctx, ref Unsafe.As<T, int>(ref element), "", MetaSyncFieldOpts.NONE);
            if (ctx.is_read)
                v.Add(element);
        }
        SyncEndList(ctx, count);
    }

    static bool BeginWrite(in MetaSyncContext ctx, Key key, MetaSyncFieldOpts opts)
    {
        if (!ctx.CanWriteField(opts))
            return false;
        ctx.writer!.Advance(key);
        return true;
    }

    static bool BeginRead(in MetaSyncContext ctx, Key key, MetaSyncFieldOpts opts) =>
        ctx.CanReadField(opts) && TryAdvance(ctx.reader!, key, opts, out _);

    static bool TryAdvance(IDataReader reader, Key key, MetaSyncFieldOpts opts, out TypeIO kind)
    {
        if (reader.TryAdvance(key, out kind, out var missing))
            return true;
        if ((opts & MetaSyncFieldOpts.REQUIRED) != 0)
            throw new MetaException(missing);
        return false;
    }
}
