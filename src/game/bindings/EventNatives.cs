// Scripts wait for what happens in the game, and tell others what happens in them.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class EventNatives
{
    public static Coroutine WaitGameEvent(VM vm, string name, VM.FuncPtr callback) =>
        CoroutinePool.New<GameEventWait>(vm).For(name, callback);

    public static void MakeGameEvent(VM vm, string name, ValList args)
    {
        var copy = ValList.New(vm);
        copy.CopyFrom(args);
        GameEventsService.MakeEvent(name, copy);
    }

    public static void MakeTaskEvent(EnumGoalsType name, uint amount = 1) => GameEventsService.MakeTaskEvent(name, amount, 0);

    public static Coroutine WaitButtonClick(VM vm, Transform buttonTfm) =>
        CoroutinePool.New<ButtonWait>(vm).For(buttonTfm.GetComponent<Button>() ?? throw new NullReferenceException("Given transform have not Button component"));

    /// <summary>The function is called once for each event that came, in their order.</summary>
    sealed class GameEventWait : Coroutine
    {
        Entity _request;
        VM.FuncPtr? _callback;

        public GameEventWait For(string name, VM.FuncPtr callback)
        {
            callback.Retain();
            _callback = callback;
            _request = Worlds.Get(EnumWorld.GAME).NewEntity();
            _request.Set(new ecs.GameEventRequest { name = name });
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (!_request.Has<ecs.DoneTag>())
            {
                status = BHS.RUNNING;
                return;
            }
            var lists = _request.Get<ecs.GameEventRequest>().args!;
            while (lists.Count > 0)
            {
                var list = lists[0];
                lists.RemoveAt(0);
                ScriptCallback.Run(frame, _callback!, Val.NewObj(frame.vm, list, Types.Array));
            }
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            _callback?.Release();
            _request.Destroy();
            (_callback, _request) = (null, default);
        }
    }

    sealed class ButtonWait : Coroutine
    {
        readonly Action _clicked;
        Button? _button;
        bool _isClicked;

        public ButtonWait() => _clicked = () => _isClicked = true;

        public ButtonWait For(Button button)
        {
            (_button, _isClicked) = (button, false);
            button.Clicked.Add(_clicked);
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (!_isClicked)
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            _button?.Clicked.Remove(_clicked);
            _button = null;
        }
    }
}
