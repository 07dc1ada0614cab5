using System.Globalization;

namespace Korvel.Vosk;

/// <summary>Shows the player's health, and colors the edge of the screen red while it is low.</summary>
public sealed class PlayerHealthView : BaseStatBar
{
    const float Near = 0.01f, HitSize = 1.15f, HitSeconds = 0.15f;

    static Color Danger => Shades.One("danger");

    [Authored] Graphic _damageBack = null!;
    [Authored] Label _healthText = null!, _mostText = null!;
    [Authored] Image _bar = null!;

    /// <summary>Elements that turn red when health is low.</summary>
    [Authored] Graphic[] _signs = [];
    [Authored] float _backMinLimit, _backMaxAlpha, _addAlphaAmount, _addAlphaSpeed, _alphaSpeed;

    float _backAlpha, _addAlpha, _currentHealth, _max;
    bool _isLow;
    Color[] _healthy = [];
    Tween? _hit;

    public override void SetValue(float health) => SetValue(health, false);

    public void SetValue(float health, bool forced)
    {
        if (health == _currentHealth && !forced)
            return;
        if (health < _currentHealth)
            ShowHit();
        _currentHealth = health;
        _healthText.Text = health.ToString(CultureInfo.InvariantCulture);
        FillBar();
    }

    /// <summary>Colors the edge of the screen red if health is low. The lower the health, the stronger the color.</summary>
    /// <param name="amount">Health, from 0 to 1.</param>
    public override void SetBack(float amount)
    {
        if (amount >= _backMinLimit)
            _backAlpha = 0;
        else
            _backAlpha = amount <= 0 ? 1 : MathF.Min(1, _backMinLimit / amount * _backMaxAlpha);
    }

    public override void HitBack() => _addAlpha = _addAlphaAmount;

    public void ResetBack() => BackgroundController.SetAlpha(_damageBack, 0);

    public void Reset()
    {
        ResetBack();
        _backAlpha = _addAlpha = 0;
    }

    public override void SetValues(float current, float max)
    {
        _max = max;
        _mostText.Text = string.Create(CultureInfo.InvariantCulture, $"/ {max:F0}");
        FillBar();
    }

    public override void Show() { }

    public override void Hide() { }

    public override void SetScale(float argsScale) { }

    public override void SetVisibleState(bool state) { }

    void FillBar()
    {
        _bar.FillAmount = _max > 0 ? _currentHealth / _max : 0;
        bool isLow = _max > 0 && _bar.FillAmount <= _backMinLimit;
        if (isLow == _isLow)
            return;
        _isLow = isLow;
        _bar.Shade = isLow ? "danger" : "health";
        if (_healthy.Length == 0)
            _healthy = [.. _signs.Select(sign => sign.Color)];
        for (int i = 0; i < _signs.Length; i++)
            _signs[i].Color = isLow ? Danger : _healthy[i];
    }

    /// <summary>Shows the player's health in larger, red digits for a moment.</summary>
    void ShowHit()
    {
        _hit?.Kill(complete: true);
        _healthText.Color = Danger;
        _healthText.Transform.LocalScale = new(HitSize);
        _hit = Tweens.Scale(_healthText.Transform, Vector3.One, HitSeconds).OwnedBy(this).OnCompleted(() => _healthText.Color = _isLow ? Danger : Color.White);
    }

    protected override void OnUpdate()
    {
        float target = MathF.Max(0, _backAlpha + _addAlpha), alpha = _damageBack.Color.A;
        if (MathF.Abs(alpha - target) > Near)
            BackgroundController.SetAlpha(_damageBack, Maths.MoveToward(alpha, target, Clock.DeltaTime * _alphaSpeed));
        if (_addAlpha > 0)
            _addAlpha -= Clock.DeltaTime * _addAlphaSpeed;
    }
}

/// <summary>Colors the four edges of its rectangle. The color fades toward the middle.</summary>
public sealed class Vignette : Graphic
{
    /// <summary>How far the color reaches from each edge toward the middle, as a share of the rectangle's height.</summary>
    [Authored] public float Depth = 0.2f;

    /// <summary>True to draw the color with <see cref="ICanvasPainter.Wash"/>, which is faster if the color changes often.</summary>
    [Authored] bool _isWash;

    protected override void Draw(ICanvasPainter painter, Vector2 size)
    {
        if (Color.A <= 0)
            return;
        float depth = Depth * size.Y;
        var shade = new Shade(Color, Color.WithAlpha(0));
        var matrix = painter.Matrix;
        for (int side = 0; side < 4; side++)
        {
            // Every edge is drawn as if it were the upper one, and then rotated.
            bool upright = side % 2 == 0;
            float length = upright ? size.X : size.Y, height = upright ? size.Y : size.X;
            painter.Matrix = Matrix3x2.CreateTranslation(-length / 2, -height / 2) * Matrix3x2.CreateRotation(side * MathF.PI / 2)
                * Matrix3x2.CreateTranslation(size / 2) * matrix;
            if (_isWash)
                painter.Wash(0, 0, length, MathF.Min(depth, height / 2), shade);
            else
                painter.Box(0, 0, length, MathF.Min(depth, height / 2), shade);
        }
        painter.Matrix = matrix;
    }
}
