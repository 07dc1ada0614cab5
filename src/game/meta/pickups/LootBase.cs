// Something to be collected: it spins, hops out, waits a moment and flies to its target, which may move meanwhile.
namespace Korvel.Vosk.Core;

public enum LootJumpType
{
    None = 0,
    JumpOnGround = 3,
    JumpSingle = 4,
}

public class LootBase : Component
{
    const float FirstHop = 0.67f;

    [Authored] public Transform? Target;
    [Authored] public Vector3 TargetOffset, MoveOffset, RotationAxis = Vector3.UnitY;
    [Authored] public LootJumpType JumpType;
    [Authored] public float RotationSpeed = 180, DropDelay;
    [Authored] public bool AutoMove = true, DropOnStart = true, DestroyOnTake = true;
    [Authored] public Transform? _view;
    [Authored] public float _jumpDuration = 1, _waitDuration = 1, _moveDuration = 1;
    [Authored] public Vector2 _jumpRadius = new(0.9f, 1.5f), _jumpEndHeight = new(0.9f, 1.5f), _jumpPower = new(1.2f, 1.4f);
    [Authored] public SceneObject? _destroyFx;

    Tween? _drop, _flight;
    bool _isStarted;

    public event Action? OnTaken, OnMoveStarted, OnDropFinished;

    protected override void OnFirstRun() => Begin();

    /// <summary>Also called by whoever sets a pickup up before its first frame.</summary>
    protected void Begin()
    {
        if (_isStarted)
            return;
        _isStarted = true;
        Transform.LocalRotation = Maths.AngleAxis(Dice.Int(0, 360), RotationAxis);
        if (DropOnStart)
            Drop();
    }

    protected override void OnUpdate()
    {
        if (_view != null)
            _view.Rotation = Maths.AngleAxis(RotationSpeed * Clock.DeltaTime, RotationAxis) * _view.Rotation;
    }

    public void Drop()
    {
        var sequence = new Sequence().OwnedBy(this).Pause(DropDelay);
        if (JumpType != LootJumpType.None)
        {
            var direction = Dice.InCircle() * Dice.Float(_jumpRadius.X, _jumpRadius.Y);
            var way = new Vector3(direction.X, 0, direction.Y);
            float power = Dice.Float(_jumpPower.X, _jumpPower.Y);
            var start = Transform.Position;
            if (JumpType == LootJumpType.JumpSingle)
            {
                sequence.Append(Hop(start, start + way + Vector3.UnitY * Dice.Float(_jumpEndHeight.X, _jumpEndHeight.Y), power, _jumpDuration));
            }
            else
            {
                Vector3 middle = OnGround(start + way * FirstHop), end = OnGround(start + way);
                sequence.Append(Hop(start, middle, power * FirstHop, _jumpDuration * FirstHop));
                sequence.Append(Hop(middle, end, power * (1 - FirstHop), _jumpDuration * (1 - FirstHop)));
            }
        }
        sequence.Call(() => OnDropFinished?.Invoke());
        if (AutoMove)
            sequence.Pause(Dice.Float(0.5f, 1.5f) * _waitDuration).Call(MoveToTarget);
        _drop = sequence.Tween;
    }

    /// <summary>Without a target it stays where it is.</summary>
    public void MoveToTarget()
    {
        if (Target == null || _flight != null)
            return;
        if (!AutoMove)
            _drop?.Kill();
        var start = Transform.Position;
        OnMoveStarted?.Invoke();
        _flight = Tweens.Float(0, 1, _moveDuration, share =>
        {
            if (Target != null)
                Transform.Position = Vector3.Lerp(start, Target.Position + MoveOffset + Target.ToLocalVector(TargetOffset), share);
        }).Eased(Ease.Linear).OwnedBy(this).OnCompleted(OnTake);
    }

    protected virtual void OnTake()
    {
        if (_destroyFx != null)
            Instantiate(_destroyFx).Transform.Position = Transform.Position + Vector3.UnitY * 0.3f;
        OnTaken?.Invoke();
        if (DestroyOnTake)
            Destroy(Object);
    }

    Tween Hop(Vector3 from, Vector3 to, float height, float seconds) => Tweens.Float(0, 1, seconds, share =>
        Transform.Position = Vector3.Lerp(from, to, share) + Vector3.UnitY * (4 * height * share * (1 - share))).Eased(Ease.Linear);

    static Vector3 OnGround(Vector3 point) =>
        Physics.Raycast(point + Vector3.UnitY, -Vector3.UnitY, out var hit, layers: Layers.MaskOf("Ground")) ? hit.Point : point;
}
