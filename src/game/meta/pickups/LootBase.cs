// An object that the player collects. It jumps up, waits, and flies to its target.
namespace Korvel.Vosk.Core;

public enum LootJumpType
{
    None, HalfJump, Jump, JumpOnGround, JumpSingle,
}

public class LootBase : Component
{
    const float FirstHop = 0.67f;

    public enum MoveTargetType
    {
        World,

        /// <summary>Flies to an element of a window, such as a counter.</summary>
        UI,

        /// <summary>Flies to a point on the main canvas: the position of <see cref="Target"/> plus <see cref="TargetOffset"/>.</summary>
        Overlay,
    }

    [Authored] public Transform? Target;
    [Authored] public Vector3 TargetOffset, MoveOffset, RotationAxis = Vector3.UnitY;
    [Authored] public MoveTargetType TargetType;
    [Authored] public LootJumpType JumpType;
    [Authored] public float RotationSpeed = 180, DropDelay;
    [Authored] public bool AutoMove = true, DropOnStart = true, DestroyOnTake = true;

    /// <summary>True if the object flies to the player after he has touched it. If false, it flies to <see cref="Target"/>.</summary>
    [Authored] public bool MoveToPicker = true;
    [Authored] public Transform? _view;
    [Authored] public float _jumpDuration = 1, _halfJumpDuration = 0.5f, _waitDuration = 1, _moveDuration = 1;
    [Authored] public Vector2 _jumpRadius = new(0.9f, 1.5f), _jumpEndHeight = new(0.9f, 1.5f), _jumpPower = new(1.2f, 1.4f);
    [Authored] public Ease _worldMoveEase = Ease.Linear, _uiMoveEase = Ease.InQuad;
    [Authored] public SceneObject? _destroyFx;

    Tween? _drop, _flight;
    bool _isStarted;

    public event Action? OnTaken, OnMoveStarted, OnPlayerTouched, OnDropFinished;

    public bool IsTouched { get; private set; }

    public bool OnGround => JumpType == LootJumpType.JumpOnGround;

    public Vector2 JumpPowerRange
    {
        get => _jumpPower;
        set => _jumpPower = value;
    }

    public SceneObject? View => _view?.Object;

    protected override void OnFirstRun() => Begin();

    /// <summary>Starts the movement. Derived classes call this after they have set the object up.</summary>
    protected void Begin()
    {
        if (_isStarted)
            return;
        _isStarted = true;
        Transform.LocalRotation = Maths.AngleAxis(Dice.Int(0, 360), RotationAxis);
        if (DropOnStart)
            Drop();
    }

    protected static LootJumpType JumpFor(bool doJump, bool onGround)
    {
        if (!doJump)
            return LootJumpType.None;
        return onGround ? LootJumpType.JumpOnGround : LootJumpType.JumpSingle;
    }

    protected override void OnUpdate()
    {
        if (_view != null)
            _view.Rotation = Maths.AngleAxis(RotationSpeed * Clock.DeltaTime, RotationAxis) * _view.Rotation;
    }

    public void Drop()
    {
        var sequence = new Sequence().OwnedBy(this).Pause(DropDelay);
        var start = Transform.Position;
        var way = GetJumpDirection() * Dice.Float(_jumpRadius.X, _jumpRadius.Y);
        var up = Vector3.UnitY * Dice.Float(_jumpEndHeight.X, _jumpEndHeight.Y);
        float power = Dice.Float(_jumpPower.X, _jumpPower.Y);
        switch (JumpType)
        {
            case LootJumpType.None:
                break;
            case LootJumpType.HalfJump:
                // The object rises and stays in the air.
                sequence.Append(Tweens.Float(0, 1, _halfJumpDuration, share =>
                    Transform.Position = start + (way + up) * share + Vector3.UnitY * (power * share * (2 - share))).Eased(Ease.Linear));
                break;
            case LootJumpType.JumpSingle:
                sequence.Append(Hop(start, start + way + up, power, _jumpDuration));
                break;
            case LootJumpType.Jump or LootJumpType.JumpOnGround:
                AlignView();
                HopTwice(sequence, start, OnGround ? way : way + up, power);
                break;
            default:
                throw new ArgumentOutOfRangeException(nameof(JumpType), JumpType, null);
        }
        sequence.Call(() => OnDropFinished?.Invoke());
        if (AutoMove)
            sequence.Pause(Dice.Float(0.5f, 1.5f) * _waitDuration).Call(MoveToTarget);
        _drop = sequence.Tween;
    }

    /// <summary>Returns a random horizontal direction. Its length is at most 1.</summary>
    protected virtual Vector3 GetJumpDirection()
    {
        var direction = Dice.InCircle();
        return new(direction.X, 0, direction.Y);
    }

    public void JumpTowards(Vector3 translation)
    {
        if (IsTouched)
            return;
        var sequence = new Sequence().OwnedBy(this);
        HopTwice(sequence, Transform.Position, translation, Dice.Float(_jumpPower.X, _jumpPower.Y));
    }

    public void MoveToTarget()
    {
        if (Target == null || _flight != null)
            return;
        if (!AutoMove)
            _drop?.Kill();
        var start = Transform.Position;
        var ease = TargetType switch
        {
            MoveTargetType.World => _worldMoveEase,
            MoveTargetType.UI or MoveTargetType.Overlay => _uiMoveEase,
            _ => throw new ArgumentOutOfRangeException(nameof(TargetType), TargetType, null),
        };
        OnMoveStarted?.Invoke();
        _flight = Tweens.Float(0, 1, _moveDuration, share =>
        {
            if (Target != null)
                Transform.Position = Maths.Lerp(start, GoalAt(Target, start), share);
        }).Eased(ease).OwnedBy(this).OnCompleted(OnTake);
        if (_view == null)
            return;
        Tweens.MoveLocal(_view, _view.LocalPosition.WithY(0), _moveDuration / 2).OwnedBy(this);
        if (TargetType == MoveTargetType.UI)
            foreach (var renderer in _view.GetComponentsInChildren<Renderer>())
                renderer.CastsShadow = false;
    }

    protected override void OnTriggerEntered(Collider other)
    {
        if (!IsTouched && other.Object.Tag == "Player")
            Pickup(other);
    }

    public void Pickup(Collider by)
    {
        if (MoveToPicker)
        {
            TargetType = MoveTargetType.World;
            Target = by.AttachedBody?.Transform ?? by.Transform;
            TargetOffset = by.Bounds.Center - by.Transform.Position;
        }
        OnPlayerTouched?.Invoke();
        MoveToTarget();
        IsTouched = true;
    }

    protected virtual void OnTake()
    {
        RotationSpeed = 0;
        if (_view != null)
            _view.LocalRotation = Quaternion.Identity;
        if (_destroyFx != null)
            Instantiate(_destroyFx).Transform.Position = Transform.Position + Vector3.UnitY * 0.3f;
        OnTaken?.Invoke();
        if (DestroyOnTake)
            Destroy(Object);
    }

    Vector3 GoalAt(Transform target, Vector3 start)
    {
        if (TargetType == MoveTargetType.World)
            return target.Position + MoveOffset + target.ToLocalVector(TargetOffset);
        var camera = CameraManager.Main;
        var from = TargetType == MoveTargetType.UI ? start : Transform.Position;
        float depth = Vector3.Dot(from - camera.Transform.Position, camera.Transform.Forward);
        var ownCanvas = TargetType == MoveTargetType.UI ? target.GetComponentInParent<Canvas>() : null;
        var canvas = ownCanvas ?? UI.Canvas;
        var goal = target.Position - canvas.Transform.Position + (TargetType == MoveTargetType.Overlay ? TargetOffset : default);
        return canvas.CanvasToWorldPosition(goal, depth, camera);
    }

    /// <summary>Raises the model by half of its height, so that it stands on the ground.</summary>
    void AlignView()
    {
        if (_view == null)
            return;
        _view.LocalPosition = _view.LocalPosition.WithY(HeightOf(_view) / 2);
    }

    static float HeightOf(Transform view)
    {
        if (view.GetComponent<Collider>() is { } collider)
            return collider.Bounds.Size.Y;
        return view.GetComponent<Renderer>()?.ShapeBox is { } box ? box.Size.Y * view.WorldScale.Y : 0;
    }

    void HopTwice(Sequence sequence, Vector3 start, Vector3 way, float power)
    {
        Vector3 middle = start + way * FirstHop, end = start + way;
        if (OnGround)
            (middle, end) = (GroundBelow(middle), GroundBelow(end));
        sequence.Append(Hop(start, middle, power * FirstHop, _jumpDuration * FirstHop));
        sequence.Append(Hop(middle, end, power * (1 - FirstHop), _jumpDuration * (1 - FirstHop)));
    }

    Tween Hop(Vector3 from, Vector3 to, float height, float seconds) => Tweens.Float(0, 1, seconds, share =>
        Transform.Position = Vector3.Lerp(from, to, share) + Vector3.UnitY * (4 * height * share * (1 - share))).Eased(Ease.Linear);

    static Vector3 GroundBelow(Vector3 point) =>
        Physics.Raycast(point + Vector3.UnitY, -Vector3.UnitY, out var hit, layers: Layers.MaskOf("Ground")) ? hit.Point : point;
}
