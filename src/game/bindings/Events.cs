// What scripts tell each other, and how they hear of buttons.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class Events
{
    /// <summary>Until the button on this very object is clicked.</summary>
    public static Coroutine WaitButtonClick(VM vm, Transform buttonTfm) => CoroutinePool.New<ClickWait>(vm).On(
        buttonTfm.GetComponent<Button>() ?? throw new ArgumentException("Given transform have not Button component"));

    /// <summary>Until such an event has come; the callback gets the values of each one that came with it.</summary>
    public static Coroutine WaitGameEvent(VM vm, string name, VM.FuncPtr callback) =>
        CoroutinePool.New<EventWait>(vm).For(callback).In(G.ECS!.Get(EnumWorld.GAME).World, new() { name = name });

    public static void MakeGameEvent(VM vm, string name, ValList args)
    {
        var copy = ValList.New(vm);
        copy.AddRange(args);
        GameEventsService.MakeEvent(name, copy);
    }

    /// <summary>Counts for tasks and quests.</summary>
    public static void MakeTaskEvent(EnumGoalsType name, uint amount = 1) => GameEventsService.MakeTaskEvent(name, amount, 0);

    public static bool IsRunScriptSuccess(Entity entity) => entity.Get<ecs.RunScript>().status == BHS.SUCCESS;

    /// <summary>Of a script that has ended on an entity which outlives it.</summary>
    public static Val GetRunScriptResult(VM vm, Entity entity) =>
        entity.Get<ecs.RunScript>().results is { Count: > 0 } results ? results[0].CloneValue() : Val.New(vm);

    sealed class ClickWait : Coroutine
    {
        readonly Action _note;
        Button? _button;
        bool _isClicked;

        public ClickWait() => _note = () => _isClicked = true;

        public ClickWait On(Button button)
        {
            _button = button;
            button.Clicked.Add(_note);
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (!_isClicked)
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            _button?.Clicked.Remove(_note);
            (_button, _isClicked) = (null, false);
        }
    }

    sealed class EventWait : RequestWait<ecs.GameEventRequest>
    {
        VM.FuncPtr? _callback;

        public EventWait For(VM.FuncPtr callback)
        {
            callback.Retain();
            _callback = callback;
            return this;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            var callback = _callback;
            _callback = null;
            callback?.Release();
            base.Cleanup(frame, exec);
        }

        protected override void Answer(in ecs.GameEventRequest request, VM.Frame frame, VM.ExecState exec)
        {
            foreach (var values in request.args!)
            {
                values.Retain();
                ScriptCallback.Run(frame, _callback!, Val.NewObj(frame.vm, values, Types.Array));
            }
        }
    }
}
