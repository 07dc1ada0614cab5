// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
namespace ecs;

public partial struct OverrideStageCamera
{
    public CameraItem? FirstPerson;
    public CameraItem? ThirdPerson;
    public CameraItem? FirstPersonAim;
    public CameraItem? ThirdPersonAim;
}

public partial struct AttackCooldowns
{
    public float PRIMARY_ATTACK_STAMP;
    public float SECONDARY_ATTACK_STAMP;
    public float SPECIAL_ATTACK_STAMP;
}
