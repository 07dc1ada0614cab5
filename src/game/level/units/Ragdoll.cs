namespace Korvel.Vosk.Core;

/// <summary>The rigid bodies of a unit's bones. They do not fall until EnableRagdoll is called.</summary>
public sealed class Ragdoll : Component
{
    const float Torque = 3600;

    Bone[] _bones = [];

    public readonly struct Bone(RigidBody rigidbody, Collider[] colliders)
    {
        public void SetActive(bool isActive)
        {
            rigidbody.IsKinematic = !isActive;
            foreach (var collider in colliders)
                collider.Enabled = isActive;
        }

        public void AddForce(Vector3 force) => rigidbody.AddForce(force, ForceMode.VelocityChange);

        public void AddTorque(Vector3 force) => rigidbody.AddTorque(force, ForceMode.VelocityChange);
    }

    public void EnableRagdoll(Vector3 direction, float strength)
    {
        if (_bones.Length == 0)
            return;
        _bones[0].SetActive(true);
        _bones[0].AddTorque(direction.Normalized() * Torque);
        foreach (var bone in _bones)
        {
            bone.SetActive(true);
            bone.AddForce(direction * strength);
        }
    }

    protected override void OnCreated()
    {
        // In a new object, children become active only after this call.
        _bones = [.. from body in GetComponentsInChildren<RigidBody>(inactive: true)
            where IsSwitchedOn(body.Transform)
            select new Bone(body, [.. body.Object.GetComponents<Collider>()])];
        foreach (var bone in _bones)
            bone.SetActive(false);
    }

    bool IsSwitchedOn(Transform part) => part == Transform || (part.Object.ActiveSelf && IsSwitchedOn(part.Parent!));
}
