using quill;

namespace Korvel.Content.Quill;

/// <summary>The constants of a module. Instructions refer to them by index.</summary>
sealed class Constants
{
    readonly Dictionary<Const, int> _index = [];

    public List<Const> All { get; } = [];

    public int Of(Const value)
    {
        if (_index.TryGetValue(value, out int index))
            return index;
        _index.Add(value, All.Count);
        All.Add(value);
        return All.Count - 1;
    }

    public int Of(IType type)
    {
        int index = All.FindIndex(known => known.type == ConstType.ITYPE && known.Type!.Equals(type));
        if (index >= 0)
            return index;
        All.Add(new(new Proxy<IType>(type)));
        return All.Count - 1;
    }
}

/// <summary>Writes the instructions of a module, and remembers the source line of each.</summary>
sealed class CodeWriter(Constants constants)
{
    readonly ByteWriter _bytes = new();
    int _line, _marked;

    public Ip2SrcLine Lines { get; } = new();

    public int Length => _bytes.Length;

    /// <summary>The number of values that the current statement has on the stack.</summary>
    public int Depth { get; set; }

    /// <summary>Sets the source line of the instructions that follow.</summary>
    public int Line
    {
        set
        {
            if (value == _line)
                return;
            MarkLine();
            _line = value;
        }
    }

    public byte[] Finish()
    {
        MarkLine();
        return _bytes.Written.ToArray();
    }

    public void Op(Opcodes opcode) => _bytes.Byte((byte)opcode);

    public void Op(Opcodes opcode, long operand, int size)
    {
        Op(opcode);
        _bytes.Number(operand, size);
    }

    public void Number(long operand, int size) => _bytes.Number(operand, size);

    /// <summary>Overwrites a number in code that is already written, such as the length of a jump.</summary>
    public void Patch(int at, long value, int size) => _bytes.Patch(at, value, size);

    public void Push(Const value) => Op(Opcodes.Constant, constants.Of(value), 3);

    public void Push(double number) => Push(new Const(ConstType.INT, number, ""));

    public void Push(string text) => Push(new Const(text));

    public void OfType(Opcodes opcode, IType type) => Op(opcode, constants.Of(type), 3);

    public void OfFunction(Opcodes opcode, FuncSymbolScript function) => Op(opcode, constants.Of(new Const(new Proxy<INamed>(function))), 3);

    /// <summary>Creates a new variable in a slot. Functions that have captured the old variable keep it.</summary>
    public void Declare(int slot, IType type)
    {
        Op(Opcodes.DeclVar, slot, 1);
        Number(constants.Of(type), 3);
    }

    public void Cast(IType type, bool force = false)
    {
        OfType(Opcodes.TypeCast, type);
        Number(force ? 1 : 0, 1);
    }

    /// <summary>Replaces the top value on the stack with a copy. A cast to Any only copies the value.</summary>
    public void Copy() => Cast(Types.Any);

    public void CallNative(FuncSymbolNative function, uint info)
    {
        Op(Opcodes.CallNative, function.scope_idx, 3);
        Number(info, 4);
    }

    public void CallMember(int member, uint info)
    {
        Op(Opcodes.CallMethodNative, member, 2);
        Number(info, 4);
    }

    /// <summary>Writes an instruction without effect, so that the code after a block does not begin at the same address at which the block ends.</summary>
    public void Separate() => Land(Jump(Opcodes.Jump));

    /// <summary>Writes a jump to a later place in the code. Call <see cref="Land"/> with the result when that place is reached.</summary>
    public int Jump(Opcodes opcode)
    {
        Op(opcode, 0, 2);
        return Length - 2;
    }

    public void Land(int jump) => Patch(jump, Length - jump - 2, 2);

    public void JumpBack(int start) => Op(Opcodes.Jump, start - (Length + 3), 2);

    public void Block(BlockType type, Action body)
    {
        Op(Opcodes.Block, (byte)type, 1);
        int size = Length;
        Number(0, 2);
        body();
        Patch(size, Length - size - 2, 2);
    }

    void MarkLine()
    {
        if (Length > _marked)
            Lines.Add(Length - 1, _line);
        _marked = Length;
    }
}
