// Turns the bytes of compiled code into steps (see Steps.cs). Operands are first collected in a list. Flush adds steps that push them to the stack.
namespace quill;

sealed partial class Decoder(Code code, int min, int max)
{
    /// <summary>Index in VM.scratch, the intermediate results of a calculation. Numbers from a field, a list or a map are always put there.</summary>
    internal const int Slot = 1;

    const int MostOperands = 30, MostLocals = 64;

    readonly record struct Operand(OperandSource Source, int Index = 0, double Number = 0, NumberType Type = NumberType.Float)
    {
        public bool IsNumber => Source is OperandSource.Scratch or OperandSource.Number;
    }

    readonly byte[] _bytes = code.Bytes;
    readonly SortedSet<int> _reached = [];
    readonly HashSet<int> _landings = [];
    readonly List<Operand> _operands = [];
    readonly List<(int Step, int Ip)> _jumps = [];

    /// <summary>The index of the step that has just calculated the last operand, or -1.</summary>
    int _maker = -1;

    public void Decode(int start)
    {
        Explore(start);
        int next = -1;
        foreach (int ip in _reached)
        {
            if (next != ip && next >= 0)
                JumpTo(next);
            if (_landings.Contains(ip))
                Flush();
            if (_operands.Count == 0)
                code.MarkNext(ip);
            next = Emit(ip);
        }
        if (next >= 0)
            JumpTo(next);
        foreach (var (step, ip) in _jumps)
        {
            int target = IsInside(ip) ? code.Find(ip) : -1;
            if (target < 0)
                target = code.Add(new() { Operation = Operation.Leave, Ip = ip });
            code.Steps[step].Target = target;
        }
    }

    /// <summary>Adds the steps for an instruction. Returns the address of the next one, or -1 if the code does not continue after it.</summary>
    int Emit(int ip)
    {
        if (!IsWhole(ip))
        {
            Real(new() { Operation = Operation.OutOfCode, Ip = ip });
            return -1;
        }
        var opcode = (Opcodes)_bytes[ip];
        int next = Next(ip);
        if (_operands.Count >= MostOperands)
            Flush();
        switch (opcode)
        {
            case Opcodes.Constant:
                Constant(Long(ip + 1));
                break;
            case Opcodes.GetVar or Opcodes.GetFuncFromVar when _bytes[ip + 1] < MostLocals:
                Push(new(OperandSource.Local, _bytes[ip + 1]));
                break;
            case Opcodes.GetGVar when Long(ip + 1) < CompiledModule.MAX_GLOBALS:
                Push(new(OperandSource.Global, Long(ip + 1)));
                break;
            case Opcodes.SetVar when _bytes[ip + 1] < MostLocals:
                Set(Destination.Local, _bytes[ip + 1], Operation.Copy);
                break;
            case Opcodes.SetGVar when Long(ip + 1) < CompiledModule.MAX_GLOBALS:
                Set(Destination.Global, Long(ip + 1), Operation.CopyGlobal);
                break;
            case Opcodes.DeclVar when _bytes[ip + 1] < MostLocals:
                int slot = _bytes[ip + 1];
                if (_operands.Exists(operand => operand.Source == OperandSource.Local && operand.Index == slot))
                    Flush();        // the declaration resets the variable, but the operand needs the old value
                _maker = -1;
                Add(new() { Operation = Operation.Declare, Slot = slot, Info = (uint)Long(ip + 2) });
                break;
            case Opcodes.Inc or Opcodes.Dec when _bytes[ip + 1] < MostLocals:
                Add(new() { Operation = Operation.Increase, Slot = _bytes[ip + 1], Number = opcode == Opcodes.Inc ? 1 : -1 });
                break;

            case Opcodes.Add or Opcodes.Sub or Opcodes.Mul or Opcodes.Div or Opcodes.Mod or Opcodes.And or Opcodes.Or
                or Opcodes.LT or Opcodes.LTE or Opcodes.GT or Opcodes.GTE or Opcodes.Equal or Opcodes.NotEqual:
                Binary(opcode, next);
                break;
            case Opcodes.UnaryNot or Opcodes.UnaryNeg:
                var only = Take();
                Result(new() { Operation = opcode == Opcodes.UnaryNot ? Operation.Not : Operation.Neg, A = only.Source, a = (short)only.Index, Number = only.Number },
                    opcode == Opcodes.UnaryNot ? NumberType.Bool : NumberType.Float);
                break;
            case Opcodes.Pop:
                if (_operands.Count > 0)
                    Take();
                else
                    Add(new() { Operation = Operation.Pop });
                break;

            case Opcodes.Jump:
                int way = (short)Word(ip + 1);
                Flush();
                Jump(new() { Operation = way < 0 ? Operation.JumpBack : Operation.Jump, Ip = ip }, next + way);
                return -1;
            case Opcodes.JumpZ:
                Branch(Destination.JumpIfNot, next + Word(ip + 1));
                break;
            case Opcodes.JumpPeekZ or Opcodes.JumpPeekNZ when ShortCut(ip) is { } behind:
                Branch(opcode == Opcodes.JumpPeekZ ? Destination.JumpIfNot : Destination.JumpIf, behind);
                return next + 1;
            case Opcodes.JumpPeekZ or Opcodes.JumpPeekNZ:
                Flush();
                Jump(new() { Operation = opcode == Opcodes.JumpPeekZ ? Operation.PeekJumpIfNot : Operation.PeekJumpIf }, next + Word(ip + 1));
                break;

            case Opcodes.InitFrame:
                Begin(ip);
                break;
            case Opcodes.ArgVar:
                Real(new() { Operation = Operation.Argument, Slot = _bytes[ip + 1] });
                break;
            case Opcodes.ArgRef:
                Real(new() { Operation = Operation.ArgumentRef, Slot = _bytes[ip + 1] });
                break;
            case Opcodes.DefArg:
                Flush();
                Jump(new() { Operation = Operation.DefaultArgument, a = _bytes[ip + 1] }, next + Word(ip + 2));
                break;

            case Opcodes.Call:
                Real(new() { Operation = Operation.Call, Argument = Long(ip + 1), Info = Info(ip + 4), Ip = next - 1 });
                break;
            case Opcodes.CallFunc:
                Real(new() { Operation = Operation.CallFunction, Argument = Long(ip + 1), Info = Info(ip + 4), Ip = next - 1 });
                break;
            case Opcodes.CallNative:
                Real(new() { Operation = Operation.CallNative, Argument = Long(ip + 1), Info = Info(ip + 4), Ip = next - 1 });
                break;
            case Opcodes.CallMethodNative:
                Real(new() { Operation = Operation.CallMember, Argument = Word(ip + 1), Info = Info(ip + 3), Ip = next - 1 });
                break;
            case Opcodes.GetAttr:
                var subject = TakeValue();
                Find(new() { Operation = Operation.GetField, A = subject.Source, a = (short)subject.Index, Argument = Word(ip + 1), Ip = next - 1 }, next);
                break;
            case Opcodes.ArrIdx:
                var index = Take();
                var container = TakeValue();
                Find(new() { Operation = Operation.Index, A = container.Source, a = (short)container.Index, B = index.Source, b = (short)index.Index, Number = index.Number, Ip = ip }, next);
                break;
            case Opcodes.MapIdx:
                var key = TakeValue();
                var map = TakeValue();
                Find(new() { Operation = Operation.IndexMap, A = map.Source, a = (short)map.Index, B = key.Source, b = (short)key.Index, Ip = ip }, next);
                break;
            case Opcodes.CallMethod or Opcodes.CallMethodVirt or Opcodes.CallMethodIface or Opcodes.CallMethodIfaceNative
                or Opcodes.CallPtr:
                Real(new() { Operation = Operation.CallOther, Ip = ip });
                break;
            case Opcodes.ReturnVal when IsSingleResult(ip) && _operands is [{ IsNumber: true }]:
                Set(Destination.Caller, 0, default);
                Add(new() { Operation = Operation.Return });
                return -1;
            case Opcodes.ReturnVal when IsSingleResult(ip) && _operands is [{ Source: OperandSource.Local } variable]:
                Take();
                Add(new() { Operation = Operation.ReturnLocal, a = (short)variable.Index });
                return -1;
            case Opcodes.ReturnVal:
                Real(new() { Operation = Operation.ReturnValues, Argument = _bytes[ip + 1] });
                return Return();
            case Opcodes.Return:
                return Return();
            case Opcodes.ExitFrame:
                Real(new() { Operation = Operation.Return });
                return -1;
            case Opcodes.Block:
                Real(new() { Operation = Operation.Block, Ip = ip });
                return next + Word(ip + 2);
            case Opcodes.Lambda:
                Real(new() { Operation = Operation.Plain, Ip = ip });
                return next + (short)Word(ip + 1);
            case var unknown when Lengths[(int)unknown] < 0:
                Real(new() { Operation = Operation.Unknown, Ip = ip });
                return -1;
            default:
                Real(new() { Operation = Operation.Plain, Ip = ip });
                break;
        }
        return next;
    }

    /// <summary>Whether this "return" has exactly one value and is not inside a block such as "paral".</summary>
    bool IsSingleResult(int ip) => _bytes[ip + 1] == 1 && min < 0 && _bytes[^1] == (byte)Opcodes.ExitFrame;

    /// <summary>Adds the first step of a function. VM.Call uses this step to put the arguments into the function's variables.</summary>
    void Begin(int ip)
    {
        int count = _bytes[ip + 1], arguments = 0, at = ip + 2, first = at + 1 < _bytes.Length ? _bytes[at + 1] : 0;
        while (StoresArgument(at, first + arguments) && !_landings.Contains(at))
        {
            arguments++;
            at += 2;
        }
        bool canFillVariables = count is > 0 and <= MostLocals && first + arguments < count && arguments > 0;
        int infoVariable = count - 1;       // index of the variable that stores the FuncArgsInfo of the call
        Real(new()
        {
            Operation = Operation.InitFrame, Argument = count, Ip = at, b = (short)first,
            Info = canFillVariables ? (uint)arguments : uint.MaxValue,
            a = UsesVariable(infoVariable) ? (short)1 : (short)0,
        });
    }

    bool StoresArgument(int ip, int variable) => ip + 1 < _bytes.Length && _bytes[ip] == (byte)Opcodes.ArgVar && _bytes[ip + 1] == variable;

    /// <summary>Adds the steps for a "return". Returns -1 to say that the code does not continue here.</summary>
    int Return()
    {
        Flush();
        int end = _bytes.Length - 1;
        if (min < 0 && _bytes[end] == (byte)Opcodes.ExitFrame)
            Add(new() { Operation = Operation.Return });
        else
            JumpTo(end);
        return -1;
    }

    void Constant(int index)
    {
        var constant = index < code.Constants.Length ? code.Constants[index] : null;
        switch (constant?.type)
        {
            case ConstType.INT:
                Push(new(OperandSource.Number, 0, constant.num, NumberType.Int));
                break;
            case ConstType.FLT:
                Push(new(OperandSource.Number, 0, constant.num, NumberType.Float));
                break;
            case ConstType.BOOL:
                Push(new(OperandSource.Number, 0, constant.num == 1 ? 1 : 0, NumberType.Bool));
                break;
            default:
                Real(new() { Operation = Operation.PushConstant, Argument = index });
                break;
        }
    }

    void Set(Destination destination, int variable, Operation copy)
    {
        int maker = _maker;
        var operand = Take();
        if (operand.Source == OperandSource.Scratch && maker >= 0)
            (code.Steps[maker].Destination, code.Steps[maker].Slot) = (destination, variable);
        else if (operand.IsNumber)
            Add(new() { Operation = Operation.Store, A = operand.Source, a = (short)operand.Index, Number = operand.Number, Type = operand.Type, Destination = destination, Slot = variable });
        else
            Add(new() { Operation = copy, A = operand.Source, a = (short)operand.Index, Slot = variable });
    }

    void Binary(Opcodes opcode, int next)
    {
        Operand b = Take(), a = Take();
        if (a.Source == OperandSource.Number && b.Source == OperandSource.Number)
        {
            // A step has room for only one constant, so the first of these two goes into VM.scratch.
            int slot = _operands.Count;
            Add(new() { Operation = Operation.Store, A = OperandSource.Number, Number = a.Number, Destination = Destination.Scratch, Slot = slot });
            a = new(OperandSource.Scratch, slot, 0, a.Type);
        }
        var step = new Step
        {
            A = a.Source, B = b.Source, a = (short)a.Index, b = (short)b.Index, Number = a.Source == OperandSource.Number ? a.Number : b.Number, Ip = next,
        };
        if (opcode is Opcodes.Equal or Opcodes.NotEqual)
        {
            if (a.IsNumber && !b.IsNumber)
            {
                (step.A, step.B) = (step.B, step.A);
                (step.a, step.b) = (step.b, step.a);
            }
            step.Operation = a.IsNumber || b.IsNumber ? Operation.EqualNumber : Operation.EqualValue;
            step.Negated = opcode == Opcodes.NotEqual;
            Result(step, NumberType.Bool);
            return;
        }
        if (opcode == Opcodes.Add && !a.IsNumber && !b.IsNumber)
        {
            // The result may be a text, which goes to the stack. Flush first puts the earlier operands there.
            Flush();
            step.Operation = Operation.AddAny;
            Result(step, NumberType.Float);
            return;
        }
        step.Operation = opcode switch
        {
            Opcodes.Add => Operation.Add,
            Opcodes.Sub => Operation.Sub,
            Opcodes.Mul => Operation.Mul,
            Opcodes.Div => Operation.Div,
            Opcodes.Mod => Operation.Mod,
            Opcodes.And => Operation.And,
            Opcodes.Or => Operation.Or,
            Opcodes.LT => Operation.LT,
            Opcodes.LTE => Operation.LTE,
            Opcodes.GT => Operation.GT,
            _ => Operation.GTE,
        };
        Result(step, step.Operation < Operation.LT ? NumberType.Float : NumberType.Bool);
    }

    void Result(Step step, NumberType type)
    {
        int slot = _operands.Count;
        step.Destination = Destination.Scratch;
        step.Slot = slot;
        step.Type = type;
        _maker = Add(step);
        _operands.Add(new(OperandSource.Scratch, slot, 0, type));
    }

    void Branch(Destination destination, int ip)
    {
        int maker = _maker;
        var answer = Take();
        if (answer.Source == OperandSource.Scratch && maker >= 0 && _operands.Count == 0)
        {
            code.Steps[maker].Destination = destination;
            _jumps.Add((maker, ip));
            return;
        }
        Flush();
        Jump(new() { Operation = Operation.Store, Destination = destination, A = answer.Source, a = (short)answer.Index, Number = answer.Number }, ip);
    }

    void JumpTo(int ip)
    {
        Flush();
        Jump(new() { Operation = Operation.Jump }, ip);
    }

    void Jump(Step step, int ip) => _jumps.Add((Add(step), ip));

    /// <summary>Adds a step that reads a field or an element.</summary>
    void Find(Step step, int next)
    {
        bool hasOneBefore = _operands is [{ Source: not OperandSource.Scratch }];
        bool alwaysFollows = IsInside(next) && next < _bytes.Length && !_landings.Contains(next);
        switch (hasOneBefore && alwaysFollows ? (Opcodes)_bytes[next] : default)
        {
            case Opcodes.Sub or Opcodes.Mul or Opcodes.Div or Opcodes.Mod or Opcodes.LT or Opcodes.LTE or Opcodes.GT or Opcodes.GTE:
                step.Destination = Destination.Scratch;
                Add(step);
                Push(new(OperandSource.Scratch, Slot));
                break;
            case Opcodes.Add or Opcodes.Equal or Opcodes.NotEqual:
                step.Destination = Destination.Stack;
                Add(step);
                Push(new(OperandSource.Stack));
                break;
            default:
                Flush();
                step.Destination = Destination.Stack;
                Add(step);
                break;
        }
    }

    /// <summary>Adds a step that needs all operands on the stack.</summary>
    void Real(in Step step)
    {
        Flush();
        Add(step);
    }

    void Flush()
    {
        foreach (var operand in _operands)
            Add(new()
            {
                Operation = operand.Source switch { OperandSource.Local => Operation.PushLocal, OperandSource.Global => Operation.PushGlobal, _ => Operation.Store },
                Destination = Destination.Stack, A = operand.Source, a = (short)operand.Index, Number = operand.Number, Type = operand.Type,
            });
        _operands.Clear();
        _maker = -1;
    }

    int Add(in Step step)
    {
        _maker = -1;
        return code.Add(step);
    }

    void Push(Operand operand)
    {
        _maker = -1;
        _operands.Add(operand);
    }

    Operand Take()
    {
        _maker = -1;
        if (_operands.Count == 0)
            return new(OperandSource.Stack);
        var top = _operands[^1];
        _operands.RemoveAt(_operands.Count - 1);
        return top;
    }

    /// <summary>Takes the last operand. If it is a number, it is first put on the stack as a <see cref="Val"/>.</summary>
    Operand TakeValue()
    {
        if (_operands.Count > 0 && _operands[^1].IsNumber)
            Flush();
        return Take();
    }
}
