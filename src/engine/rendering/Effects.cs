// Keeps track of visual effects, such as muzzle flashes and dust. src/desktop draws them.
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;

namespace Korvel.Engine;

public sealed class RunningEffect
{
    public required string Name { get; init; }

    public Vector3 Position { get; set; }

    public Vector3 Direction { get; set; }

    /// <summary>Seconds since the effect began. Negative while a delayed effect waits.</summary>
    public float Age { get; set; }

    public required float Length { get; init; }

    /// <summary>Metres that flying sprites, such as tracers, move before they disappear.</summary>
    public float Reach { get; set; } = float.MaxValue;

    public required int Seed { get; init; }

    public bool Loops { get; init; }

    /// <summary>The figure that the effect covers, such as a burning enemy. Null if all sprites start at one point.</summary>
    public FigureBody? Body { get; set; }

    /// <summary>The surface that the effect lies on, such as a wall with a bullet hole. The effect ends when the surface is destroyed or inactive.</summary>
    public Component? Ground { get; set; }

    /// <summary>The object that the effect moves with. When this object is destroyed, the effect stops.</summary>
    internal Transform? Follows { get; init; }

    /// <summary>The object where the effect starts. Its position is read at the end of the frame, because the game may still move the object.</summary>
    internal Transform? Start { get; set; }

    internal bool IsNew { get; set; } = true;

    internal bool TakesReachFromScale { get; set; }

    internal bool HasLostObject { get; set; }

    /// <summary>The age after which no more sprites appear. Those that are visible remain until their time is over.</summary>
    public float StopAge { get; internal set; } = float.MaxValue;
}

public sealed class Effects
{
    readonly List<RunningEffect> _running = [];
    int _seed;

    public IReadOnlyList<RunningEffect> Running => _running;

    public static RunningEffect Play(string name, Vector3 position, Vector3 direction = default) =>
        Host.Current.Store<Effects>().Add(name, position, direction);

    /// <param name="seconds">0 to use the effect's length from content/effects.txt or content/effects/.</param>
    internal RunningEffect Add(string name, Vector3 position, Vector3 direction, Transform? start = null, bool loops = false, bool follows = false, float seconds = 0, float delay = 0)
    {
        var table = Tables.Has("effects") ? Tables.Read("effects").Find(name) : null;
        float length = seconds > 0 ? seconds : table?.Number("seconds", 0.25f) ?? 0.25f;
        _seed++;
        var effect = new RunningEffect
        {
            Name = name, Position = position, Direction = direction, Start = start, Follows = loops || follows ? start : null, Loops = loops, Seed = _seed,
            Length = length, Age = -delay,
        };
        _running.Add(effect);
        return effect;
    }

    internal void Step(float time)
    {
        for (int i = _running.Count - 1; i >= 0; i--)
        {
            var effect = _running[i];
            if (effect.IsNew)
                Begin(effect);                  // its age stays 0, so that the first frame shows the very beginning
            else
                effect.Age += time;
            Follow(effect);
            if (HasEnded(effect))
                _running.RemoveAt(i);
        }
    }

    static void Begin(RunningEffect effect)
    {
        effect.IsNew = false;
        var start = effect.Start;
        effect.Start = null;
        if (!start.IsAlive())
            return;
        effect.Position = start.Position;
        effect.Direction = start.Forward;
        if (effect.TakesReachFromScale)
            effect.Reach = start.LocalScale.Z;
    }

    static void Follow(RunningEffect effect)
    {
        if (effect.Follows is not { } leader)
            return;
        if (leader.IsAlive())
            (effect.Position, effect.Direction) = (leader.Position, leader.Forward);
        else
            effect.HasLostObject = true;
    }

    internal static bool HasEnded(RunningEffect effect)
    {
        if (effect.Ground is { IsActiveAndEnabled: false })
            return true;
        bool isOver = effect.Age >= effect.Length;
        if (effect.Loops)
            return effect.HasLostObject ? isOver : effect.Age >= effect.StopAge + effect.Length;
        bool isCutOff = effect.HasLostObject && effect.Follows is not null;
        return isOver || isCutOff;
    }
}

/// <summary>Plays an effect from content/effects.txt or content/effects/ at the position of its object.</summary>
public sealed class ParticleSystem : Component
{
    RunningEffect? _effect;
    FigureBody? _body;

    [Authored] public string Effect = "";
    [Authored] public bool PlaysOnActivation = true;
    [Authored] public bool Loops;

    /// <summary>Whether the effect moves with the object. A looping effect always does.</summary>
    [Authored] public bool GoesAlong;

    /// <summary>Whether the object's scale decides how far sprites fly. With a scale of 5, they disappear after 5 metres.</summary>
    [Authored] public bool EndsWithObject;

    /// <summary>In seconds; a lifetime of 0 uses the length in content/effects.txt or content/effects/.</summary>
    [Authored] public float Lifetime, StartDelay;

    /// <summary>The figure that the effect covers, for example with flames. Null if all sprites start at the object.</summary>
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

    public bool IsPlaying => _effect is { StopAge: float.MaxValue } effect && !Effects.HasEnded(effect);

    /// <summary>Starts the effect. A looping effect that is already playing goes on: Stop could not end a second one.</summary>
    public void Play(bool withChildren = true)
    {
        if (_effect is not { Loops: true, HasLostObject: false, StopAge: float.MaxValue })
            Begin();
        if (withChildren)
            foreach (var below in GetComponentsInChildren<ParticleSystem>())
                if (!ReferenceEquals(below, this))
                    below.Play(false);
    }

    /// <summary>Lets no more sprites appear. Those that are visible remain until their time is over.</summary>
    public void Stop(bool withChildren = true)
    {
        if (_effect != null)
            _effect.StopAge = MathF.Min(_effect.StopAge, _effect.Age);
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

    protected internal override void OnDisabled()
    {
        if (_effect != null)
            _effect.HasLostObject = true;
    }

    void Begin()
    {
        _effect = Host.Current.Store<Effects>().Add(Effect, Transform.Position, Transform.Forward, Transform, Loops, GoesAlong, Lifetime, StartDelay);
        _effect.TakesReachFromScale = EndsWithObject;
        _effect.Body = Body;
    }
}
