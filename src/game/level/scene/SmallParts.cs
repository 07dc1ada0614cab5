// Small components that designers add to objects in scenes and templates.
namespace Korvel
{
    /// <summary>Moves its object along with the camera. Used for falling snow, for example.</summary>
    public sealed class FollowCamera : Component
    {
        /// <summary>Offset from the camera along the camera's own axes.</summary>
        [Authored] Vector3 _localOffset;

        /// <summary>Additional offset from the camera along the axes of the world.</summary>
        [Authored] Vector3 _globalOffset;

        protected override void OnUpdate()
        {
            if (Camera.Main is { } camera && camera.IsAlive())
                Transform.Position = camera.Transform.Position + _localOffset.Turned(camera.Transform.Rotation) + _globalOffset;
        }
    }

    /// <summary>Sets how far the cameras can see, until this component is destroyed.</summary>
    public sealed class InitClipDistance : Component
    {
        [Authored] float _farClipDistance = 5000;

        float _prevClipDistance;
        bool _wasApplied;

        static List<VirtualCamera> Views => Camera.Main.OrNull()?.Transform.Parent?.Object.GetComponentsInChildren<VirtualCamera>(inactive: true) ?? [];

        protected override void OnFirstRun()
        {
            if (Views is not { Count: > 0 } views)
                return;
            (_prevClipDistance, _wasApplied) = (views[0].Far, true);
            views.ForEach(view => view.Far = _farClipDistance);
        }

        protected override void OnDestroyed()
        {
            if (_wasApplied && Host.Exists)
                Views.ForEach(view => view.Far = _prevClipDistance);
        }
    }
}

namespace Korvel.Vosk
{
    /// <summary>Fades a light in when its object is activated.</summary>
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

    /// <summary>Enables inverse kinematics after the first frame, when the body has a pose.</summary>
    public sealed class FIX_IK_START : Component
    {
        [Authored] Component _ik = null!;

        bool _frameSkipped;

        protected override void OnCreated() => _ik.Enabled = false;

        protected override void OnUpdate()
        {
            if (_frameSkipped)
                (_ik.Enabled, Enabled) = (true, false);
            _frameSkipped = true;
        }
    }

    /// <summary>Rocks its object slightly, like a boat on calm water.</summary>
    public sealed class Rocking : Component
    {
        const float Degrees = 1, Seconds = 4;

        float _time;

        protected override void OnUpdate()
        {
            _time += Clock.DeltaTime * MathF.Tau / Seconds;
            Transform.LocalRotation = Maths.FromEuler(new(Degrees * 0.4f * MathF.Sin(_time * 0.7f), 0, Degrees * MathF.Sin(_time)));
        }
    }

    /// <summary>A flame that grows when it is lit, and then flickers.</summary>
    public sealed class Flame : Component
    {
        const float FirstSize = 0.3f, GrowsFor = 4, Sway = 0.15f;

        /// <summary>True if the flame has its full size from the start.</summary>
        [Authored] bool _isOld;

        Vector3 _size;
        float _time, _rate;

        protected override void OnEnabled()
        {
            (_size, _time) = (Transform.LocalScale, _isOld ? GrowsFor : 0);
            _rate = 25 + 6 * MathF.Sin(Transform.Position.X * 7 + Transform.Position.Z * 3);        // a different rate for each flame
        }

        protected override void OnDisabled() => Transform.LocalScale = _size;

        protected override void OnUpdate()
        {
            _time += Clock.DeltaTime;
            float size = Maths.Lerp(FirstSize, 1, MathF.Min(1, _time / GrowsFor));
            float height = 1 + Sway * MathF.Sin(_time * _rate) * MathF.Cos(_time * _rate * 0.37f);
            Transform.LocalScale = _size * size * new Vector3(1, height, 1);
        }
    }

    /// <summary>Lets developers test aiming: turns a unit to its target.</summary>
    public sealed class TestAngle : Component
    {
        [Authored] bool _enable;
        [Authored] Transform? _unit1, _lookPoint, _autoAimTarget;

        protected override void OnUpdate()
        {
            if (!_enable || !_unit1.IsAlive() || !_lookPoint.IsAlive())
                return;
            var unit = _unit1.Position;
            var look = (_lookPoint.Position - unit).ToLook(Transform.Up);
            var aim = (_autoAimTarget!.Position - unit).ToLook();
            ecs.DebugDraw.DrawLine(unit, _lookPoint.Position, Color.White);
            ecs.DebugDraw.DrawLine(unit, unit + _unit1.Forward * 100, new(0, 0, 1));
            ecs.DebugDraw.DrawLine(unit, _autoAimTarget.Position, new(1, 235 / 255f, 4 / 255f));
            var turn = Maths.ToEuler(Quaternion.Inverse(look) * aim);
            _unit1.Rotation = look * Maths.FromEuler(turn with { Z = 0 });
        }
    }

    /// <summary>Shows developers a point for shooting, as a ball. The color says for which weapon it is.</summary>
    public sealed class ShootPointGizmosDrawer : Component
    {
        public enum EnumWeaponType { PISTOL, SNIPER, ASSAULT }

        static readonly Color[] Colors = [new(0, 0, 1), new(1, 0, 0), new(0, 1, 0)];

        [Authored] EnumWeaponType _pointType;

        protected override void OnUpdate()
        {
            if (Settings.BuildSettings.CHEATS_ENABLE)
                ecs.DebugDraw.DrawSphere(Transform.Position, 2, Colors[(int)_pointType]);
        }
    }

    /// <summary>Shows developers the path of a unit. The child objects are the points of the path.</summary>
    public sealed class EditorUnitPathRenderer : Component
    {
        protected override void OnUpdate()
        {
            if (!Settings.BuildSettings.CHEATS_ENABLE || Transform.ChildCount < 2)
                return;
            for (int i = 0; i < Transform.ChildCount; i++)
            {
                var point = Transform.GetChild(i).Position;
                ecs.DebugDraw.DrawSphere(point, 1, Color.White);
                if (i > 0)
                    ecs.DebugDraw.DrawLine(Transform.GetChild(i - 1).Position, point, Color.White);
            }
        }
    }
}
