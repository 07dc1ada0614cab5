// How objects of a level look and break.
using Korvel.Vosk.Bindings;

namespace ecs;

[AuthoredRecord]
public partial struct Highlight
{
    [Authored, NotForScripts] public Outline? Outline;

    public readonly void SetActive(bool state) => Outline!.Enabled = state;

    public readonly void OverrideHighlightData(Colour color, float width) => (Outline!.Colour, Outline.Width) = (color, width);
}

public partial struct Destructible
{
    [NotForScripts] public List<SceneObject>? Details, IgnoredDetails;
    [NotForScripts] public SceneObject? Core;

    /// <summary>The pieces come off and fly. Those that are off already are pushed again.</summary>
    public readonly void Destruct(Vector3? force = null, Vector3 torque = default)
    {
        foreach (var piece in Details ?? [])
        {
            if (!piece.IsAlive())
                continue;
            piece.Transform.SetParent(null);
            (piece.GetComponent<Collider>() ?? piece.AddComponent<BoxCollider>()).Enabled = true;
            Physical.Push(piece, force ?? Vector3.UnitY, torque);
        }
    }
}

public partial struct ObjectMaterials
{
    [NotForScripts] public List<Renderer>? Renderers;

    public void TakeFrom(Transform trs)
    {
        Renderers ??= [];
        if (trs.GetComponentInChildren<Renderer>() is { } renderer)
            Renderers.Add(renderer);
    }

    /// <summary>All of them get the same new material, in place of each that they have.</summary>
    public readonly void ChangeMaterial(string texturePath = "")
    {
        if (texturePath.Length == 0 || Renderers is not { Count: > 0 })
            return;
        var material = Assets.Load<Material>(texturePath).Copy();
        foreach (var renderer in Renderers)
            renderer.Materials = [.. renderer.Materials.Select(_ => material)];
    }
}

/// <summary>Can be shot at, although it is no unit.</summary>
public struct Shootable
{
    public ConfShootable? Config;
}

/// <summary>Where the aim lies when the player looks through the eyes, or over the shoulder.</summary>
[AuthoredRecord]
public partial struct PersonViewPoints
{
    [Authored] public Transform? AimPoint;

    Dictionary<EnumPlayerViewType, Transform>? _viewPoints;
    EnumPlayerViewType _currentView;
    Tween? _mover;

    readonly Vector3 CurrentPos => AimPoint!.Parent!.ToLocalPoint(_viewPoints![_currentView].Position);

    public void SetViewPoint(EnumPlayerViewType type, Transform point) => (_viewPoints ??= []).Add(type, point);

    public void SetView(EnumPlayerViewType type, float time = 0)
    {
        _currentView = type;
        _mover?.Kill();
        if (time > 0)
            _mover = Tweens.MoveLocal(AimPoint!, CurrentPos, time).Eased(Ease.InOutCubic).OwnedBy(AimPoint!);
        else
            AimPoint!.LocalPosition = CurrentPos;
    }

    public readonly EnumPlayerViewType GetView() => _currentView;

    public readonly void UpdatePosition()
    {
        if (_mover is not { IsPlaying: true })
            AimPoint!.LocalPosition = CurrentPos;
    }
}

public partial struct GunLaserComponent
{
    /// <summary>One that it had before stays in the scene.</summary>
    public void Create(string path) => GunLaser = Assets.Create<GunLaser>(path);
}

public partial struct AssignedDTPaths
{
    public readonly Entity Get(int index) => Paths![index];
}
