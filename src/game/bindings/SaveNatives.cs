// What scripts read and change of the player's saved game. Nothing is written here: the game saves when it may be closed.
using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class SaveNatives
{
    public static uint Save_GetSaveItemAmount(uint item) => (uint)G.Character.Inventory.GetTotalAmount(item);

    /// <summary>Nothing goes when there is not enough.</summary>
    public static void Save_RemoveSaveItemAmount(uint item, long amount) => G.Character.Inventory.ConsumeItem(item, Amount(amount));

    public static void Save_AddSaveItemAmount(uint item, long amount) => G.Character.Inventory.AddItem(new Item(item, Amount(amount)));

    /// <summary>In the first weapon slot that is in use. Without any, the character takes its first weapons.</summary>
    public static ProtoWeapon? Save_GetEquippedWeapon(EnumItemType type)
    {
        var slot = EquippedWeapon();
        if (slot == null)
        {
            EquipDefaults();
            slot = EquippedWeapon() ?? throw new InvalidOperationException("The character has no weapon");
        }
        return (ProtoWeapon?)slot.GetProtoEquipment();
    }

    public static int Save_GetCompletedLevels() => Save.Progress.GetCompletedLevels();

    public static void Save_SetLevelCompleted(uint location, uint level) => Save.Progress.SetCompleted(location, level, true);

    public static bool Save_IsLevelCompleted(uint location, uint level) => Save.Progress.IsLevelCompleted(location, level);

    public static bool Save_IsFirstEntry() => Save.GlobalTime.IsFirstEntry;

    public static TimeSpan Save_DeltaAfterLastEntry() => Save.GlobalTime.DeltaAfterLastEntry();

    public static bool Save_IsTutorialCompleted(string name) => Save.Tutorial.IsCompleted(name);

    public static void Save_SetTutorialCompleted(string name) => Save.Tutorial.AddCompleted(name);

    public static uint Save_GetUpgradeLevel(uint id) => Save.Upgrades.GetLevel(id);

    public static int Save_QualityKey() => Save.QualityKey;

    /// <summary>Lasts until it is stopped; the function gets the amount that the player has now.</summary>
    public static Coroutine Save_SubscribeAmountChange(VM.Frame frame, uint id, VM.FuncPtr callback) =>
        CoroutinePool.New<AmountSubscription>(frame.vm).Begin(frame, id, callback);

    /// <summary>A script that gives or takes less than nothing has miscounted; as an unsigned number it would be a fortune.</summary>
    static uint Amount(long amount) => amount >= 0 ? (uint)Math.Min(amount, uint.MaxValue) : throw new ArgumentOutOfRangeException(nameof(amount), amount, "An amount is never negative");

    static EquipmentSlot? EquippedWeapon() =>
        G.Character.Equipment.FindSlots(EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2).Find(slot => slot.Occupied);

    static void EquipDefaults()
    {
        foreach (uint id in G.Configs.Get<ProtoCharacter>("@characters/player").default_equip)
        {
            var proto = G.Configs.Get<ProtoEquipment>(id);
            if (!proto.equipment_slot.Exists(slot => slot is EnumUnitEquipmentSlot.WEAPON_1 or EnumUnitEquipmentSlot.WEAPON_2))
                continue;
            if (G.Character.Equipment.GetEmptySlot(proto.equipment_slot) is { } slot)
                G.Character.Equipment.Equip(slot, new Item(id, 1));
        }
    }

    sealed class AmountSubscription : Coroutine
    {
        VM.Frame? _frame;
        VM.FuncPtr? _callback;
        uint _id;
        long _amount;

        public Coroutine Begin(VM.Frame frame, uint id, VM.FuncPtr callback)
        {
            callback.Retain();
            (_frame, _id, _callback, _amount) = (frame, id, callback, G.Character.Inventory.GetTotalAmount(id));
            G.Character.Inventory.OnChange += Notice;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status) => status = BHS.RUNNING;

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            G.Character.Inventory.OnChange -= Notice;
            _callback!.Release();
            (_frame, _callback) = (null, null);
        }

        /// <summary>
        /// The inventory reports one addition in several steps. An error of the function must not break off what changes the
        /// inventory, such as a purchase.
        /// </summary>
        void Notice(Inventory inventory, InventoryEvent e)
        {
            long amount = inventory.GetTotalAmount(_id);
            if (amount == _amount)
                return;
            _amount = amount;
            ScriptCallback.RunSafely(_frame!, _callback!, Val.NewInt(_frame!.vm, amount));
        }
    }
}
