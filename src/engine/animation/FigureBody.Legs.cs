// Moves the legs of a running figure. A foot on the ground does not slide.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public sealed partial class FigureBody
{
    /// <summary>Seconds in which the legs change from a pose to running, and back.</summary>
    const float RunBegins = 0.16f;

    /// <summary>Metres from its calculated position at which a standing foot begins to slide towards it.</summary>
    const float FurthestSole = 0.2f;

    /// <summary>Metres from its calculated position at which a foot jumps there.</summary>
    const float Lost = 0.8f;

    /// <summary>Metres behind the ankle. Negative in front of it.</summary>
    const float Heel = 0.07f, Ball = -0.145f;

    readonly Sole[] _soles = new Sole[2];

    // _stride: position in the stride, from 0 to 1, or −1 while standing.
    // _runs: 0 if the legs follow the pose, 1 if they run.
    float _stride = -1, _runs;

    /// <summary>Point is where a foot really stands in the world. Off is the difference from the position that <see cref="Run"/> calculates.</summary>
    struct Sole
    {
        public bool IsDown;
        public Vector3 Point, Off;
    }

    void Run(Pose pose, float time)
    {
        _runs = Maths.MoveToward(_runs, RunSpeed < 0.1f ? 0 : 1, time / RunBegins);
        if (_runs <= 0)
        {
            _stride = -1;
            _soles[0] = _soles[1] = default;
            return;
        }
        if (_stride < 0)
            _stride = StrideOffset > 0 ? StrideOffset % 1 : Dice.Float(0, 1);
        float cycle = 1.55f * (0.6f + RunSpeed * 0.1f) / StrideRate;        // length of two steps, in metres
        float stands = Math.Clamp(0.62f - RunSpeed * 0.045f, 0.34f, 0.58f), reach = cycle * stands / 2;
        float before = _stride;
        _stride = (_stride + RunSpeed * time / cycle) % 1;
        if ((int)(before * 2) != (int)(_stride * 2))
            Stepped?.Invoke();
        float begun = Noise.Step(0, 1, _runs), high = MathF.Min(0.35f, 0.1f + RunSpeed * 0.05f), bob = MathF.Min(0.055f, 0.008f * RunSpeed) * _runs;
        Foot(Handle.LeftFoot, -0.10f, _stride);
        Foot(Handle.RightFoot, 0.10f, (_stride + 0.5f) % 1);
        float twist = MathF.Cos(_stride * MathF.Tau) * _runs;
        float sinks = MathF.Cos((_stride - stands / 2) * 2 * MathF.Tau);        // 1 when the foot on the ground is below the body
        pose[Handle.Hips].Y -= bob * sinks + 0.01f * _runs;
        pose[Handle.HipsTurn].X += 9 * twist;
        pose[Handle.ChestTurn].X -= 13 * twist;
        pose[Handle.Weapon].Y -= 0.03f * _runs * MathF.Cos((_stride - stands / 2) * 2 * MathF.Tau - 0.6f);

        void Foot(Handle foot, float side, float phase)
        {
            ref var sole = ref _soles[foot == Handle.LeftFoot ? 0 : 1];
            bool isDown = phase <= stands;
            float along = reach * (1 - 2 * phase / stands), part = Math.Max(0, (phase - stands) / (1 - stands)), lift = MathF.Sin(part * MathF.PI);
            if (!isDown)
            {
                // The forward speed of the foot must not change suddenly when the foot leaves the ground or lands.
                float speed = -2 * reach / stands * (1 - stands);
                along = reach * (part * part * (6 - 4 * part) - 1) + speed * part * (1 - part) * (1 - 2 * part);
            }
            var at = new Vector3(side + RunDirection.X * along, lift * high, -RunDirection.Y * along);
            if (isDown)
            {
                var stood = sole.IsDown && !RunsOnSpot ? ToTable(sole.Point).WithY(0) : at;
                float left = Vector3.Distance(stood, at);
                if (left > FurthestSole)
                    stood = left > Lost ? at : Vector3.Lerp(at, stood, FurthestSole / left);     // the foot slides towards its calculated position
                (sole.Point, sole.Off) = (ToWorld(stood), stood - at);
            }
            sole.IsDown = isDown;
            at += sole.Off * (1 - part * part * (3 - 2 * part));

            float pitch = isDown ? PitchOnGround(phase / stands) : PitchInAir(part, lift);
            var touches = new Vector3(0, 0, pitch > 0 ? Heel : Ball);       // the foot tilts around this point
            at += (touches - Vector3.TransformNormal(touches, Angles.Turn(0, pitch))) * (1 - lift);
            pose[foot] = Vector3.Lerp(pose[foot], at, begun);
            pose[foot + 1] = Vector3.Lerp(pose[foot + 1], new(0, pitch, 0), begun);
        }

        // The foot lands on its heel, lies flat, and then lifts its heel before its toes.
        static float PitchOnGround(float part) => part < 0.2f ? 8 - 40 * part : -28 * MathF.Pow(Math.Max(0, (part - 0.6f) / 0.4f), 2);

        static float PitchInAir(float part, float lift) => 8 * part * part * part - 28 * (1 - part) - 42 * lift * (1 - part);

        Vector3 ToWorld(Vector3 table) => Transform.ToWorldPoint((table + _offset) * new Vector3(1, 1, -1));
    }

    Vector3 ToTable(Vector3 world) => Transform.ToLocalPoint(world) * new Vector3(1, 1, -1) - _offset;
}
