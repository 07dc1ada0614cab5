// Reads and writes the symbols of compiled modules as MessagePack. The method
// Sync of a symbol does both, so that the order of the fields is always the same.
using System.Text;
using Korvel;

namespace quill.marshall;

public interface IMarshallable
{
    void Sync(SyncContext ctx);
}

public interface IMarshallableGeneric : IMarshallable
{
    uint ClassId();
}

public interface IFactory
{
    IMarshallableGeneric? CreateById(uint id);
}

public readonly record struct SyncContext(bool is_read, MsgPackDataReader? reader, MsgPackDataWriter? writer, IFactory? factory)
{
    public static SyncContext NewReader(MsgPackDataReader reader, IFactory factory) => new(true, reader, null, factory);

    public static SyncContext NewWriter(MsgPackDataWriter writer) => new(false, null, writer, null);
}

public enum ErrorCode
{
    SUCCESS, NO_RESERVED_SPACE, DANGLING_DATA, IO_READ, TYPE_MISMATCH, INVALID_POS, BAD_CLASS_ID,
}

public sealed class Error(ErrorCode code, string text) : Exception($"({code}) {text}")
{
    public ErrorCode code { get; } = code;
}

public static class Marshall
{
    const uint None = 0xFFFFFFFF;

    public static void Sync(SyncContext ctx, ref string v)
    {
        if (ctx.is_read) v = ctx.reader!.ReadString(); else ctx.writer!.WriteString(v);
    }

    public static void Sync(SyncContext ctx, ref int v)
    {
        if (ctx.is_read) v = ctx.reader!.ReadI32(); else ctx.writer!.WriteI32(v);
    }

    public static void Sync(SyncContext ctx, ref byte v)
    {
        if (ctx.is_read) v = (byte)ctx.reader!.ReadI32(); else ctx.writer!.WriteI32(v);
    }

    public static void Sync(SyncContext ctx, ref bool v)
    {
        if (ctx.is_read) v = ctx.reader!.ReadBool(); else ctx.writer!.WriteBool(v);
    }

    /// <summary>Reads the fields of an existing object, or writes them.</summary>
    public static void Sync(SyncContext ctx, IMarshallable v)
    {
        Begin(ctx);
        v.Sync(ctx);
        End(ctx);
    }

    public static void Sync<T>(SyncContext ctx, ref Proxy<T> v) where T : class, INamed
    {
        Begin(ctx);
        v.Sync(ctx);
        End(ctx);
    }

    public static void Sync<T>(SyncContext ctx, ref List<Proxy<T>> v) where T : class, INamed
    {
        int count = BeginArray(ctx, v.Count);
        if (ctx.is_read)
            v.Clear();
        for (int i = 0; i < count; i++)
        {
            var element = ctx.is_read ? default : v[i];
            Sync(ctx, ref element);
            if (ctx.is_read)
                v.Add(element);
        }
        End(ctx);
    }

    public static T Stream2Obj<T>(ReadOnlyMemory<byte> source, IFactory factory) where T : IMarshallable, new()
    {
        var made = new T();
        Stream2Obj(source, made, factory);
        return made;
    }

    /// <summary>Reads the fields of an existing object.</summary>
    public static void Stream2Obj(ReadOnlyMemory<byte> source, IMarshallable obj, IFactory factory) => Sync(SyncContext.NewReader(new(source), factory), obj);

    /// <summary>Reads or writes an object together with its class id. The object can be null.</summary>
    public static void SyncGeneric(SyncContext ctx, ref IMarshallableGeneric? v)
    {
        if (!ctx.is_read)
        {
            Begin(ctx);
            ctx.writer!.WriteU32(v?.ClassId() ?? None);
            v?.Sync(ctx);
            End(ctx);
            return;
        }
        ctx.reader!.BeginContainer();
        uint id = (uint)ctx.reader.ReadI32();
        v = id == None ? null : ctx.factory!.CreateById(id)
            ?? throw new Error(ErrorCode.BAD_CLASS_ID, "Could not create object with class id: " + id);
        v?.Sync(ctx);
        ctx.reader.EndContainer();
    }

    public static void SyncGeneric(SyncContext ctx, ref List<Symbol> v)
    {
        int count = BeginArray(ctx, v.Count);
        if (ctx.is_read)
            v.Clear();
        for (int i = 0; i < count; i++)
        {
            IMarshallableGeneric? element = ctx.is_read ? null : v[i];
            SyncGeneric(ctx, ref element);
            if (ctx.is_read)
                v.Add((Symbol)element!);
        }
        End(ctx);
    }

    static void Begin(SyncContext ctx)
    {
        if (ctx.is_read) ctx.reader!.BeginContainer(); else ctx.writer!.BeginContainer();
    }

    static int BeginArray(SyncContext ctx, int count)
    {
        if (ctx.is_read)
            return ctx.reader!.BeginContainer();
        ctx.writer!.BeginContainer();
        return count;
    }

    static void End(SyncContext ctx)
    {
        if (ctx.is_read) ctx.reader!.EndContainer(); else ctx.writer!.EndContainer();
    }
}

public sealed class MsgPackDataReader(ReadOnlyMemory<byte> source)
{
    const int Deepest = 64;

    /// <param name="max">Number of elements in the container, or -1 if it is unknown.</param>
    record struct StructPos(int max, int curr);

    readonly Stack<StructPos> structs_pos = new();

    /// <summary>The first byte of the value that was read last, for error messages.</summary>
    byte _first;

    public int Position { get; private set; }

    public int BytesLeft => source.Length - Position;

    /// <summary>Number of values that follow the next one in the current list or object. -1 if it is unknown, 0 outside of lists and objects.</summary>
    public int SpaceLeft => !structs_pos.TryPeek(out var open) ? 0 : open.max < 0 ? -1 : open.max - open.curr - 1;

    /// <summary>Whether the current list or object has a next value.</summary>
    public bool SpaceIsValid => !structs_pos.TryPeek(out var open) || open.max < 0 || open.curr < open.max;

    /// <summary>Continues at another position, outside of all lists and objects.</summary>
    public void SetPos(int position)
    {
        Position = position;
        structs_pos.Clear();
    }

    /// <summary>Continues at the beginning of other data.</summary>
    public void Reset(ReadOnlyMemory<byte> other)
    {
        source = other;
        SetPos(0);
    }

    public int ReadI32()
    {
        var head = Next();
        return head.Kind == MessageKind.Integer && head.Size <= 5 ? (int)head.Number : throw Mismatch();
    }

    public bool ReadBool()
    {
        var head = Next();
        return head is { Kind: MessageKind.Boolean } or { Kind: MessageKind.Integer, Size: <= 5 } ? head.Number != 0 : throw Mismatch();
    }

    public string ReadString() => Encoding.UTF8.GetString(ReadRaw().Span);

    public ReadOnlyMemory<byte> ReadRaw()
    {
        var head = Next();
        if (head.Kind != MessageKind.String)
            throw Mismatch();
        return Body(head);
    }

    /// <summary>Begins to read a list or an object. Returns the number of its elements, or -1 if it is unknown.</summary>
    public int BeginContainer()
    {
        CheckSpace();
        var head = ReadHead();
        int count = head switch
        {
            { Kind: MessageKind.Array } when head.Length <= BytesLeft => (int)head.Length,
            { Kind: MessageKind.Integer, Size: <= 5, Number: -1 } => -1,
            _ => throw Mismatch(),
        };
        if (structs_pos.Count == Deepest)
            throw new Error(ErrorCode.INVALID_POS, "nested too deeply");
        structs_pos.Push(new(count, 0));
        return count;
    }

    /// <summary>Ends a list or an object. Skips the elements that were not read.</summary>
    public void EndContainer()
    {
        var container = structs_pos.Pop();
        for (int i = container.curr; i < container.max; i++)
            Skip(0);
        MoveSpaceCursor();
    }

    MessageHead Next()
    {
        CheckSpace();
        var head = ReadHead();
        MoveSpaceCursor();
        return head;
    }

    void CheckSpace()
    {
        if (!SpaceIsValid)
            throw new Error(ErrorCode.INVALID_POS, "");
    }

    void MoveSpaceCursor()
    {
        if (structs_pos.TryPop(out var open))
            structs_pos.Push(open with { curr = open.curr + 1 });
    }

    void Skip(int depth)
    {
        if (depth > Deepest)
            throw new Error(ErrorCode.INVALID_POS, "nested too deeply");
        if (BytesLeft == 0)
            return;
        var head = ReadHead();
        if (head.Kind == MessageKind.String)
            Body(head);
        else if (head.Kind is MessageKind.Array or MessageKind.Map && head.Length > BytesLeft)
            throw new FormatException($"The data end in the middle of a list of {head.Length} elements");
        else if (head.Kind is MessageKind.Array or MessageKind.Map)
            for (long left = head.Length * (head.Kind == MessageKind.Map ? 2L : 1); left > 0; left--)
                Skip(depth + 1);
    }

    MessageHead ReadHead()
    {
        if (BytesLeft == 0)
            throw new Error(ErrorCode.IO_READ, "");
        var rest = source.Span[Position..];
        if (!MessageHead.TryRead(rest, out var head) || head.Kind is MessageKind.Binary or MessageKind.Extension || rest[0] == 0xD9)
            throw new FormatException($"No value can begin at byte {Position}");
        _first = rest[0];
        Position += head.Size;
        return head;
    }

    ReadOnlyMemory<byte> Body(in MessageHead head)
    {
        if (head.Length > BytesLeft)
            throw new FormatException("The data end in the middle of a text");
        var body = source.Slice(Position, (int)head.Length);
        Position += (int)head.Length;
        return body;
    }

    Error Mismatch() => new(ErrorCode.TYPE_MISMATCH, "Got type: " + MessageHead.NameOf(_first));
}

/// <summary>Writes compiled scripts. Saved games and records are written by another class of this name, in the namespace sheaf.</summary>
public sealed class MsgPackDataWriter
{
    readonly ByteWriter _bytes = new();

    // A container begins with the number of its elements, which is only known at its end. Until then its bytes are collected here.
    readonly Stack<(ByteWriter Bytes, int Count)> _open = new();

    public ReadOnlySpan<byte> Written => _bytes.Written;

    public void WriteI32(int v) => Next().Signed(v);

    public void WriteU32(uint v) => Next().Signed((int)v);

    public void WriteBool(bool v) => Next().Byte(v ? (byte)0xC3 : (byte)0xC2);

    public void WriteString(string v) => Next().Text(Encoding.UTF8.GetBytes(v));

    public void WriteRaw(ReadOnlySpan<byte> v) => Next().Text(v);

    public void BeginContainer() => _open.Push((new(), 0));

    public void EndContainer()
    {
        var (bytes, count) = _open.Pop();
        var target = Next();
        target.Array(count);
        target.Add(bytes.Written);
    }

    ByteWriter Next()
    {
        if (!_open.TryPop(out var container))
            return _bytes;
        _open.Push((container.Bytes, container.Count + 1));
        return container.Bytes;
    }
}
