// Reads fields, elements of lists and entries of maps for a running script.
namespace quill;

public sealed partial class VM
{
    unsafe void GetField(ref Step step, Val[] locals, double* scratch, Frame frame, ValStack stack)
    {
        var subject = Operand(step.A, step.a, locals, frame, stack);
        if (step.Argument == ArrayTypeSymbol.COUNT && subject.type is GenericArrayTypeSymbol)
        {
            int count = ArrayTypeSymbol.AsList(subject).Count;
            if (step.Destination == Destination.Scratch)
                scratch[Decoder.Slot] = count;
            else
                stack.Push(Val.NewInt(this, count));
        }
        else
        {
            var field = FieldOf(subject, step.Argument);
            var value = Val.New(this);
            field.getter!(frame, subject, value, field);
            value.RetainPayload();
            if (step.Destination == Destination.Scratch)
            {
                scratch[Decoder.Slot] = value._num;
                value.Release();
            }
            else
                stack.Push(value);
        }
        GiveBack(step.A, subject);
    }

    unsafe void Index(ref Step step, Val[] locals, double* scratch, Frame frame, ValStack stack)
    {
        double index = Read(step.B, step.b, step.Number, locals, scratch, frame, stack);
        var container = Operand(step.A, step.a, locals, frame, stack);
        if (container.type is GenericArrayTypeSymbol)
            Found(ref step, ArrayTypeSymbol.AsList(container)[Korvel.Numbers.ToInt32(index)], scratch, stack);
        else
        {
            IndexOther(frame, stack, container, index);
            if (step.Destination == Destination.Scratch)
                scratch[Decoder.Slot] = stack.PopRelease()._num;
        }
        GiveBack(step.A, container);
    }

    static unsafe void IndexMap(ref Step step, Val[] locals, double* scratch, Frame frame, ValStack stack)
    {
        Val key = Operand(step.B, step.b, locals, frame, stack), map = Operand(step.A, step.a, locals, frame, stack);
        Found(ref step, MapTypeSymbol.AsMap(map)[key], scratch, stack);
        GiveBack(step.B, key);
        GiveBack(step.A, map);
    }

    static unsafe void Found(ref Step step, Val value, double* scratch, ValStack stack)
    {
        if (step.Destination == Destination.Scratch)
            scratch[Decoder.Slot] = value._num;
        else
            stack.PushRetain(value);
    }
}
