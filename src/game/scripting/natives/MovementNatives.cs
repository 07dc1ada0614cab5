using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class MovementNatives
{
    static float Dt => TimeService.Instance!.DeltaTime;

    /// <summary>Moves a unit towards a point for one frame. The speed is in metres per second.</summary>
    public static void Move_StepTo(NativeInfo info, Entity agent, Vector3 target_pos, float speed)
    {
        var tfm = TransformOf(agent, info);
        tfm.Position = Maths.MoveToward(tfm.Position, target_pos, Dt * speed);
    }

    /// <summary>Turns a unit towards a point for one frame. The smaller the remaining angle, the slower the turn.</summary>
    public static void Move_LookAtLerp(NativeInfo info, Entity agent, Vector3 target_pos, float speed)
    {
        var tfm = TransformOf(agent, info);
        tfm.Rotation = Maths.Lerp(tfm.Rotation, Maths.LookRotation(target_pos - tfm.Position), Dt * speed);
    }

    /// <summary>Turns a unit towards a point for one frame. The speed is in degrees per second.</summary>
    public static void Move_LookAt(NativeInfo info, Entity agent, Vector3 target_pos, float speed)
    {
        var tfm = TransformOf(agent, info);
        tfm.Rotation = Maths.RotateToward(tfm.Rotation, Maths.LookRotation(target_pos - tfm.Position), Dt * speed);
    }

    public static Coroutine Move_LookAtTween(VM vm, Transform tfm, Vector3 target_pos, float time, Ease ease = Ease.OutQuad) =>
        CoroutinePool.New<TweenWait>(vm).For(Tweens.Rotate(tfm, Maths.LookRotation(target_pos - tfm.Position), time).Eased(ease).OwnedBy(tfm));

    /// <summary>Lets an entity jump to a point, and does not wait until it lands.</summary>
    public static void Move_Jump(NativeInfo info, Entity agent, Vector3 end_val, float power, int num_jumps, float duration)
    {
        Tweens.Jump(TransformOf(agent, info), end_val, power, num_jumps, duration);
        if (agent.Has<ecs.UnitView>())
            agent.Get<ecs.UnitView>().Model?.Jump(duration);
    }

    /// <param name="isFixedUpdate">True to move the rigid body in every physics step, false to move the object in every frame.</param>
    public static Coroutine Move_DashTo(VM vm, NativeInfo info, Entity agent, Vector3 target_pos, float duration, Ease ease, bool isFixedUpdate = false)
    {
        var tfm = TransformOf(agent, info);
        var body = isFixedUpdate ? BodyOf(agent, info) : null;
        if (body != null)
            ecs.DebugDraw.DrawLine(body.Position, target_pos, new(0, 0, 1), 2);
        var tween = body == null ? Tweens.Move(tfm, target_pos, duration)
            : Tweens.Vector(() => body.Position, value => body.Position = value, target_pos, duration).InPhysics();
        return CoroutinePool.New<TweenWait>(vm).For(tween.Eased(ease).OwnedBy(tfm));
    }

    /// <summary>Lets a unit walk to a target. Does not end when the unit arrives: the script has to stop this function.</summary>
    public static Coroutine Move_MoveTo(VM vm, NativeInfo info, Entity agent, Entity target)
    {
        // These calls throw if the unit cannot walk, or if the target is not in the scene.
        _ = AgentOf(agent, info);
        _ = TransformOf(target, info);
        return CoroutinePool.New<Walk>(vm).To(agent, target);
    }

    public static bool Move_UnitIsMoving(NativeInfo info, Entity agent) => AgentOf(agent, info).Enabled;

    public static void Move_NavUpdateRotation(NativeInfo info, Entity agent, bool state) => AgentOf(agent, info).TurnsObject = state;

    public static void AnimAimXAngle(Entity entity, float value, float time) =>
        Turn(entity, entity.Get<ecs.AimAngles>().X, value, time, static (entity, angle) => entity.Get<ecs.AimAngles>().X = angle);

    public static void AnimAimYAngle(Entity entity, float value, float time) =>
        Turn(entity, entity.Get<ecs.AimAngles>().Y, value, time, static (entity, angle) => entity.Get<ecs.AimAngles>().Y = angle);

    /// <summary>Returns the corners of the path between two points, or an empty list if there is no path.</summary>
    public static List<Vector3> NavMesh_CalculateNavMeshPath(Vector3 sourcePosition, Vector3 targetPosition)
    {
        var path = new List<Vector3>();
        return NavMesh.Current.FindPath(sourcePosition, targetPosition, path) ? path : [];
    }

    /// <summary>Starts an animation, and waits until the transition to it is over.</summary>
    public static Coroutine Animated_Play(VM vm, Entity agent, string trigger, string layer = "Base Layer", string tag = "", float limit = 1)
    {
        var animator = agent.Get<ecs.Animated>().animator!;
        animator.SetTrigger(trigger);
        bool hasBegun = false;
        return CoroutinePool.New<ConditionWait>(vm).Until(() =>
        {
            bool isOver = hasBegun && !animator.IsInTransition;
            hasBegun = true;
            return isOver;
        });
    }

    public static void Animated_Bool(Entity agent, string parameter, bool state) =>
        agent.Get<ecs.Animated>().animator!.SetBool(parameter, state);

    public static void Animated_UpdateMovementInput(NativeInfo info, Entity agent)
    {
        var animator = agent.Get<ecs.Animated>().animator!;
        var axis = agent.Get<ecs.MovementInputComponent>().axis;
        var local = TransformOf(agent, info).ToLocalVector(new(axis.X, 0, axis.Y));
        animator.SetFloat("Horizontal Speed", local.X);
        animator.SetFloat("Vertical Speed", local.Z);
    }

    public static List<Entity> FindPaths() => new FilterQuery().With<ecs.DTPath>().ToList(Worlds.Level);

    /// <summary>Finds out how an object can move from its path to another path. Returns the paths to follow, or an empty list.</summary>
    public static List<SplineComputer> Follower_BuildPath(Entity follower, Entity spline)
    {
        const float ahead = 0.05f;
        var rider = follower.Get<ecs.DTPathFollower>().Follower!;
        var (own, target) = (rider.spline!, spline.Get<ecs.DTPath>().Spline!);
        foreach (var (node, _) in own.NodesBetween((own.Project(rider.Transform.Position) + ahead) % 1, 1))
            foreach (var connection in node.Connections)
            {
                if (ReferenceEquals(connection.Spline, own))
                    continue;
                var nodes = connection.Spline.NodesBetween(0, 1);
                if (nodes.Count > 1 && nodes.Exists(other => other.Node.Find(target) != null))
                    return [connection.Spline, target];
            }
        return [];
    }

    /// <summary>Waits until an object reaches a junction with another path. From there, the object follows the other path.</summary>
    public static Coroutine Follower_MoveToPath(VM vm, Entity follower, SplineComputer spline) =>
        CoroutinePool.New<SwitchWait>(vm).For(follower.Get<ecs.DTPathFollower>().Follower!, spline);

    /// <summary>Changes an angle over time. Stops if the entity is destroyed.</summary>
    static void Turn(Entity entity, float from, float to, float time, Action<Entity, float> set)
    {
        Tween? tween = null;
        tween = Tweens.Float(from, to, time, angle =>
        {
            if (entity.IsAlive)
                set(entity, angle);
            else
                tween?.Kill();
        });
    }

    static Transform TransformOf(Entity entity, NativeInfo info) => entity.Get<ecs.TRS>().tfm.OrNull()
        ?? throw new NullReferenceException($"{info.Name}: {entity} has no object in the scene");

    static RigidBody BodyOf(Entity entity, NativeInfo info) => entity.Get<ecs.RB>().rb.OrNull()
        ?? throw new NullReferenceException($"{info.Name}: {entity} has no body that the physics moves");

    static NavAgent AgentOf(Entity entity, NativeInfo info) => entity.Get<ecs.NavAgent>().agent.OrNull()
        ?? throw new NullReferenceException($"{info.Name}: {entity} cannot walk");

    sealed class Walk : Coroutine
    {
        Entity _order;

        /// <summary>Orders a unit to walk to a target. Destroys the unit's previous order.</summary>
        public Walk To(Entity agent, Entity target)
        {
            foreach (var other in new FilterQuery().With<ecs.NavTransformRequest>().ToList(agent.World!))
                if (other.Get<ecs.NavTransformRequest>().entity == agent)
                    other.Destroy();
            _order = agent.World!.NewEntity();
            _order.Set(new ecs.NavTransformRequest { entity = agent, target = target });
            _order.Get<ecs.NavTransformRequest>().Init();
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status) => status = BHS.RUNNING;

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            if (!_order.IsAlive)
                return;
            _order.Get<ecs.NavTransformRequest>().Deinit();
            _order.Destroy();
        }
    }

    sealed class SwitchWait : Coroutine
    {
        SplineFollower? _follower;
        SplineComputer? _target;
        bool _isCompleted;

        public SwitchWait For(SplineFollower follower, SplineComputer target)
        {
            (_follower, _target) = (follower, target);
            follower.NodesPassed += OnNodes;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (!_isCompleted)
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            if (_follower is { } follower)
                follower.NodesPassed -= OnNodes;
            _follower = null;
            _target = null;
            _isCompleted = false;
        }

        void OnNodes(List<(SplineNode Node, int Point)> passed)
        {
            var (node, point) = passed[0];
            Log.Info($"Reached node {node.Name} connected at point {point}  {passed.Count}");
            bool isJunction = node.Connections.Count > 1 && node.Find(_follower!.spline!) != null;
            if (_isCompleted || !isJunction || node.Find(_target!) is not { } connection)
                return;
            _follower!.ChangeOver(point, connection);
            _isCompleted = true;
        }
    }
}
