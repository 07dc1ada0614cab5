using Korvel.Engine.Animation;

namespace Korvel.Vosk;

/// <summary>
/// The player's body as the arsenal shows it: on a stage of its own with a camera that draws into a picture. It holds the weapon
/// that was taken last, at first the first one that is worn, and turns with the finger.
/// </summary>
public sealed class EquipmentCharacterDummy : IDisposable
{
    const string Stage = "UI/ItemPreviews/MarketSkinPreviewContainer";
    const float DegreesInPixel = 0.4f, ThrowHeight = 0.2f, ThrowSeconds = 0.3f;

    readonly Character _character;
    readonly SceneObject _previewContainer;
    readonly Transform _body, _weaponBone;
    SceneObject? _activeEquipedWeapon;

    EquipmentCharacterDummy(Character character)
    {
        _character = character;
        _previewContainer = Assets.Create<SceneObject>(Stage);
        _previewContainer.SetLayer(Layers.IndexOf("Item preview"));
        _body = _previewContainer.Transform.Find("Body")!;
        _weaponBone = _body.FindRecursive("WeaponBone")!;
        _body.GetComponent<FigureBody>()!.SetPose("victory", 0);
        _previewContainer.GetComponentInChildren<Camera>()!.Target = Picture;
        _character.Equipment.OnChange += OnEquipmentChange;
        Hold(GetActiveEquippedWeapon()?.Item.Weapon);
    }

    public RenderTexture Picture { get; } = new(512, 768);

    public static EquipmentCharacterDummy Make(Character character) => new(character);

    public void Turn(Vector2 way) => _body.LocalRotation = Maths.FromEuler(new(0, -way.X * DegreesInPixel, 0)) * _body.LocalRotation;

    public EquipmentSlot? GetActiveEquippedWeapon() => _character.Equipment.Slots.Find(slot => !slot.Empty && slot.Item.Weapon != null);

    public void SetActive(bool isActive) => _previewContainer.SetActive(isActive);

    public void Dispose()
    {
        _character.Equipment.OnChange -= OnEquipmentChange;
        if (_previewContainer.IsAlive())
            EngineObject.Destroy(_previewContainer);
    }

    void OnEquipmentChange(EquipmentEvent change)
    {
        if (change.Type is EquipmentEventType.EQUIP or EquipmentEventType.UNEQUIP && change.Item.Weapon != null && _previewContainer.IsAlive())
        {
            Hold(change.Type == EquipmentEventType.EQUIP ? change.Item.Weapon : GetActiveEquippedWeapon()?.Item.Weapon);
            ThrowWeapon();
        }
    }

    void Hold(ProtoWeapon? weapon)
    {
        if (_activeEquipedWeapon.IsAlive())
            EngineObject.DestroyNow(_activeEquipedWeapon);
        if (weapon == null)
            return;
        _activeEquipedWeapon = Assets.Create<SceneObject>(weapon.prefab, _weaponBone);
        _activeEquipedWeapon.SetLayer(_previewContainer.Layer);
    }

    /// <summary>Up out of his hand, and back into it.</summary>
    void ThrowWeapon()
    {
        if (!_activeEquipedWeapon.IsAlive())
            return;
        var (weapon, home) = (_activeEquipedWeapon.Transform, _activeEquipedWeapon.Transform.LocalPosition);
        Tweens.Float(0, 1, ThrowSeconds, part => weapon.LocalPosition = home + _weaponBone.ToLocalVector(new(0, ThrowHeight * 4 * part * (1 - part), 0)))
            .Eased(Ease.Linear).Unscaled().OwnedBy(weapon);
    }
}
