// Finds functions that never end, because they always call themselves again.
using quill;

namespace Korvel.Content.Quill;

sealed partial class FunctionCompiler
{
    readonly Dictionary<CallExpression, FuncSymbolScript> _called = new(ReferenceEqualityComparer.Instance);

    /// <param name="functions">The functions of all modules.</param>
    public static void FindCircles(List<FunctionCompiler> functions)
    {
        var next = functions.ToDictionary(static function => function.Symbol, static function => function.CalledAlways().ToList());
        foreach (var function in functions)
        {
            var endless = next[function.Symbol].Find(call => Reaches(call.Function, function.Symbol));
            if (endless.Function is not null)
                function.Report(endless.Position, $"this never ends: {function._node.Name} gets here every time, and this call leads back to it");
        }

        bool Reaches(FuncSymbolScript from, FuncSymbolScript wanted)
        {
            var seen = new HashSet<FuncSymbolScript> { from };
            var open = new Stack<FuncSymbolScript>(seen);
            while (open.TryPop(out var at))
                foreach (var (_, called) in next.GetValueOrDefault(at, []))
                    if (seen.Add(called))
                        open.Push(called);
            return seen.Contains(wanted);
        }
    }

    IEnumerable<(Position Position, FuncSymbolScript Function)> CalledAlways() =>
        Always(_node.Body).Where(_called.ContainsKey).Select(call => (call.Position, _called[call]));

    /// <summary>Returns the calls that a statement always makes. Calls in the body of an "if" or a loop do not count.</summary>
    static IEnumerable<CallExpression> Always(Statement statement) => statement switch
    {
        BlockStatement block => UpToFirstExit(block.Body).SelectMany(Always),
        VariableStatement { Value: { } value } => Always(value),
        AssignStatement assigned => Always(assigned.Value),
        ExpressionStatement expression => Always(expression.Value),
        IfStatement choice => Always(choice.Condition),
        WhileStatement loop => Always(loop.Condition),
        ForStatement loop => Always(loop.Source),
        ReturnStatement result => result.Values.SelectMany(Always),
        _ => [],
    };

    static IEnumerable<Statement> UpToFirstExit(List<Statement> body)
    {
        int exit = body.FindIndex(MayLeave);
        return exit < 0 ? body : body.Take(exit + 1);
    }

    static IEnumerable<CallExpression> Always(Expression expression) => expression switch
    {
        CallExpression call => Always(call.Function).Concat(call.Arguments.SelectMany(Always)).Append(call),
        BinaryExpression { Operator: "&&" or "||" } choice => Always(choice.Left),
        BinaryExpression binary => Always(binary.Left).Concat(Always(binary.Right)),
        UnaryExpression unary => Always(unary.Operand),
        MemberExpression member => Always(member.Subject),
        IndexExpression index => Always(index.Subject).Concat(Always(index.Index)),
        CastExpression cast => Always(cast.Operand),
        _ => [],
    };

    /// <summary>Whether a statement can end the function.</summary>
    static bool MayLeave(Statement? statement) => statement switch
    {
        ReturnStatement or ExpressionStatement { Value: CallExpression { Function: NameExpression { Name: "Throw" or "suspend" or "State_Set" } } } => true,
        BlockStatement block => block.Body.Exists(MayLeave),
        IfStatement choice => MayLeave(choice.Then) || MayLeave(choice.Else),
        WhileStatement loop => MayLeave(loop.Body),
        ForStatement loop => MayLeave(loop.Body),
        ParallelStatement group => group.Branches.Exists(MayLeave),
        _ => false,
    };
}
