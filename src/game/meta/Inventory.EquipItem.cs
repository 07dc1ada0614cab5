namespace Korvel.Vosk;

public sealed partial class Inventory
{
    /// <summary>Not in use, because <see cref="Equipment"/> stores the worn items.</summary>
    public sealed class InventoryEquipItem(EnumItemType type)
    {
        public EnumItemType Type { get; } = type;

        public List<uint> Items { get; private init; } = [];

        public static InventoryEquipItem FromSaveData(DataEquipItem data) => new(data.type) { Items = data.items };

        public DataEquipItem ToSaveData() => new() { type = Type, items = Items };

        public void Add(uint protoId)
        {
            switch (Type)
            {
                case EnumItemType.GEAR:
                    Items.AddUnique(protoId);
                    break;
                case EnumItemType.CHAIN_GUN:
                    break;
                case < EnumItemType.KNIFE:
                    Items.Clear();
                    Items.Add(protoId);
                    break;
                default:
                    throw new ArgumentOutOfRangeException(nameof(protoId), Type, "Nothing of this type is chosen here");
            }
        }
    }
}
