// Makes steps from bytes. First it finds which instructions can be reached and where jumps land; then it goes through them in
// order and keeps a list of operands that need not become values. Wherever something else can come in or look on, the list is
// emptied onto the real stack.
namespace quill;

/// <summary>
/// Decode works in three passes: Explore fills _reached and _landings, Emit turns the reached
/// addresses into steps, and the targets in _jumps are filled in last, when the steps they lead to
/// exist. Only addresses from min to max are decoded; a negative min means a function and not a
/// block. The fields are not emptied afterwards, so a Decoder is good for one call of Decode.
/// </summary>
sealed class Decoder(Code code, int min, int max)
{
    /// <summary>The scratch place for a number that is looked up; only one other operand is there then.</summary>
    internal const int Place = 1;

    /// <summary>Of an operand stack, and of the variables of a function.</summary>
    const int MostOperands = 30, MostLocals = 64;

    /// <summary>
    /// An operand that is named but not yet pushed. Index is the variable or the scratch place, and
    /// Number the value of a constant. With From.Stack the value already lies on the real stack.
    /// </summary>
    readonly record struct Operand(From From, int Index = 0, double Number = 0, NumberType Type = NumberType.Float)
    {
        public bool IsNumber => From is From.Scratch or From.Number;
    }

    readonly byte[] _bytes = code.Bytes;
    readonly SortedSet<int> _reached = [];
    readonly HashSet<int> _landings = [];
    /// <summary>
    /// The top is last. A scratch operand's Index equals its position in this list, so no two of
    /// them share a place.
    /// </summary>
    readonly List<Operand> _operands = [];
    readonly List<(int Step, int Ip)> _jumps = [];

    /// <summary>The step that made the topmost operand, as long as it can be told to put its number elsewhere.</summary>
    int _maker = -1;

    public void Decode(int start)
    {
        Explore(start);
        int next = -1;
        foreach (int ip in _reached)
        {
            // Control goes on somewhere other than the next reached address, so the steps need an
            // explicit jump. A negative next means that the last instruction does not go on.
            if (next != ip && next >= 0)
                JumpTo(next);
            // Jumps arrive with everything on the real stack, so code that falls in from above
            // must bring it there too.
            if (_landings.Contains(ip))
                Flush();
            // An address is marked only while the list is empty. In the middle of an expression
            // the pending operands are known to the decoder alone, so nothing may enter there.
            if (_operands.Count == 0)
                code.MarkNext(ip);
            next = Emit(ip);
        }
        if (next >= 0)
            JumpTo(next);
        foreach (var (step, ip) in _jumps)
        {
            // An address outside the range, or one that Find does not know, gets a Leave step that
            // carries it. With min 10 and max 40, a jump to 52 leads to Leave with Ip 52.
            int target = IsInside(ip) ? code.Find(ip) : -1;
            code.Steps[step].To = target >= 0 ? target : code.Add(new() { Do = Do.Leave, Ip = ip });
        }
    }

    /// <summary>
    /// Follows the control flow with a stack of open addresses. Its choices of next must match
    /// those in Emit, case by case, or Emit would go on at addresses that were not collected.
    /// </summary>
    void Explore(int start)
    {
        var open = new Stack<int>([start]);
        while (open.TryPop(out int ip))
        {
            // The order counts. Bounds are tested before _bytes is read, and addresses that
            // already have steps are left alone. A cut-off or unknown instruction is added to
            // _reached before the walk stops there, so that Emit can still make its OutOfCode or
            // Unknown step.
            if (!IsInside(ip) || (uint)ip >= (uint)_bytes.Length || code.Find(ip) >= 0 || !_reached.Add(ip) || !IsWhole(ip) || Lengths[_bytes[ip]] < 0)
                continue;
            int next = Next(ip);
            switch ((Opcodes)_bytes[ip])
            {
                case Opcodes.Return or Opcodes.ReturnVal or Opcodes.ExitFrame:
                    continue;
                case Opcodes.Jump:
                    // This distance is signed and can lead back; the conditional jumps read theirs
                    // unsigned and go forward. Distances count from the next instruction.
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
                    // Skips the Pop: with the short cut the answer is not pushed, so there is
                    // nothing to remove.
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

    /// <summary>
    /// Short-circuit logic leaves its answer on the stack, and the next thing that happens is nearly always a jump that takes it
    /// away again. Then the answer needs no place: this is where it all ends.
    /// </summary>
    int? ShortCut(int ip)
    {
        // Follows the path of the taken jump, where the answer is known: true for JumpPeekNZ,
        // false for JumpPeekZ. The result is the address reached once something has removed the
        // answer, or null if anything else would look at it. Take JumpPeekNZ at 10 with distance 6
        // and a Pop at 13: it leads to 19. A JumpZ there with distance 8 does not jump on true, so
        // the result is 22; for JumpPeekZ it would be 30.
        int next = Next(ip);
        // The path that does not jump must drop the answer at once; otherwise it would still need
        // it on the stack.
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
                    (answer, at) = (!answer, at + 1);
                    break;
                default:
                    return null;
            }
        return null;
    }

    /// <summary>The address that follows, or −1 when the code does not go on there.</summary>
    int Emit(int ip)
    {
        if (!IsWhole(ip))
        {
            Real(new() { Do = Do.OutOfCode, Ip = ip });
            return -1;
        }
        var opcode = (Opcodes)_bytes[ip];
        int next = Next(ip);
        // Keeps the list at 30 entries or fewer, and with it the scratch places, which are
        // numbered by position.
        if (_operands.Count >= MostOperands)
            Flush();
        switch (opcode)
        {
            case Opcodes.Constant:
                Constant(Long(ip + 1));
                break;
            // Variables numbered 64 and above fail this test, and the like tests below, and end in
            // the default case as Plain steps.
            case Opcodes.GetVar or Opcodes.GetFuncFromVar when _bytes[ip + 1] < MostLocals:
                Push(new(From.Local, _bytes[ip + 1]));
                break;
            case Opcodes.GetGVar when Long(ip + 1) < CompiledModule.MAX_GLOBALS:
                Push(new(From.Global, Long(ip + 1)));
                break;
            case Opcodes.SetVar when _bytes[ip + 1] < MostLocals:
                Set(Into.Local, _bytes[ip + 1], Do.Copy);
                break;
            case Opcodes.SetGVar when Long(ip + 1) < CompiledModule.MAX_GLOBALS:
                Set(Into.Global, Long(ip + 1), Do.CopyGlobal);
                break;
            case Opcodes.DeclVar when _bytes[ip + 1] < MostLocals:
                int slot = _bytes[ip + 1];
                if (_operands.Exists(operand => operand.From == From.Local && operand.Index == slot))
                    Flush();        // it will be another value object
                _maker = -1;
                Add(new() { Do = Do.Declare, To = slot, Info = (uint)Long(ip + 2) });
                break;
            case Opcodes.Inc or Opcodes.Dec when _bytes[ip + 1] < MostLocals:
                Add(new() { Do = Do.Increase, To = _bytes[ip + 1], Number = opcode == Opcodes.Inc ? 1 : -1 });
                break;

            case Opcodes.Add or Opcodes.Sub or Opcodes.Mul or Opcodes.Div or Opcodes.Mod or Opcodes.And or Opcodes.Or
                or Opcodes.LT or Opcodes.LTE or Opcodes.GT or Opcodes.GTE or Opcodes.Equal or Opcodes.NotEqual:
                Binary(opcode, next);
                break;
            case Opcodes.UnaryNot or Opcodes.UnaryNeg:
                var only = Take();
                Result(new() { Do = opcode == Opcodes.UnaryNot ? Do.Not : Do.Neg, A = only.From, a = (short)only.Index, Number = only.Number },
                    opcode == Opcodes.UnaryNot ? NumberType.Bool : NumberType.Float);
                break;
            case Opcodes.Pop:
                if (_operands.Count > 0)
                    Take();
                else
                    Add(new() { Do = Do.Pop });
                break;

            case Opcodes.Jump:
                JumpTo(next + (short)Word(ip + 1));
                return -1;
            case Opcodes.JumpZ:
                Branch(Into.JumpIfNot, next + Word(ip + 1));
                break;
            case Opcodes.JumpPeekZ or Opcodes.JumpPeekNZ when ShortCut(ip) is { } behind:
                Branch(opcode == Opcodes.JumpPeekZ ? Into.JumpIfNot : Into.JumpIf, behind);
                return next + 1;
            case Opcodes.JumpPeekZ or Opcodes.JumpPeekNZ:
                Flush();
                Jump(new() { Do = opcode == Opcodes.JumpPeekZ ? Do.PeekJumpIfNot : Do.PeekJumpIf }, next + Word(ip + 1));
                break;

            case Opcodes.InitFrame:
                Begin(ip);
                break;
            case Opcodes.ArgVar:
                Real(new() { Do = Do.Argument, To = _bytes[ip + 1] });
                break;
            case Opcodes.ArgRef:
                Real(new() { Do = Do.ArgumentRef, To = _bytes[ip + 1] });
                break;
            case Opcodes.DefArg:
                Flush();
                Jump(new() { Do = Do.DefaultArgument, a = _bytes[ip + 1] }, next + Word(ip + 2));
                break;

            case Opcodes.Call:
                Real(new() { Do = Do.Call, To = Long(ip + 1), Info = Info(ip + 4), Ip = next - 1 });
                break;
            case Opcodes.CallFunc:
                Real(new() { Do = Do.CallFunction, To = Long(ip + 1), Info = Info(ip + 4), Ip = next - 1 });
                break;
            case Opcodes.CallNative:
                Real(new() { Do = Do.CallNative, To = Long(ip + 1), Info = Info(ip + 4), Ip = next - 1 });
                break;
            case Opcodes.CallMethodNative:
                Real(new() { Do = Do.CallMember, To = Word(ip + 1), Info = Info(ip + 3), Ip = next - 1 });
                break;
            case Opcodes.GetAttr:
                var subject = TakeValue();
                Find(new() { Do = Do.GetField, A = subject.From, a = (short)subject.Index, To = Word(ip + 1), Ip = next - 1 }, next);
                break;
            case Opcodes.ArrIdx:
                var index = Take();
                var container = TakeValue();
                Find(new() { Do = Do.Index, A = container.From, a = (short)container.Index, B = index.From, b = (short)index.Index, Number = index.Number, Ip = ip }, next);
                break;
            case Opcodes.MapIdx:
                var key = TakeValue();
                var map = TakeValue();
                Find(new() { Do = Do.IndexMap, A = map.From, a = (short)map.Index, B = key.From, b = (short)key.Index, Ip = ip }, next);
                break;
            case Opcodes.CallMethod or Opcodes.CallMethodVirt or Opcodes.CallMethodIface or Opcodes.CallMethodIfaceNative
                or Opcodes.CallPtr:
                Real(new() { Do = Do.CallOther, Ip = ip });
                break;
            // A lone number goes to the caller without passing the real stack. This needs a
            // function and not a block, and an ExitFrame as the last byte, the same test as in
            // Return.
            case Opcodes.ReturnVal when _bytes[ip + 1] == 1 && min < 0 && _operands is [{ IsNumber: true } number] && _bytes[^1] == (byte)Opcodes.ExitFrame:
                Set(Into.Caller, 0, default);
                Add(new() { Do = Do.Return });
                return -1;
            case Opcodes.ReturnVal when _bytes[ip + 1] == 1 && min < 0 && _operands is [{ From: From.Local } variable] && _bytes[^1] == (byte)Opcodes.ExitFrame:
                Take();
                Add(new() { Do = Do.ReturnLocal, a = (short)variable.Index });
                return -1;
            case Opcodes.ReturnVal:
                Real(new() { Do = Do.ReturnValues, To = _bytes[ip + 1] });
                return Return();
            case Opcodes.Return:
                return Return();
            case Opcodes.ExitFrame:
                Real(new() { Do = Do.Return });
                return -1;
            case Opcodes.Block:
                Real(new() { Do = Do.Block, Ip = ip });
                return next + Word(ip + 2);
            case Opcodes.Lambda:
                Real(new() { Do = Do.Plain, Ip = ip });
                return next + (short)Word(ip + 1);
            case var unknown when Lengths[(int)unknown] < 0:
                Real(new() { Do = Do.Unknown, Ip = ip });
                return -1;
            default:
                Real(new() { Do = Do.Plain, Ip = ip });
                break;
        }
        return next;
    }

    /// <summary>
    /// Functions begin by taking their arguments in order. Info then says how many those are, b where the first goes, Ip where
    /// the code goes on behind them, and a whether anything looks at the last variable, which describes the arguments.
    /// </summary>
    void Begin(int ip)
    {
        int count = _bytes[ip + 1], arguments = 0, at = ip + 2, first = at + 1 < _bytes.Length ? _bytes[at + 1] : 0;
        // Counts ArgVar instructions for as long as their variables go up by one and no jump lands
        // among them. For InitFrame 4 at address 0, then ArgVar 0 and ArgVar 1, at moves from 2 to
        // 6, arguments is 2 and first is 0.
        for (; at + 1 < _bytes.Length && _bytes[at] == (byte)Opcodes.ArgVar && _bytes[at + 1] == first + arguments && !_landings.Contains(at); at += 2)
            arguments++;
        // At least one variable must be left behind the arguments: in the example 0 + 2 < 4 holds,
        // so Info is 2. If the test fails, Info is uint.MaxValue, which no count can equal. The
        // ArgVar steps are made in either case.
        bool usual = count is > 0 and <= MostLocals && first + arguments < count && arguments > 0;
        Real(new()
        {
            Do = Do.InitFrame, To = count, Info = usual ? (uint)arguments : uint.MaxValue, Ip = at, b = (short)first,
            a = UsesVariable(count - 1) ? (short)1 : (short)0,
        });
    }

    /// <summary>Whether anything that can be reached names it; blocks and closures may.</summary>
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

    /// <summary>A function leaves its frame at once; a block leaves it to the strand around it.</summary>
    int Return()
    {
        Flush();
        int end = _bytes.Length - 1;
        if (min < 0 && _bytes[end] == (byte)Opcodes.ExitFrame)
            Add(new() { Do = Do.Return });
        else
            JumpTo(end);
        return -1;
    }

    /// <summary>
    /// Numbers and truth values become operands without a step; a bool counts as 1 only if num is
    /// 1, otherwise as 0. Other constants, and an index beyond the table, go to the real stack
    /// through PushConstant.
    /// </summary>
    void Constant(int index)
    {
        var constant = index < code.Constants.Length ? code.Constants[index] : null;
        if (constant?.type is ConstType.INT or ConstType.FLT or ConstType.BOOL)
            Push(new(From.Number, 0, constant.type == ConstType.BOOL ? constant.num == 1 ? 1 : 0 : constant.num, constant.type switch
            {
                ConstType.INT => NumberType.Int,
                ConstType.FLT => NumberType.Float,
                _ => NumberType.Bool,
            }));
        else
            Real(new() { Do = Do.PushConstant, To = index });
    }

    /// <summary>
    /// Gives a variable the topmost operand. If the last step made it, that step is told to write
    /// to the variable itself: for x = y + 1 the Add step changes from scratch place 0 to Local x,
    /// and no copy is made. Other numbers need a Store, other values the given copy step. _maker is
    /// read before Take because Take clears it.
    /// </summary>
    void Set(Into into, int variable, Do copy)
    {
        int maker = _maker;
        var operand = Take();
        if (operand.From == From.Scratch && maker >= 0)
            (code.Steps[maker].Into, code.Steps[maker].To) = (into, variable);
        else if (operand.IsNumber)
            Add(new() { Do = Do.Store, A = operand.From, a = (short)operand.Index, Number = operand.Number, Type = operand.Type, Into = into, To = variable });
        else
            Add(new() { Do = copy, A = operand.From, a = (short)operand.Index, To = variable });
    }

    void Binary(Opcodes opcode, int next)
    {
        Operand b = Take(), a = Take();
        if (a.From == From.Number && b.From == From.Number)
        {
            // Only one constant fits into a step; the other goes through a scratch place.
            int place = _operands.Count;
            // For 2 - 3 on an empty list, 2 goes to scratch place 0, a then reads from there, and
            // Number is left free for 3. The result takes place 0 as well.
            Add(new() { Do = Do.Store, A = From.Number, Number = a.Number, Into = Into.Scratch, To = place });
            a = new(From.Scratch, place, 0, a.Type);
        }
        var step = new Step
        {
            A = a.From, B = b.From, a = (short)a.Index, b = (short)b.Index, Number = a.From == From.Number ? a.Number : b.Number, Ip = next,
        };
        if (opcode is Opcodes.Equal or Opcodes.NotEqual)
        {
            // Equality is the same both ways round, so a number is moved to side B, where
            // EqualNumber then has one in every case. Number needs no change, as at most one side
            // is a constant by now.
            if (a.IsNumber && !b.IsNumber)
                (step.A, step.B, step.a, step.b) = (step.B, step.A, step.b, step.a);
            step.Do = a.IsNumber || b.IsNumber ? Do.EqualNumber : Do.EqualValue;
            step.Negated = opcode == Opcodes.NotEqual;
            Result(step, NumberType.Bool);
            return;
        }
        if (opcode == Opcodes.Add && !a.IsNumber && !b.IsNumber)
        {
            // Texts would go on with a value on the stack, so nothing else may be left beside it.
            Flush();
            step.Do = Do.AddAny;
            Result(step, NumberType.Float);
            return;
        }
        step.Do = opcode switch
        {
            Opcodes.Add => Do.Add,
            Opcodes.Sub => Do.Sub,
            Opcodes.Mul => Do.Mul,
            Opcodes.Div => Do.Div,
            Opcodes.Mod => Do.Mod,
            Opcodes.And => Do.And,
            Opcodes.Or => Do.Or,
            Opcodes.LT => Do.LT,
            Opcodes.LTE => Do.LTE,
            Opcodes.GT => Do.GT,
            _ => Do.GTE,
        };
        // This relies on the order of the Do enum: members declared before LT give a float, LT and
        // those behind it a bool. Keep to that when adding one.
        Result(step, step.Do < Do.LT ? NumberType.Float : NumberType.Bool);
    }

    void Result(Step step, NumberType type)
    {
        // The place is the position the operand will have in the list. The operand is added
        // directly and not by Push, because Push would clear _maker, which Set and Branch need to
        // redirect this step.
        int place = _operands.Count;
        (step.Into, step.To, step.Type) = (Into.Scratch, place, type);
        _maker = Add(step);
        _operands.Add(new(From.Scratch, place, 0, type));
    }

    void Branch(Into into, int ip)
    {
        int maker = _maker;
        var answer = Take();
        // The step that made the answer can do the jump itself if nothing else is listed;
        // otherwise the rest has to be flushed between the calculation and the jump. Its To then
        // holds the target instead of a place.
        if (answer.From == From.Scratch && maker >= 0 && _operands.Count == 0)
        {
            code.Steps[maker].Into = into;
            _jumps.Add((maker, ip));
            return;
        }
        Flush();
        Jump(new() { Do = Do.Store, Into = into, A = answer.From, a = (short)answer.Index, Number = answer.Number }, ip);
    }

    void JumpTo(int ip)
    {
        Flush();
        Jump(new() { Do = Do.Jump }, ip);
    }

    void Jump(Step step, int ip) => _jumps.Add((Add(step), ip));

    /// <summary>
    /// A step that looks something up. The one operand named before it need not go to the real stack when the next instruction
    /// takes both away; and when that only calculates, a number is all that is wanted of what was found.
    /// </summary>
    void Find(Step step, int next)
    {
        // For a - b.f, a can stay in the list: the field goes to scratch place 1, and Sub takes
        // Local a and that place. The next instruction must not be a landing, since the Flush
        // there would come too late, with a found value already on the real stack and a pushed
        // above it.
        var opcode = _operands is [{ From: not From.Scratch }] && IsInside(next) && next < _bytes.Length && !_landings.Contains(next)
            ? (Opcodes)_bytes[next] : default;
        switch (opcode)
        {
            case Opcodes.Sub or Opcodes.Mul or Opcodes.Div or Opcodes.Mod or Opcodes.LT or Opcodes.LTE or Opcodes.GT or Opcodes.GTE:
                // To may already hold the number of the field, so it cannot name the place as
                // well; the fixed Place is used instead.
                step.Into = Into.Scratch;
                Add(step);
                Push(new(From.Scratch, Place));
                break;
            case Opcodes.Add or Opcodes.Equal or Opcodes.NotEqual:
                step.Into = Into.Stack;
                Add(step);
                Push(new(From.Stack));
                break;
            default:
                Flush();
                step.Into = Into.Stack;
                Add(step);
                break;
        }
    }

    /// <summary>A step that works on the real stack.</summary>
    void Real(in Step step)
    {
        Flush();
        Add(step);
    }

    void Flush()
    {
        // Goes from the bottom up, so the real stack ends in the order of the list. Scratch
        // numbers become values through a Store, just like constants.
        foreach (var operand in _operands)
            Add(new()
            {
                Do = operand.From switch { From.Local => Do.PushLocal, From.Global => Do.PushGlobal, _ => Do.Store },
                Into = Into.Stack, A = operand.From, a = (short)operand.Index, Number = operand.Number, Type = operand.Type,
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

    /// <summary>
    /// An empty list means that the operand lies on the real stack. Two calls on an empty list both
    /// give From.Stack, and the first of them stands for the top.
    /// </summary>
    Operand Take()
    {
        _maker = -1;
        if (_operands.Count == 0)
            return new(From.Stack);
        var top = _operands[^1];
        _operands.RemoveAt(_operands.Count - 1);
        return top;
    }

    /// <summary>An operand that is more than a number: one that only exists as such becomes a value first.</summary>
    Operand TakeValue()
    {
        // Flushes the whole list and not just the number, or the order on the real stack would be
        // wrong. With Local 2 and the number 5 listed, both are pushed and the answer is
        // From.Stack.
        if (_operands.Count > 0 && _operands[^1].IsNumber)
            Flush();
        return Take();
    }

    bool IsInside(int ip) => ip >= min && ip <= max;

    bool IsWhole(int ip) => ip + Math.Max(Lengths[_bytes[ip]], (sbyte)0) < _bytes.Length;

    int Next(int ip) => ip + 1 + Math.Max(Lengths[_bytes[ip]], (sbyte)0);

    /// <summary>
    /// Low byte first: 2, 1 gives 258. The result is unsigned, so callers that allow a jump back
    /// cast it to short: 254, 255 is 65534 and becomes -2.
    /// </summary>
    int Word(int at) => _bytes[at] | _bytes[at + 1] << 8;

    int Long(int at) => Word(at) | _bytes[at + 2] << 16;

    uint Info(int at) => (uint)(Word(at) | Word(at + 2) << 16);

    /// <summary>Bytes of operands by instruction; −1 where there is none.</summary>
    static readonly sbyte[] Lengths = MakeLengths();

    /// <summary>
    /// Starts from -1 for all 256 bytes, so any byte can be looked up. An opcode not named in the
    /// switch gets 0; a new one with operands must be listed here, or its operand bytes would be
    /// read as instructions.
    /// </summary>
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
