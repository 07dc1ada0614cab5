// Small helpers that designers put on objects of a scene.
namespace Korvel
{
    /// <summary>Goes along with the player's view, without turning: a sky, snow in the air.</summary>
    public sealed class FollowCamera : Component
    {
        /// <summary>As the view sees it, and in the world.</summary>
        [Authored] Vector3 _localOffset, _globalOffset;

        protected override void OnUpdate()
        {
            if (Camera.Main is { } camera && camera.IsAlive())
                Transform.Position = camera.Transform.Position + _localOffset.Turned(camera.Transform.Rotation) + _globalOffset;
        }
    }
}

namespace Korvel.Vosk
{
    /// <summary>Another light comes up quickly when it is switched on.</summary>
    public sealed class RecordScript : Component
    {
        const float Seconds = 0.05f;

        [Authored] Daylight _volume = null!;

        protected override void OnEnabled()
        {
            _volume.Weight = 0;
            Tweens.Float(0, 1, Seconds, weight => _volume.Weight = weight).OwnedBy(this);
        }
    }

    /// <summary>Turns a unit to where it looks, and from there to what it aims at, without ever leaning to the side.</summary>
    public sealed class TestAngle : Component
    {
        [Authored] bool _enable;
        [Authored] Transform? _unit1, _lookPoint, _autoAimTarget;

        protected override void OnUpdate()
        {
            if (!_enable || !_unit1.IsAlive() || !_lookPoint.IsAlive())
                return;
            var look = (_lookPoint.Position - _unit1.Position).ToLook(Transform.Up);
            var aim = (_autoAimTarget!.Position - _unit1.Position).ToLook();
            var turn = Maths.ToEuler(Quaternion.Inverse(look) * aim);
            _unit1.Rotation = look * Maths.FromEuler(turn with { Z = 0 });
        }
    }
}
