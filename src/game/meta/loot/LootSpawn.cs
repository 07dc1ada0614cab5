namespace Korvel.Vosk;

public static class LootSpawn
{
    public static Item Create(ConfItemAmount amount) => Create(amount.proto_id, amount.amount);

    public static Item Create(uint protoId, uint amount) => new(protoId, amount);

    public static Item Generate(uint protoId, uint amount) => new(protoId, amount) { IsNew = true };
}
