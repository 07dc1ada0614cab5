// Places of scene objects, and rigid bodies.
namespace Korvel.Vosk.Bindings;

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

    /// <summary>Stays where it is in the world; without a parent it stands at the root of the scene.</summary>
    public static void set_parent(Transform self, Transform? value) => self.SetParent(value);

    public static string name(Transform self) => self.Name;

    public static void set_name(Transform self, string value) => self.Name = value;

    public static void RestoreLocalSettings(Transform self) =>
        (self.LocalPosition, self.LocalRotation, self.LocalScale) = (Vector3.Zero, Quaternion.Identity, Vector3.One);

    public static Transform? FindChild(Transform self, string name) => self.FindRecursive(name);

    public static void SetParent(Transform self, Transform? parent, bool worldPosition = false) => self.SetParent(parent, worldPosition);

    /// <summary>Calls every component of the object that has such a method.</summary>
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

[Natives]
public static class Transforms
{
    public static Transform CreateTransform() => new SceneObject().Transform;

    public static Transform FindTrs(string name) =>
        SceneObject.Find(name)?.Transform ?? throw new ArgumentException($"No object of the scene is named \"{name}\"");

    /// <summary>Drives bodies away from a point, the near ones harder. Each collider inside counts once.</summary>
    public static void FindAndExplosionRB(Vector3 point, float force, float radius)
    {
        foreach (var collider in Physics.OverlapSphere(point, radius))
            if (collider.GetComponent<RigidBody>() is { } body)
            {
                body.IsKinematic = false;
                var way = collider.ClosestPoint(point) - point;
                float share = 1 - Maths.Clamp01(way.Length() / radius);
                body.AddForce((body.Position - point).Normalised() * force * share);
            }
    }
}
