// Changes values over time. A tween ends when it is complete, when it
// is killed, or when its owner is destroyed. It cannot start again.
namespace Korvel.Engine;

public sealed class Tween : Wait
{
    readonly Action<float>? _apply;
    Action? _begin, _completed;
    EngineObject? _owner;
    float _age, _delay;
    Ease _ease;
    int _loops = 1;
    bool _backAndForth, _begun, _unscaled;

    /// <param name="apply">Called in each frame with the eased progress, from 0 to 1.</param>
    internal Tween(float length, Action<float>? apply, Action? begin = null)
    {
        Length = length;
        _apply = apply;
        _begin = begin;
        Host.Current.Store<Tweens>().Add(this);
    }

    public float Length { get; internal set; }

    /// <summary>False after the tween was completed or killed.</summary>
    public bool IsActive { get; private set; } = true;

    /// <summary>Whether the tween belongs to a sequence, which runs it.</summary>
    internal bool IsInner { get; set; }

    protected internal override bool IsOver => !IsActive;

    public Tween Eased(Ease ease) { _ease = ease; return this; }

    public Tween Delayed(float seconds) { _delay = seconds; return this; }

    /// <summary>Runs the tween several times, or forever if <paramref name="times"/> is −1.</summary>
    public Tween Looped(int times = -1, bool backAndForth = false) { (_loops, _backAndForth) = (times, backAndForth); return this; }

    /// <summary>Lets the tween run at normal speed during pauses and slow motion.</summary>
    public Tween Unscaled() { _unscaled = true; return this; }

    /// <summary>Runs the tween in steps of the physics instead of frames. Needed to move a rigid body.</summary>
    public Tween InPhysics() { IsInPhysics = true; return this; }

    public Tween OwnedBy(EngineObject owner) { _owner = owner; return this; }

    public Tween OnCompleted(Action call) { _completed += call; return this; }

    /// <summary>Ends the tween. If <paramref name="complete"/> is true, the tween first jumps to its end value.</summary>
    public void Kill(bool complete = false)
    {
        if (!IsActive)
            return;
        if (complete)
        {
            Apply(float.MaxValue);
            if (!IsActive)
                return;
            _completed?.Invoke();
        }
        IsActive = false;
    }

    internal bool IsInPhysics { get; private set; }

    internal EngineObject? Owner => _owner;

    internal float TotalLength => _loops < 0 ? float.MaxValue : _delay + Length * _loops;

    internal void Advance(float scaled, float unscaled)
    {
        if (!IsActive)
            return;
        if (_owner is not null && !_owner.IsAlive())
        {
            IsActive = false;
            return;
        }
        _age += _unscaled ? unscaled : scaled;
        bool ends = _age >= TotalLength - 1e-5f;
        Apply(ends ? TotalLength : _age);
        if (IsActive && ends)
        {
            _completed?.Invoke();
            IsActive = false;
        }
    }

    /// <param name="age">Seconds since the start of the tween, including its delay.</param>
    internal void Apply(float age)
    {
        age -= _delay;
        if (age < 0)
            return;
        if (!_begun)
        {
            _begun = true;
            _begin?.Invoke();
        }
        float turns = age / Length;
        if (Length <= 0)
            turns = _loops < 0 ? 1 : _loops;
        if (_loops > 0)
            turns = MathF.Min(turns, _loops);
        float part = turns % 1;
        if (part == 0 && turns > 0)
            part = 1;
        if (_backAndForth && (int)MathF.Ceiling(turns) % 2 == 0 && turns > 0)
            part = 1 - part;
        _apply?.Invoke(part >= 1 ? 1 : _ease.At(part));
    }

    internal void FinishInner()
    {
        if (!IsActive)
            return;
        _completed?.Invoke();
        IsActive = false;
    }
}

/// <summary>Runs tweens one after another or at the same time.</summary>
public sealed class Sequence
{
    readonly List<(float Start, float End, Tween? Tween, Action? Call)> _parts = [];
    float _end, _lastStart, _reached;

    public Sequence() => Tween = new Tween(0, Apply).Eased(Ease.Linear);

    /// <summary>The whole sequence as one tween, for example to kill it.</summary>
    public Tween Tween { get; }

    public Sequence Append(Tween tween) => Insert(_end, tween);

    /// <summary>Starts a tween together with the one that was appended last.</summary>
    public Sequence Join(Tween tween) => Insert(_lastStart, tween);

    public Sequence Append(Sequence other) => Append(other.Tween);

    public Sequence Pause(float seconds) { _lastStart = _end; _end += seconds; Tween.Length = _end; return this; }

    public Sequence Call(Action call)
    {
        _parts.Add((_end, _end, null, call));
        _lastStart = _end;
        return this;
    }

    public Sequence OwnedBy(EngineObject owner) { Tween.OwnedBy(owner); return this; }

    Sequence Insert(float start, Tween tween)
    {
        tween.IsInner = true;
        float end = start + tween.TotalLength;
        _parts.Add((start, end, tween, null));
        _lastStart = start;
        _end = MathF.Max(_end, end);
        Tween.Length = _end;
        return this;
    }

    void Apply(float part)
    {
        float at = part * _end;
        for (int i = 0; i < _parts.Count && Tween.IsActive; i++)
        {
            var (start, end, tween, call) = _parts[i];
            bool isLater = at < start && part < 1;
            bool wasCalled = call != null && _reached > start;
            bool isOver = wasCalled || tween is { IsActive: false };
            if (isLater || isOver)
                continue;
            if (call != null)
            {
                _parts[i] = (start, end, null, null);
                call();
            }
            else if (tween != null)
            {
                // Rounding errors must not stop the tween just before its end.
                bool ends = at >= end - 1e-5f;
                tween.Apply(ends ? tween.TotalLength : at - start);
                if (ends || part >= 1)
                    tween.FinishInner();
            }
        }
        _reached = at;
    }
}

public sealed class Tweens
{
    readonly List<Tween> _all = [];

    /// <summary>Changes a number. The start value is read when the tween begins.</summary>
    public static Tween Float(Func<float> get, Action<float> set, float end, float seconds)
    {
        float from = 0;
        return new Tween(seconds, part => set(from + (end - from) * part), () => from = get());
    }

    public static Tween Float(float from, float to, float seconds, Action<float> set) =>
        new(seconds, part => set(part == 1 ? to : from + (to - from) * part));

    public static Tween Vector(Func<Vector3> get, Action<Vector3> set, Vector3 end, float seconds)
    {
        var from = Vector3.Zero;
        return new Tween(seconds, part => set(part == 1 ? end : from + (end - from) * part), () => from = get());
    }

    public static Tween Fade(CanvasGroup group, float alpha, float seconds) =>
        Float(() => group.Alpha, value => group.Alpha = value, alpha, seconds).OwnedBy(group);

    public static Tween Fade(Graphic graphic, float alpha, float seconds) =>
        Float(() => graphic.Color.A, value => graphic.Color.A = value, alpha, seconds).OwnedBy(graphic);

    public static Tween Move(Transform subject, Vector3 to, float seconds) =>
        Vector(() => subject.Position, value => subject.Position = value, to, seconds).OwnedBy(subject);

    public static Tween Jump(Transform subject, Vector3 to, float height, int jumps, float seconds)
    {
        var start = subject.Position;
        jumps = Math.Max(jumps, 1);
        return Float(0, 1, seconds, progress =>
        {
            float part = progress * jumps % 1;
            subject.Position = Vector3.Lerp(start, to, progress) + new Vector3(0, 4 * height * part * (1 - part), 0);
        }).Eased(Ease.Linear).OwnedBy(subject);
    }

    public static Tween MoveLocal(Transform subject, Vector3 to, float seconds) =>
        Vector(() => subject.LocalPosition, value => subject.LocalPosition = value, to, seconds).OwnedBy(subject);

    public static Tween MoveAnchored(RectTransform subject, Vector2 to, float seconds) =>
        Vector(() => new(subject.AnchoredPosition, 0), value => subject.AnchoredPosition = new(value.X, value.Y), new(to, 0), seconds).OwnedBy(subject);

    public static Tween Scale(Transform subject, Vector3 to, float seconds) =>
        Vector(() => subject.LocalScale, value => subject.LocalScale = value, to, seconds).OwnedBy(subject);

    public static Tween Rotate(Transform subject, Quaternion to, float seconds)
    {
        var from = Quaternion.Identity;
        return new Tween(seconds, part => subject.Rotation = Quaternion.Slerp(from, to, part), () => from = subject.Rotation).OwnedBy(subject);
    }

    /// <summary>Makes an object grow and shrink for a moment.</summary>
    public static Tween PunchScale(Transform subject, float strength, float seconds, int swings = 10)
    {
        var from = Vector3.One;
        return new Tween(seconds, part => subject.LocalScale = from * ScaleAt(part), () => from = subject.LocalScale).Eased(Ease.Linear).OwnedBy(subject);

        float ScaleAt(float part) => part < 1 ? 1 + strength * (1 - part) * MathF.Sin(part * swings * MathF.PI) : 1;
    }

    /// <summary>Calls a function after some seconds. Pauses and slow motion delay the call.</summary>
    public static Tween Later(float seconds, Action call) => new Tween(seconds, null).OnCompleted(call);

    public static void KillAll(EngineObject owner, bool complete = false)
    {
        var all = Host.Current.Store<Tweens>()._all;
        for (int i = 0; i < all.Count; i++)
            if (ReferenceEquals(all[i].Owner, owner))
                all[i].Kill(complete);
    }

    public int Count => _all.Count;

    internal void Add(Tween tween) => _all.Add(tween);

    /// <param name="inPhysics">True to run only tweens with <see cref="Tween.InPhysics"/>, false to run all others.</param>
    internal void Step(float scaled, float unscaled, bool inPhysics = false)
    {
        int count = _all.Count;
        for (int i = 0; i < count; i++)
        {
            var tween = _all[i];
            if (tween.IsInner || tween.IsInPhysics != inPhysics)
                continue;
            try
            {
                tween.Advance(scaled, unscaled);
            }
            catch (Exception failure)
            {
                tween.Kill();
                Host.Current.Report(failure, "A tween");
            }
        }
        _all.RemoveAll(static tween => !tween.IsActive || tween.IsInner);
    }
}
