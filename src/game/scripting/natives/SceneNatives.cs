using Korvel.Engine.Animation;
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class SceneNatives
{
    public static Transform CreateTransform() => new SceneObject().Transform;

    public static Transform FindTrs(string name) =>
        SceneObject.Find(name)?.Transform ?? throw new ArgumentException($"No object of the scene is named \"{name}\"");

    public static Transform SpawnObject(string path, Transform? parent = null) =>
        (parent.IsAlive() ? Assets.Create<SceneObject>(path, parent) : Assets.Create<SceneObject>(path)).Transform;

    /// <summary>Takes an object from a pool. The script has to set its position.</summary>
    [Named("GetFromPool", "Reuse")]
    public static Transform GetFromPool(string path) => Assets.Reuse(Assets.Load<SceneObject>(path)).Transform;

    public static void Release(Transform tfm) => Assets.Release(tfm.Object);

    /// <summary>Sets the layer of an object and its children. Logs an error if there is no such layer.</summary>
    public static void SetLayer(Transform obj, string layer)
    {
        int index = Layers.IndexOf(layer);
        if (index < 0)
            Log.Error($"There is no layer \"{layer}\"");
        else
            obj.Object.SetLayer(index);
    }

    /// <summary>Makes the particles of an effect start anywhere on a unit's body.</summary>
    public static void SetParticleSkinnedMeshRender(Transform particle, UnitModelController unit_model) =>
        particle.GetComponent<ParticleSystem>()!.Body = unit_model.Renderer!.GetComponent<FigureBody>();

    /// <summary>Starts or stops a trail. The part that is already drawn fades out.</summary>
    public static void EnableTrailRenderer(Transform target, bool enable)
    {
        if (target.GetComponent<Trail>() is { } trail)
            trail.IsEmitting = enable;
    }

    /// <summary>Starts a movement of a figure that is not a unit.</summary>
    public static void Figure_Play(Transform figure, string move, float seconds) => figure.GetComponent<FigureBody>()!.Play(move, seconds);

    public static void Figure_SetPose(Transform figure, string pose) => figure.GetComponent<FigureBody>()!.SetPose(pose, 0);

    public static void EnableMeshRenderer(Transform target, bool enable) => Switch<Renderer>(target, enable);

    public static void EnableCollider(Transform target, bool enable) => Switch<Collider>(target, enable);

    /// <summary>Detaches an object from its unit, and lets it fall.</summary>
    public static void DropItem(Transform item, Vector3? force = null, Vector3 torque = default)
    {
        item.SetParent(null);           // first, because nothing is found on an object whose parent is hidden
        var clothes = item.GetComponentsInChildren<Engine.Animation.Skin>();
        item.Object.SetLayer(Layers.IndexOf("Ignore Raycast"));
        foreach (var piece in clothes)
        {
            BoneMerge.UnmergeSkin(piece);       // otherwise it would still move with the body
            Physical.AddBox(piece.Object);
            Physical.Push(piece.Object, force ?? Vector3.UnitY, torque);
        }
        if (clothes.Count == 0)
            Physical.Push(item.Object, force ?? Vector3.UnitY, torque);
        Tweens.Later(0.3f, () =>                    // not at once, because the item still touches the object from which it falls
        {
            if (item.IsAlive())
                foreach (var collider in item.GetComponentsInChildren<Collider>())
                    collider.Enabled = true;
        });
    }

    /// <summary>Pushes nearby rigid bodies away from a point. The closer they are, the stronger the push.</summary>
    public static void FindAndExplosionRB(Vector3 point, float force, float radius)
    {
        foreach (var collider in Physics.OverlapSphere(point, radius))
            if (collider.GetComponent<RigidBody>() is { } body)
            {
                body.IsKinematic = false;
                var way = collider.ClosestPoint(point) - point;
                float share = 1 - Maths.Clamp01(way.Length() / radius);
                body.AddForce((body.Position - point).Normalized() * force * share);
            }
    }

    public static void PlayParticleSystem(Entity ent) => ParticlesOf(ent)?.Play();

    /// <summary>Stops an effect. Visible particles remain until their time is over.</summary>
    public static void StopParticleSystem(Entity ent) => ParticlesOf(ent)?.Stop();

    public static void StopEffect(Transform transform) => transform.GetComponentInChildren<ParticleSystem>(inactive: true)?.Stop();

    /// <summary>Shows a warning sign and waits until it has disappeared.</summary>
    public static Coroutine PlayWarnIndicator(VM vm, string path, Vector3 pos, float duration, Transform? parent)
    {
        var indicator = Assets.Reuse(Assets.Load<WarningIndicator>(path));
        indicator.Transform.Position = pos;
        indicator.Transform.SetParent(parent);
        indicator.Transform.LocalRotation = Quaternion.Identity;
        indicator.Play(duration);
        return CoroutinePool.New<IndicatorWait>(vm).For(indicator);
    }

    public static void SetPositionWarnIndicator(Vector3 pos, Transform parent) => parent.GetComponentInChildren<WarningIndicator>()?.SetPosition(pos);

    public static void AimForwardSetTargetFollow(Transform aimForward, Transform? targetFollow) =>
        aimForward.Object.GetComponent<AimForward>()?.SetTargetFollow(targetFollow);

    public static void PlayFeedbacks(Transform? transform) => transform.OrNull()?.Object.GetComponent<FeedbackPlayer>()?.PlayFeedbacks();

    public static void OutlineSetActive(bool value) => Outline.SetGlobalVisibility(value);

    static ParticleSystem? ParticlesOf(Entity entity)
    {
        ScriptValue.Require(entity);
        if (!entity.Has<ecs.TRS>())
            return null;
        var transform = entity.Get<ecs.TRS>().tfm.OrNull() ?? throw new InvalidOperationException("The entity has no object in the scene");
        return transform.GetComponent<ParticleSystem>();
    }

    static void Switch<T>(Transform target, bool enable) where T : Component
    {
        if (target.GetComponent<T>() is { } part)
            part.Enabled = enable;
    }

    /// <summary>Waits until a warning sign has disappeared.</summary>
    sealed class IndicatorWait : Coroutine
    {
        WarningIndicator? _indicator;

        public Coroutine For(WarningIndicator indicator)
        {
            _indicator = indicator;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (_indicator.IsAlive() && _indicator.IsPlaying)
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            if (_indicator.IsAlive())
                Assets.Release(_indicator.Object);
            _indicator = null;
        }
    }
}

[Natives("Transform")]
public static class TransformMembers
{
    public static Vector3 position(Transform self) => self.Position;

    public static void set_position(Transform self, Vector3 value) => self.Position = value;

    public static Vector3 localPosition(Transform self) => self.LocalPosition;

    public static void set_localPosition(Transform self, Vector3 value) => self.LocalPosition = value;

    public static Vector3 forward(Transform self) => self.Forward;

    public static void set_forward(Transform self, Vector3 value) => self.Forward = value;

    public static Vector3 right(Transform self) => self.Right;

    public static void set_right(Transform self, Vector3 value) => self.Right = value;

    public static Vector3 up(Transform self) => self.Up;

    public static void set_up(Transform self, Vector3 value) => self.Up = value;

    public static Quaternion rotation(Transform self) => self.Rotation;

    public static void set_rotation(Transform self, Quaternion value) => self.Rotation = value;

    public static Quaternion localRotation(Transform self) => self.LocalRotation;

    public static void set_localRotation(Transform self, Quaternion value) => self.LocalRotation = value;

    public static Vector3 localEulerAngles(Transform self) => self.LocalEuler;

    public static void set_localEulerAngles(Transform self, Vector3 value) => self.LocalEuler = value;

    public static Vector3 localScale(Transform self) => self.LocalScale;

    public static void set_localScale(Transform self, Vector3 value) => self.LocalScale = value;

    public static Transform? parent(Transform self) => self.Parent;

    /// <summary>Changes the object's parent (null for none). The object keeps its position in the world.</summary>
    public static void set_parent(Transform self, Transform? value) => self.SetParent(value);

    public static string name(Transform self) => self.Name;

    public static void set_name(Transform self, string value) => self.Name = value;

    public static void RestoreLocalSettings(Transform self) => self.RestoreLocalSettingsToDefault();

    public static Transform? FindChild(Transform self, string name) => self.FindRecursive(name);

    public static void SetParent(Transform self, Transform? parent, bool worldPosition = false) => self.SetParent(parent, worldPosition);

    /// <summary>Calls the method with this name on all components of the object that have it.</summary>
    public static void SendMessage(Transform self, string methodName)
    {
        const System.Reflection.BindingFlags any = System.Reflection.BindingFlags.Instance | System.Reflection.BindingFlags.Public | System.Reflection.BindingFlags.NonPublic;
        foreach (var component in self.Object.GetComponents<Component>())
            component.GetType().GetMethod(methodName, any, [])?.Invoke(component, null);
    }

    public static void SetActive(Transform self, bool value) => self.Object.SetActive(value);

    public static void SetTag(Transform self, string tag) => self.Object.Tag = tag;

    public static bool IsActive(Transform self) => self.Object.ActiveSelf;

    public static Vector3 InverseTransformDirection(Transform self, Vector3 direction) => self.ToLocalDirection(direction);

    public static Vector3 TransformPoint(Transform self, Vector3 point) => self.ToWorldPoint(point);

    public static Vector3 TransformDirection(Transform self, Vector3 direction) => self.ToWorldDirection(direction);

    public static void Destroy(Transform self, float delay = 0) => EngineObject.Destroy(self.Object, delay);
}

[Natives("Rigidbody")]
public static class RigidbodyMembers
{
    public static Transform transform(RigidBody self) => self.Transform;

    public static Vector3 position(RigidBody self) => self.Position;

    public static void set_position(RigidBody self, Vector3 value) => self.Position = value;

    public static Quaternion rotation(RigidBody self) => self.Rotation;

    public static void set_rotation(RigidBody self, Quaternion value) => self.Rotation = value;

    public static Vector3 velocity(RigidBody self) => self.Velocity;

    public static void set_velocity(RigidBody self, Vector3 value) => self.Velocity = value;

    public static string name(RigidBody self) => self.Name;

    public static void set_name(RigidBody self, string value) => self.Name = value;

    public static bool isKinematic(RigidBody self) => self.IsKinematic;

    public static void set_isKinematic(RigidBody self, bool value) => self.IsKinematic = value;

    public static void AddForce(RigidBody self, Vector3 force, ForceMode mode = ForceMode.Force) => self.AddForce(force, mode);

    public static void AddTorque(RigidBody self, Vector3 torque, ForceMode mode = ForceMode.Force) => self.AddTorque(torque, mode);
}

[Natives("Collider")]
public static class ColliderMembers
{
    public static bool enabled(Collider self) => self.Enabled;

    public static void set_enabled(Collider self, bool value) => self.Enabled = value;

    public static Transform transform(Collider self) => self.Transform;

    public static Vector3 center(Collider self) => self.Bounds.Center;

    public static Vector3 ClosestPoint(Collider self, Vector3 point) => self.ClosestPoint(point);
}

/// <summary>Where a projectile has hit something.</summary>
[ScriptType]
public struct CollisionData
{
    public Collider? Collider;
    public Vector3 Point;
}

[ScriptType]
public readonly record struct ContactPoint(Vector3 point);
