// A game of skill: the player stops an arrow over a number, and this number multiplies his reward.
namespace Korvel.Vosk;

[AuthoredRecord]
public sealed class SectorData
{
    /// <summary>The two ends of the sector in degrees, in any order. 0 is up, and positive angles are on the left.</summary>
    [Authored] public Vector2 AnglesRange;
    [Authored] public int Power;

    public bool Contains(float angle) => angle > MathF.Min(AnglesRange.X, AnglesRange.Y) && angle < MathF.Max(AnglesRange.X, AnglesRange.Y);
}

public sealed class HitGame : Component
{
    public sealed class PingPongValue(float first, float end, float current)
    {
        const float Near = 0.01f;

        float _current = current;
        int _sign = 1;

        /// <summary>Moves the value by a step and returns the new value. At each end of its range, the value begins to move back.</summary>
        public float Tick(float step)
        {
            float target = _sign > 0 ? first : end, way = target - _current;
            _current = MathF.Abs(way) <= step ? target : _current + MathF.Sign(way) * step;
            if (MathF.Abs(_current - target) < Near)
                _sign = -_sign;
            return _current;
        }
    }

    static readonly SectorData Nothing = new();

    [Authored] SectorData[] _sectors = [];
    [Authored] Transform _arrow = null!;
    [Authored] float _minArrowLocalAngle = -90, _maxArrowLocalAngle = 90, _speedScaler = 1;

    /// <summary>One image for each of the <see cref="_sectors"/>, in the same order.</summary>
    [Authored] Image[] _fields = [];

    float _progress = 0.5f;
    PingPongValue _pingPong = new(0, 1, 0.5f);

    public bool IsPlaying { get; private set; }

    public int Power => GetActiveSector().Power;

    /// <summary>Returns the sector under the arrow. Its Power is 0 if the arrow is between two sectors.</summary>
    public SectorData GetActiveSector()
    {
        float angle = GetAngleFromProgress(_progress);
        return Array.Find(_sectors, sector => sector.Contains(angle)) ?? Nothing;
    }

    public float GetAngleFromProgress(float progress) => Maths.Lerp(_minArrowLocalAngle, _maxArrowLocalAngle, Maths.Clamp01(progress));

    /// <summary>Puts the arrow in the middle and starts to move it.</summary>
    public void Play() => (_pingPong, IsPlaying) = (new(0, 1, 0.5f), true);

    public void Stop() => IsPlaying = false;

    public void Continue() => IsPlaying = true;

    public void Show() => Transform.GetChild(0).Object.SetActive(true);

    public void Hide() => Transform.GetChild(0).Object.SetActive(false);

    protected override void OnCreated()
    {
        for (int i = 0; i < Math.Min(_fields.Length, _sectors.Length); i++)
            Fit(_fields[i], _sectors[i]);
    }

    protected override void OnUpdate()
    {
        if (!IsPlaying)
            return;
        _progress = _pingPong.Tick(Clock.UnscaledDeltaTime * _speedScaler);
        _arrow.LocalEuler = new(0, 0, GetAngleFromProgress(_progress));
    }

    /// <summary>Rotates the image of a sector to its place, and puts an upright number into it.</summary>
    void Fit(Image field, SectorData sector)
    {
        const float gap = 1.5f;
        var range = sector.AnglesRange;
        float from = MathF.Max(MathF.Min(range.X, range.Y), _minArrowLocalAngle) + gap / 2;
        float to = MathF.Min(MathF.Max(range.X, range.Y), _maxArrowLocalAngle) - gap / 2;
        field.FillAmount = (to - from) / 360;
        field.Transform.LocalEuler = new(0, 0, to);
        if (field.GetComponentInChildren<Label>(inactive: true) is not { } number)
            return;
        number.Text = $"x{sector.Power}";
        number.Rect.AnchoredPosition = Vector2.Transform(number.Rect.AnchoredPosition, Matrix3x2.CreateRotation((from - to) / 2 * Maths.DegreesToRadians));
        number.Transform.LocalEuler = new(0, 0, -to);
    }
}
