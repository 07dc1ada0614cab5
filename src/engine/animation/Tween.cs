// Values that move over time. A tween lives from its start until it completes or is killed, then it is dead for good. It
// belongs to an owner and ends, without an error, when that is destroyed. It ends exactly on its end value.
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

    /// <param name="apply">Gets the eased share of the way, 0 to 1.</param>
    internal Tween(float length, Action<float>? apply, Action? begin = null)
    {
        (Length, _apply, _begin) = (length, apply, begin);
        Host.Current.Store<Tweens>().Add(this);
    }

    public float Length { get; internal set; }

    /// <summary>Alive: neither completed nor killed.</summary>
    public bool IsActive { get; private set; } = true;

    /// <summary>Part of a sequence, which plays it.</summary>
    internal bool IsInner { get; set; }

    protected internal override bool IsOver => !IsActive;

    public Tween Eased(Ease ease) { _ease = ease; return this; }

    public Tween Delayed(float seconds) { _delay = seconds; return this; }

    /// <summary>Repeats the tween so many times; −1 never ends.</summary>
    public Tween Looped(int times = -1, bool backAndForth = false) { (_loops, _backAndForth) = (times, backAndForth); return this; }

    /// <summary>Lets the tween run on while the game is paused.</summary>
    public Tween Unscaled() { _unscaled = true; return this; }

    /// <summary>Goes on with each step of the physics and not with each frame: for what moves a rigid body.</summary>
    public Tween InPhysics() { IsInPhysics = true; return this; }

    public Tween OwnedBy(EngineObject owner) { _owner = owner; return this; }

    public Tween OnCompleted(Action call) { _completed += call; return this; }

    /// <summary>Leaves the value where it is, or jumps to the end first.</summary>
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
        Die();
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
            Die();
            return;
        }
        _age += _unscaled ? unscaled : scaled;
        bool ends = _age >= TotalLength - 1e-5f;
        Apply(ends ? TotalLength : _age);
        if (IsActive && ends)
        {
            _completed?.Invoke();
            Die();
        }
    }

    /// <summary>Brings the value to where it is at an age.</summary>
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
        float turns = Length <= 0 ? _loops < 0 ? 1 : _loops : age / Length;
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
        Die();
    }

    void Die()
    {
        if (!IsActive)
            return;
        IsActive = false;
    }
}

/// <summary>Tweens, pauses and calls one after the other, or beside each other.</summary>
public sealed class Sequence
{
    readonly List<(float Start, float End, Tween? Tween, Action? Call)> _parts = [];
    float _end, _lastStart, _reached;

    public Sequence() => Tween = new Tween(0, Apply).Eased(Ease.Linear);

    /// <summary>The sequence as one tween: kill it, wait for it, give it an owner.</summary>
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
            if (at < start && part < 1 || tween is { IsActive: false } || call != null && _reached > start)
                continue;
            if (call != null)
            {
                _parts[i] = (start, end, null, null);
                call();
            }
            else if (tween != null)
            {
                // Rounding must not leave it a hair before its end: whole numbers would stay one short.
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

    /// <summary>Changes a number to another one, from where it is when the tween begins.</summary>
    public static Tween Float(Func<float> get, Action<float> set, float end, float seconds)
    {
        float from = 0;
        return new Tween(seconds, part => set(from + (end - from) * part), () => from = get());
    }

    public static Tween Float(float from, float to, float seconds, Action<float> set) =>
        new(seconds, part => set(part >= 1 ? to : from + (to - from) * part));

    public static Tween Vector(Func<Vector3> get, Action<Vector3> set, Vector3 end, float seconds)
    {
        var from = Vector3.Zero;
        return new Tween(seconds, part => set(part >= 1 ? end : from + (end - from) * part), () => from = get());
    }

    public static Tween Fade(CanvasGroup group, float alpha, float seconds) =>
        Float(() => group.Alpha, value => group.Alpha = value, alpha, seconds).OwnedBy(group);

    public static Tween Fade(Graphic graphic, float alpha, float seconds) =>
        Float(() => graphic.Color.A, value => graphic.Color.A = value, alpha, seconds).OwnedBy(graphic);

    public static Tween Move(Transform subject, Vector3 to, float seconds) =>
        Vector(() => subject.Position, value => subject.Position = value, to, seconds).OwnedBy(subject);

    /// <summary>Moves to a point in jumps, arcs of the given height.</summary>
    public static Tween Jump(Transform subject, Vector3 to, float height, int jumps, float seconds)
    {
        var start = subject.Position;
        jumps = Math.Max(jumps, 1);
        return Float(0, 1, seconds, way =>
        {
            float part = way * jumps % 1;
            subject.Position = Vector3.Lerp(start, to, way) + new Vector3(0, 4 * height * part * (1 - part), 0);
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

    /// <summary>A jolt of the size that swings out, and ends where it began.</summary>
    public static Tween PunchScale(Transform subject, float strength, float seconds, int swings = 10)
    {
        var from = Vector3.One;
        return new Tween(seconds, part => subject.LocalScale = from * (1 + strength * (1 - part) * MathF.Sin(part * swings * MathF.PI) * (part < 1 ? 1 : 0)),
            () => from = subject.LocalScale).Eased(Ease.Linear).OwnedBy(subject);
    }

    /// <summary>Calls back after scaled seconds.</summary>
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

    /// <param name="inPhysics">Only those that go with the physics; otherwise only the others.</param>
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
