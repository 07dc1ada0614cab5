namespace Korvel.Vosk;

/// <summary>The player's character on the arsenal page. The player can turn it with a finger.</summary>
public sealed class EquipmentCharacterDummy : IDisposable
{
    const string Stage = "UI/ItemPreviews/MarketSkinPreviewContainer", WeaponBone = "WeaponBone";
    const float ThrowHeight = 0.2f, ThrowSeconds = 0.3f, RimMin = 1.5f, RimMax = 0;

    readonly Character _character;
    readonly Entity _characterEntity;
    readonly UnitModelController _characterModel;
    PreviewContainer? _previewContainer;
    SceneObject? _activeEquipedWeapon;

    EquipmentCharacterDummy(Character character, float scale)
    {
        _character = character;
        _character.Equipment.OnChange += OnEquipmentChange;
        _previewContainer = Assets.Reuse(Assets.Load<PreviewContainer>(Stage));
        _characterEntity = quill.Script_SpawnPlayer.SpawnPlayer(G.ECS!.Get(EnumWorld.GAME).World, _previewContainer.Transform, useStats: true, previewer: true);
        _characterModel = _characterEntity.Get<ecs.UnitView>().Model!;
        _characterModel.Transform.LocalScale = new(scale);
        _characterModel.SetLookIK(false);
        _characterModel.SetCombatPose(false);
        _characterModel.SetIdleType();
        _previewContainer.SetItemForPreview(_characterModel.Object);
        _previewContainer.SetAutoRotate(false);
        _previewContainer.ResetRotation();
        if (GetActiveEquippedWeapon() is { } slot)
            Equip(slot);
    }

    public RenderTexture Picture => _previewContainer!.Picture;

    public static EquipmentCharacterDummy Make(Character character, float scale) => new(character, scale);

    public void OnStartDrag() => _previewContainer?.StartDrag();

    public void OnEndDrag() => _previewContainer?.StopDrag();

    public EquipmentSlot? GetActiveEquippedWeapon() => _character.Equipment.Slots.Find(slot => !slot.Empty && slot.Item.Weapon != null);

    public void SetActive(bool isActive) => _previewContainer?.Object.SetActive(isActive);

    /// <summary>Puts a weapon into the character's hands. Does nothing for clothes.</summary>
    public void Equip(EquipmentSlot slot)
    {
        if (slot.Item.Weapon is not { } weapon)
            return;
        var bone = _characterModel.Transform.FindRecursive(WeaponBone)!;
        _activeEquipedWeapon = Assets.Create<SceneObject>(weapon.prefab, bone);
        _characterModel.EquipWeapon(_activeEquipedWeapon.Transform, weapon.type);
        _characterModel.SetWeaponPose(weapon.type);
        if (_activeEquipedWeapon.GetComponent<WeaponModelController>() is { } model)
        {
            model.Init();
            model.SetColorMark(slot.Item.Color, RimMin, RimMax);
        }
        ItemPreviewer.ApplySettingForItem(_activeEquipedWeapon);
    }

    public void Unequip()
    {
        if (_activeEquipedWeapon.IsAlive())
            EngineObject.DestroyNow(_activeEquipedWeapon);
        _activeEquipedWeapon = null;
        _characterModel.SetHasWeapon(false);
    }

    public void Dispose()
    {
        _character.Equipment.OnChange -= OnEquipmentChange;
        if (_characterModel.IsAlive())
            EngineObject.DestroyNow(_characterModel.Object);
        if (_previewContainer.IsAlive())
            Assets.Release(_previewContainer.Object);
        _previewContainer = null;
        if (!_characterEntity.IsAlive)
            return;
        if (_characterEntity.Get<ecs.TRS>().tfm is { } body && body.IsAlive())
            EngineObject.Destroy(body.Object);
        _characterEntity.Destroy();
    }

    void OnEquipmentChange(EquipmentEvent change)
    {
        if (change.Type is not (EquipmentEventType.EQUIP or EquipmentEventType.UNEQUIP) || change.Item.Weapon == null || !_characterModel.IsAlive())
            return;
        Unequip();
        var slot = change.Type == EquipmentEventType.EQUIP ? change.Slot : GetActiveEquippedWeapon();
        if (slot == null)
            return;
        Equip(slot);
        ThrowWeapon();
    }

    /// <summary>Makes the character toss its new weapon up and catch it.</summary>
    void ThrowWeapon()
    {
        if (!_activeEquipedWeapon.IsAlive())
            return;
        var weapon = _activeEquipedWeapon.Transform;
        var home = weapon.LocalPosition;
        var bone = weapon.Parent!;
        Tweens.Float(0, 1, ThrowSeconds, part => weapon.LocalPosition = home + bone.ToLocalVector(new(0, ThrowHeight * 4 * part * (1 - part), 0)))
            .Eased(Ease.Linear).Unscaled().OwnedBy(weapon);
    }
}
