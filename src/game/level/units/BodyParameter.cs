namespace Korvel.Vosk;

/// <summary>Names of the animator parameters that control a body.</summary>
static class BodyParameter
{
    public const string Moving = "moving", MoveX = "moveX", MoveY = "moveY", MoveMultiplier = "MoveMultiplier",
        MoveAnimationOffset = "MoveAnimationOffset", Sprint = "sprint", SprintMultiplier = "SprintMultiplier", Crouch = "crouch";

    public const string InCover = "InCover", InCoverBool = "InCoverBool", CoverSide = "CoverSide";

    public const string PoseType = "PoseType", IdleType = "IdleType", IdleIndex = "IdleIndex", Confusion = "Confusion", HasDanger = "HasDanger",
        IsPlanting = "IsPlanting", IsPilot = "IsPilot", IsHostage = "IsHostage", IsKidnapper = "IsKidnapper";

    public const string Death = "Death", MeleeAttackType = "MeleeAttackType";

    /// <summary>Triggers, which are set when something happens, such as a hit.</summary>
    public const string CoverIn = "CoverIn", CoverOut = "CoverOut", MeleeAttack = "MeleeAttack", Hit = "Hit", Die = "Die";
}
