using Korvel.Autogen;

namespace Korvel.Vosk.Core;

public sealed class CameraGroupTargetParameters(float weight = 1, float radius = 1)
{
    public float Weight = weight, Radius = radius;
}

[AuthoredRecord]
public sealed class CameraBlend
{
    [Authored] public EnumCameraType From, To;
    [Authored] public float Seconds;
}

/// <summary>An invisible object in the weighted centre of several targets, so that a camera can follow all of them.</summary>
public sealed class CameraTargetGroup : Component
{
    IReadOnlyList<(Transform Target, CameraGroupTargetParameters Parameters)> _targets = [];

    public UpdatePhase Phase { get; set; }

    public void Set(IReadOnlyList<(Transform, CameraGroupTargetParameters)> targets) => _targets = targets;

    public void UpdatePosition()
    {
        var sum = Vector3.Zero;
        float weight = 0;
        foreach (var (target, parameters) in _targets)
            if (target.IsAlive())
            {
                sum += target.Position * parameters.Weight;
                weight += parameters.Weight;
            }
        if (weight > 0)
            Transform.Position = sum / weight;
    }

    protected override void OnUpdate() => UpdateIn(UpdatePhase.Frame);

    protected override void OnPhysicsStep() => UpdateIn(UpdatePhase.PhysicsStep);

    protected override void OnLateUpdate() => UpdateIn(UpdatePhase.AfterFrame);

    void UpdateIn(UpdatePhase phase)
    {
        if (phase == Phase)
            UpdatePosition();
    }
}

/// <summary>Lets scripts shake the camera.</summary>
public class CameraFeedbacks : Component
{
    /// <summary>Strength of the shake in degrees; 0 for no shake.</summary>
    [Authored] protected float _shake;

    public void Shake()
    {
        if (_shake > 0)
            Host.Current.Store<CameraDirector>().Kick(_shake);
    }
}
