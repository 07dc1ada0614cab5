namespace Korvel.Vosk.Core;

/// <summary>An icon that flies to the counter of its currency.</summary>
public sealed class LootStock : LootBase
{
    [Authored] public Image? _image;

    public void Init(ProtoStock conf, Transform target, bool doJump, bool onGround, float delay, bool autoMove)
    {
        if (_image != null)
            _image.Sprite = Assets.Load<Sprite>(conf.icon);
        JumpType = JumpFor(doJump, onGround);
        Target = target;
        TargetType = MoveTargetType.World;
        MoveToPicker = false;
        DropDelay = delay;
        AutoMove = autoMove;
        Begin();
    }
}
