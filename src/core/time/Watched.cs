namespace Korvel.Vosk.Core;

/// <summary>A value that calls its listeners when it changes. A new listener is also called at once.</summary>
public sealed class Watched<T>(T value) : IObservable<T>
{
    sealed class Subscription(Action end) : IDisposable
    {
        public void Dispose() => end();
    }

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

    /// <summary>Like Watch, but the observer gets no more values after the result was disposed.</summary>
    public IDisposable Subscribe(IObserver<T> observer)
    {
        Action<T> listener = observer.OnNext;
        Watch(listener);
        return new Subscription(() => _changed -= listener);
    }
}
