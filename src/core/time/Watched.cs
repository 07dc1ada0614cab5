namespace Korvel.Vosk.Core;

/// <summary>A value that calls its listeners when it changes. A new listener is also called at once.</summary>
public sealed class Watched<T>(T value)
{
    Action<T>? _changed;

    public T Value
    {
        get;
        set
        {
            if (EqualityComparer<T>.Default.Equals(field, value))
                return;
            field = value;
            _changed?.Invoke(value);
        }
    } = value;

    public void Watch(Action<T> listener)
    {
        _changed += listener;
        listener(Value);
    }
}
