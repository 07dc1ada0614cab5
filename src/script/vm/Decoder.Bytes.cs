// Finds the instructions that can be reached, and the addresses to which jumps lead.
namespace quill;

sealed partial class Decoder
{
    void Explore(int start)
    {
        var open = new Stack<int>([start]);
        while (open.TryPop(out int ip))
        {
            if (!IsInside(ip) || (uint)ip >= (uint)_bytes.Length)
                continue;
            bool hasStep = code.Find(ip) >= 0;
            if (hasStep || !_reached.Add(ip))
                continue;
            if (!IsWhole(ip) || Lengths[_bytes[ip]] < 0)
                continue;
            int next = Next(ip);
            switch ((Opcodes)_bytes[ip])
            {
                case Opcodes.Return or Opcodes.ReturnVal or Opcodes.ExitFrame:
                    continue;
                case Opcodes.Jump:
                    Land(next + (short)Word(ip + 1));
                    continue;
                case Opcodes.JumpZ:
                    Land(next + Word(ip + 1));
                    break;
                case Opcodes.DefArg:
                    Land(next + Word(ip + 2));
                    break;
                case Opcodes.JumpPeekZ or Opcodes.JumpPeekNZ when ShortCut(ip) is { } behind:
                    Land(behind);
                    next++;
                    break;
                case Opcodes.JumpPeekZ or Opcodes.JumpPeekNZ:
                    Land(next + Word(ip + 1));
                    break;
                case Opcodes.Lambda:
                    next += (short)Word(ip + 1);
                    break;
                case Opcodes.Block:
                    next += Word(ip + 2);
                    break;
            }
            open.Push(next);
        }

        void Land(int ip)
        {
            _landings.Add(ip);
            open.Push(ip);
        }
    }

    /// <summary>For "if a || b", returns the address at which the code continues if "a" is true. For "x = a || b", returns null.</summary>
    int? ShortCut(int ip)
    {
        int next = Next(ip);
        if (next >= _bytes.Length || _bytes[next] != (byte)Opcodes.Pop)
            return null;
        bool answer = _bytes[ip] == (byte)Opcodes.JumpPeekNZ;
        int at = next + Word(ip + 1);
        while (at < _bytes.Length && IsInside(at) && IsWhole(at))
            switch ((Opcodes)_bytes[at])
            {
                case Opcodes.JumpZ:
                    return Next(at) + (answer ? 0 : Word(at + 1));
                case Opcodes.JumpPeekZ or Opcodes.JumpPeekNZ when answer == (_bytes[at] == (byte)Opcodes.JumpPeekNZ):
                    at = Next(at) + Word(at + 1);
                    break;
                case Opcodes.JumpPeekZ or Opcodes.JumpPeekNZ when Next(at) < _bytes.Length && _bytes[Next(at)] == (byte)Opcodes.Pop:
                    return Next(at) + 1;
                case Opcodes.UnaryNot:
                    answer = !answer;
                    at++;
                    break;
                default:
                    return null;
            }
        return null;
    }

    /// <summary>Whether the code uses a variable. Returns true if this is uncertain.</summary>
    bool UsesVariable(int variable)
    {
        foreach (int ip in _reached)
            if (IsWhole(ip))
                switch ((Opcodes)_bytes[ip])
                {
                    case Opcodes.DefArg or Opcodes.Block:
                        return true;
                    case Opcodes.GetVar or Opcodes.SetVar or Opcodes.DeclVar or Opcodes.ArgVar or Opcodes.ArgRef or Opcodes.GetFuncFromVar
                        or Opcodes.Inc or Opcodes.Dec or Opcodes.UseUpval when _bytes[ip + 1] == variable:
                        return true;
                }
        return false;
    }

    bool IsInside(int ip) => ip >= min && ip <= max;

    bool IsWhole(int ip) => ip + Math.Max(Lengths[_bytes[ip]], (sbyte)0) < _bytes.Length;

    int Next(int ip) => ip + 1 + Math.Max(Lengths[_bytes[ip]], (sbyte)0);

    int Word(int at) => _bytes[at] | _bytes[at + 1] << 8;

    int Long(int at) => Word(at) | _bytes[at + 2] << 16;

    uint Info(int at) => (uint)(Word(at) | Word(at + 2) << 16);

    /// <summary>The number of operand bytes for each opcode, or -1 if no instruction has this opcode.</summary>
    static readonly sbyte[] Lengths = MakeLengths();

    static sbyte[] MakeLengths()
    {
        var lengths = new sbyte[256];
        Array.Fill(lengths, (sbyte)-1);
        foreach (var opcode in Enum.GetValues<Opcodes>())
            lengths[(int)opcode] = opcode switch
            {
                Opcodes.SetVar or Opcodes.GetVar or Opcodes.ArgVar or Opcodes.ArgRef or Opcodes.InitFrame or Opcodes.ReturnVal
                    or Opcodes.GetFuncFromVar or Opcodes.Inc or Opcodes.Dec => 1,
                Opcodes.Jump or Opcodes.JumpZ or Opcodes.JumpPeekZ or Opcodes.JumpPeekNZ or Opcodes.Lambda
                    or Opcodes.GetAttr or Opcodes.RefAttr or Opcodes.SetAttr or Opcodes.SetAttrInplace => 2,
                Opcodes.Constant or Opcodes.SetGVar or Opcodes.GetGVar or Opcodes.GetFunc or Opcodes.GetFuncNative or Opcodes.TypeAs
                    or Opcodes.TypeIs or Opcodes.Typeof or Opcodes.New or Opcodes.DefArg or Opcodes.Block or Opcodes.UseUpval => 3,
                Opcodes.DeclVar or Opcodes.TypeCast or Opcodes.CallPtr or Opcodes.LastArgToTop => 4,
                Opcodes.CallMethod or Opcodes.CallMethodNative or Opcodes.CallMethodVirt => 6,
                Opcodes.Call or Opcodes.CallNative or Opcodes.CallFunc => 7,
                Opcodes.CallMethodIface or Opcodes.CallMethodIfaceNative => 9,
                _ => 0,
            };
        return lengths;
    }
}
