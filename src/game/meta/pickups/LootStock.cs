namespace Korvel.Vosk.Core;

/// <summary>The icon of a stock on its way to a counter of the interface.</summary>
public sealed class LootStock : LootBase
{
    [Authored] public Image? _image;

    public void Init(ProtoStock conf, Transform target, bool doJump, bool onGround, float delay, bool autoMove)
    {
        if (_image != null)
            _image.Sprite = Assets.Load<Sprite>(conf.icon);
        JumpType = !doJump ? LootJumpType.None : onGround ? LootJumpType.JumpOnGround : LootJumpType.JumpSingle;
        (Target, TargetType, MoveToPicker, DropDelay, AutoMove) = (target, MoveTargetType.World, false, delay, autoMove);
        Begin();
    }
}
