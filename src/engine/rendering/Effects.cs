// Muzzle flashes, hits, dust: sprites of content/effects.txt. Here they only have a position and an age; the window draws them.
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;

namespace Korvel.Engine;

/// <summary>One effect on its way.</summary>
public sealed class RunningEffect
{
    public required string Name { get; init; }

    public Vector3 Position { get; set; }

    public Vector3 Direction { get; set; }

    /// <summary>Seconds since the effect began; below 0 it still waits.</summary>
    public float Age { get; set; }

    public required float Length { get; init; }

    /// <summary>Metres after which whatever flies ahead ends, as a tracer does where the shot hits.</summary>
    public float Reach { get; set; } = float.MaxValue;

    public required int Seed { get; init; }

    public bool Loops { get; init; }

    /// <summary>It begins anywhere on this body, not at one point.</summary>
    public FigureBody? Body { get; set; }

    /// <summary>What it lies on: it goes when that is not there any more.</summary>
    public Component? Ground { get; set; }

    /// <summary>It moves with this, while that lives.</summary>
    internal Transform? Follows { get; init; }

    /// <summary>
    /// Where it begins, until its first step has read that: who takes an object from a pool switches it on first and puts
    /// it in its place afterwards.
    /// </summary>
    internal Transform? Start { get; set; }

    internal bool IsNew { get; set; } = true;

    /// <summary>The object at which it starts is as long as its reach.</summary>
    internal bool EndsWithObject { get; set; }

    internal bool IsStopped { get; set; }
}

public sealed class Effects
{
    readonly List<RunningEffect> _running = [];
    int _seed;

    public IReadOnlyList<RunningEffect> Running => _running;

    public static RunningEffect Play(string name, Vector3 position, Vector3 direction = default) =>
        Host.Current.Store<Effects>().Add(name, position, direction);

    /// <param name="seconds">0: as long as the effect's own table says.</param>
    internal RunningEffect Add(string name, Vector3 position, Vector3 direction, Transform? start = null, bool loops = false, bool follows = false, float seconds = 0, float delay = 0)
    {
        var table = Tables.Has("effects") ? Tables.Read("effects").Find(name) : null;
        var effect = new RunningEffect
        {
            Name = name, Position = position, Direction = direction, Start = start, Follows = loops || follows ? start : null, Loops = loops, Seed = ++_seed,
            Length = seconds > 0 ? seconds : table?.Number("seconds", 0.25f) ?? 0.25f, Age = -delay,
        };
        _running.Add(effect);
        return effect;
    }

    internal void Step(float time)
    {
        for (int i = _running.Count - 1; i >= 0; i--)
        {
            var effect = _running[i];
            if (effect.Start is { } start && start.IsAlive())
                (effect.Position, effect.Direction, effect.Reach) = (start.Position, start.Forward, effect.EndsWithObject ? start.LocalScale.Z : effect.Reach);
            if (!effect.IsNew)
                effect.Age += time;             // the first picture shows its very beginning
            (effect.Start, effect.IsNew) = (null, false);
            if (effect.Follows is { } follows)
            {
                if (follows.IsAlive())
                    (effect.Position, effect.Direction) = (follows.Position, follows.Forward);
                else
                    effect.IsStopped = true;
            }
            if (effect.Ground is { IsActiveAndEnabled: false } || effect.Age >= effect.Length && (!effect.Loops || effect.IsStopped)
                || effect.IsStopped && effect is { Loops: false, Follows: not null })
                _running.RemoveAt(i);
        }
    }
}

/// <summary>Plays an effect at its object: by itself when the object is activated, or when told.</summary>
public sealed class ParticleSystem : Component
{
    RunningEffect? _effect;
    FigureBody? _body;

    [Authored] public string Effect = "";
    [Authored] public bool PlaysOnActivation = true;
    [Authored] public bool Loops;

    /// <summary>It stays with its object; one that loops always does.</summary>
    [Authored] public bool GoesAlong;

    /// <summary>Whatever flies ahead ends after the length of its object, which is its scale along z.</summary>
    [Authored] public bool EndsWithObject;

    /// <summary>Seconds from the next play on; 0 leaves it to the effect.</summary>
    [Authored] public float Lifetime, StartDelay;

    /// <summary>Its particles begin anywhere on this body, as flames do; without one they begin at the object.</summary>
    [Authored]
    public FigureBody? Body
    {
        get => _body;
        set
        {
            _body = value;
            if (_effect != null)
                _effect.Body = value;
        }
    }

    /// <summary>True right after play, false when stopped and the last particle is gone.</summary>
    public bool IsPlaying => _effect is { } effect && (effect.Loops && !effect.IsStopped || effect.Age < effect.Length);

    public void Play(bool withChildren = true)
    {
        _effect = Host.Current.Store<Effects>().Add(Effect, Transform.Position, Transform.Forward, Transform, Loops, GoesAlong, Lifetime, StartDelay);
        _effect.EndsWithObject = EndsWithObject;
        _effect.Body = Body;
        if (withChildren)
            foreach (var below in GetComponentsInChildren<ParticleSystem>())
                if (!ReferenceEquals(below, this))
                    below.Play(false);
    }

    /// <summary>Stops making sprites; what already flies may finish.</summary>
    public void Stop(bool withChildren = true)
    {
        if (_effect != null)
            _effect.IsStopped = true;
        if (withChildren)
            foreach (var below in GetComponentsInChildren<ParticleSystem>())
                if (!ReferenceEquals(below, this))
                    below.Stop(false);
    }

    protected internal override void OnEnabled()
    {
        if (PlaysOnActivation)
            Play(false);
    }

    protected internal override void OnDisabled() => Stop(false);
}
