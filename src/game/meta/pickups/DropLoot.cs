namespace Korvel.Vosk;

/// <summary>A dropped item that flies to the player. Does not change his inventory.</summary>
public sealed class DropLoot : Component
{
    const float Wait = 2.5f, Flight = 0.7f, Rest = 2;

    /// <summary>Metres from the camera within which only the light and the trail of a flying item are visible: the item would cover the screen.</summary>
    const float TooNear = 4;

    [AuthoredRecord]
    public sealed class QualityEffect
    {
        [Authored] public EnumItemQuality Quality;
        [Authored] public SceneObject? EffectObject;
        [Authored] public SceneObject[] DisableOnFly = [];
        [Authored] public Trail? Trail;
        [Authored] public SceneObject? EndFX;
    }

    [Authored] RigidBody _rigidbody = null!;
    [Authored] QualityEffect[] _effects = [];

    Transform? _playerTransform;
    ProtoEntity? _proto;
    SceneObject? _model;
    Action? _onCompleteCallback;
    QualityEffect? _activeEffect;
    Vector3 _startPosition, _offsetVector;

    public void SetQuality(EnumItemQuality quality)
    {
        foreach (var effect in _effects)
        {
            effect.EffectObject.OrNull()?.SetActive(effect.Quality == quality);
            if (effect.Trail.IsAlive())
                effect.Trail.IsEmitting = false;
            if (effect.Quality == quality)
                _activeEffect = effect;
        }
    }

    public void SetItem(ProtoEntity proto)
    {
        _proto = proto;
        if (string.IsNullOrEmpty(proto.prefab))
            throw new NullReferenceException($"Prefab not set at {proto.strid}");
        _model = Assets.Create<SceneObject>(proto.prefab, Transform);
        _model.SetLayer(Layers.IndexOf("DropLoot"));
        _model.Transform.RestoreLocalSettingsToDefault();
    }

    public void SetPlayerTransform(Transform? player) => _playerTransform = player;

    public void SetCompleteCallback(Action completed) => _onCompleteCallback = completed;

    public void SetPosition(Vector3 position) => _rigidbody.Position = position;

    public void StartAnimation(bool isFast)
    {
        if (!_playerTransform.IsAlive())
            throw new NullReferenceException("PLayer Transform is not set");
        if (_proto == null)
            throw new NullReferenceException("Item proto is not set");
        StartRoutine(Drop(isFast));
    }

    /// <param name="part">Progress along the curve, from 0 to 1.</param>
    public void MoveToPlayerByCurve(float part)
    {
        if (!_playerTransform.IsAlive())
            return;
        var end = _playerTransform.Position;
        var middle = (_startPosition + end) / 2 + _offsetVector;
        float left = 1 - part;
        Transform.Position = left * left * _startPosition + 2 * left * part * middle + part * part * end;
        if (Camera.Main is { } camera && Vector3.Distance(Transform.Position, camera.Transform.Position) < TooNear)
            _model.OrNull()?.SetActive(false);
    }

    IEnumerator Drop(bool isFast)
    {
        _rigidbody.AddForce(Dice.OnSphere() + Vector3.UnitY * 7.5f, ForceMode.Impulse);
        _rigidbody.AddTorque(Vector3.UnitY * Dice.Float(-1, 1), ForceMode.VelocityChange);
        if (!isFast)
            yield return new WaitSeconds(Wait);

        _rigidbody.IsKinematic = true;
        foreach (var part in _activeEffect?.DisableOnFly ?? [])
            part.SetActive(false);
        if (_activeEffect?.Trail is { } trail)
            trail.IsEmitting = true;
        _startPosition = Transform.Position;
        _offsetVector = Dice.OnSphere() * Dice.Float(2.5f, 5);
        _offsetVector.Y = MathF.Abs(_offsetVector.Y);
        yield return Tweens.Float(0, 1, Flight, MoveToPlayerByCurve).Eased(Ease.InCubic).OwnedBy(this);

        LeaveBehind();
        Sound.Play("pick_up");
        _onCompleteCallback?.Invoke();
    }

    /// <summary>Lets the item's trail fade, and shows an effect where the item has arrived.</summary>
    void LeaveBehind()
    {
        if (_activeEffect?.Trail is { } trail && trail.IsAlive())
        {
            trail.Transform.SetParent(null);
            Destroy(trail.Object, Rest);
        }
        if (_activeEffect?.EndFX is { } template)
        {
            var effect = Assets.Reuse(template);
            effect.Transform.Position = Transform.Position;
            Assets.Release(effect, Rest);
        }
    }
}
