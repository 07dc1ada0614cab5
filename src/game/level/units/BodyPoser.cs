// Chooses the pose that shows what a unit is doing, and gives the figure the few numbers that move it within the pose.
using Korvel.Engine.Animation;

namespace Korvel.Vosk;

sealed class BodyPoser(FigureBody figure)
{
    const float RecoilSeconds = 0.12f, FlinchSeconds = 0.32f, SlowestStep = 0.35f, Jump = 20;

    Vector3 _position;
    float _speed, _look, _flinch;
    float _flinchSide;
    bool _isMoved;

    public FigureBody Figure => figure;

    /// <summary>It crouched behind something that it now looks over.</summary>
    public bool IsBehindLowCover { get; set; }

    /// <summary>How it crouches in cover.</summary>
    public string HidingPose { get; init; } = "hide";

    public bool IsDead { get; set; }

    public void Flinch(float side) => (_flinch, _flinchSide) = (1, side);

    public void Step(BodyState state, bool isHiding, bool isCrouching, bool hasWeapon, bool isAtEase, float time)
    {
        Measure(time);
        bool runs = state.Movement >= MovementState.Running && _speed > SlowestStep;
        bool aims = hasWeapon && state.Look > 0 && state.Ready == 0 && !isHiding && !runs;
        if (IsDead)
            figure.SetPose("death", 0.45f);
        else if (isCrouching)
            figure.SetPose(HidingPose, 0.26f);
        else if (runs)
            figure.SetPose("run", 0.2f);
        else if (aims)
            figure.SetPose(IsBehindLowCover ? "aim-over-cover" : "aim", 0.2f);
        else
            figure.SetPose(isAtEase ? "victory" : "stand", 0.28f);

        // Aim and recoil fade in and out with the pose, or the weapon would jump.
        _look = Maths.MoveToward(_look, aims && !IsDead ? 1 : 0, time / 0.15f);
        figure.AimYaw = state.AimInput.X * _look;
        figure.AimPitch = -state.AimInput.Y * _look;
        figure.Recoil = IsDead ? 0 : MathF.Max(0, 1 - state.SinceShot / RecoilSeconds);
        figure.Reload = IsDead || state.Clip is not { Lowers: true } ? 0 : Lowered(state.ClipProgress);
        _flinch = IsDead ? 0 : MathF.Max(0, _flinch - time / FlinchSeconds);
        (figure.Flinch, figure.FlinchSide) = (_flinch, _flinchSide);
        figure.RunSpeed = IsDead || isCrouching || _speed < SlowestStep ? 0 : _speed;
    }

    /// <summary>Down quickly, up again at the end.</summary>
    static float Lowered(float progress)
    {
        float part = Maths.Clamp01(MathF.Min(progress / 0.18f, (1 - progress) / 0.22f));
        return part * part * (3 - 2 * part);
    }

    /// <summary>
    /// Legs follow the ground that passes below them, whoever moves the unit: its agent, a script, or nobody. A jump to
    /// another place is no step.
    /// </summary>
    void Measure(float time)
    {
        var position = figure.Transform.Position;
        if (time > 0)
        {
            var way = figure.Transform.ToLocalDirection((position - _position).WithY(0));
            float speed = way.Length() / time;
            if (!_isMoved || speed > Jump)
                (speed, way) = (0, default);
            _speed += (speed - _speed) * (1 - MathF.Exp(-18 * time));
            if (way != default)
                figure.RunDirection = Vector2.Lerp(figure.RunDirection, Vector2.Normalize(new(way.X, way.Z)), 1 - MathF.Exp(-14 * time));
            _position = position;
        }
        _isMoved = true;
    }
}
