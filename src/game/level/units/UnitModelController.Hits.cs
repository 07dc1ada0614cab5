namespace Korvel.Vosk;

public sealed partial class UnitModelController
{
    const string Head = "Head", Hips = "Hips";

    readonly List<ConfAnimationPack> _possibleAnimations = [];
    List<ConfAnimationPack> _deathConfigs = [], _hitConfigs = [];

    /// <summary>The part of the body for each equipment slot, such as "Head" for HEAD.</summary>
    [Authored] List<EquipmentBone> _equipmentSlots = [];

    [AuthoredRecord]
    public sealed class EquipmentBone
    {
        [Authored] public EnumUnitEquipmentSlot name;
        [Authored] public string bone = "";
    }

    [NotForScripts]
    public List<Collider> GetHitColliders() => [.. Parts.Points.Select(point => point.Collider!).Distinct()];

    [NotForScripts]
    public bool TryGetEffectorFromCollider(Collider? collider, out HitPoint? effector)
    {
        effector = Parts.Find(collider);
        return effector != null;
    }

    public Collider? GetColliderFromEffector(string name) => Parts.Find(name)?.Collider;

    public Collider? GetColliderFromEffectorName(string name) => GetColliderFromEffector(name);

    [NotForScripts]
    public Transform? GetTransformFromEffector(string name) => GetColliderFromEffector(name)?.Transform;

    [NotForScripts]
    public Transform GetTransformFromEffectorByBodyPart(EnumUnitEquipmentSlot bodyPart)
    {
        var found = GetTransformFromEffector(BoneOf(bodyPart) ?? throw new NullReferenceException($"The body has no part {bodyPart}"))
            ?? throw new NullReferenceException($"The part {bodyPart} of the body cannot be hit");
        return bodyPart == EnumUnitEquipmentSlot.HEAD ? found.FindRecursive("HeadEnd_M") ?? found : found;
    }

    [NotForScripts]
    public bool IsColliderByBodyPart(Collider col, EnumUnitEquipmentSlot bodyPart) =>
        Parts.Find(col) is { } point && point.Name == BoneOf(bodyPart);

    public bool IsColliderHead(Collider? collider) => Parts.Find(collider)?.Name == Head;

    public bool InHitProgress() => Parts.InProgress;

    /// <summary>Shows a hit on the body. Always returns 0.</summary>
    public float MakeHit(DamageData data)
    {
        var direction = data.Force.Normalized();
        Parts.Hit();
        _hitLight = 1;
        if (Parts.IsFullBodyOn)
            _poser?.Flinch(-Vector3.Dot(direction, Transform.Right), IsColliderHead(data.Collider), PartOfHealth(data.Amount));
        FindPossibleAnimations(data.Collider, direction, _hitConfigs);
        if (_possibleAnimations.Count > 0)
            ApplyAnimationData(_possibleAnimations.RandomValue(), BodyParameter.Hit);
        return 0;
    }

    float PartOfHealth(float amount) => Unit.TryGet(out ecs.Health health) && health.Max > 0 ? amount / health.Max : 0;

    /// <summary>Collects the animations that fit the direction of a hit and the part of the body that was hit.</summary>
    void FindPossibleAnimations(Collider? collider, Vector3 force, List<ConfAnimationPack> packs)
    {
        _possibleAnimations.Clear();
        if (Parts.Find(collider) is not { } point)
            return;
        float angle = Maths.SignedAngle(Transform.Forward.WithY(0), (-force).WithY(0), Vector3.UnitY);
        foreach (var pack in packs)
        {
            var (a, b) = (pack.hitConstraints.minAngleToHitPoint, pack.hitConstraints.maxAngleToHitPoint);
            if (pack.hitConstraints.effectorNames.Contains(point.Name) && angle >= MathF.Min(a, b) && angle <= MathF.Max(a, b))
                _possibleAnimations.Add(pack);
        }
    }

    void ApplyAnimationData(ConfAnimationPack pack, string trigger)
    {
        if (pack.useAnimation)
        {
            foreach (var parameter in pack.animation.parameters)
                _animator.SetFloat(parameter.name, parameter.value);
            _animator.SetTrigger(trigger);
        }
        if (pack.useRagdoll)
            _falls.Add(StartRoutine(FallAfter(pack.ragdoll.delay)));
    }

    string? BoneOf(EnumUnitEquipmentSlot bodyPart) => _equipmentSlots.Find(slot => slot.name == bodyPart)?.bone;
}
