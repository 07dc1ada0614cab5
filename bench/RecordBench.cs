// Compares the speed of the game's own record format with that of the package MessagePack.
using BenchmarkDotNet.Attributes;
using BenchmarkDotNet.Configs;
using BenchmarkDotNet.Jobs;
using BenchmarkDotNet.Toolchains.InProcess.Emit;
using Korvel.Autogen;
using Korvel.Config;
using Korvel.Logs;
using MessagePack;
using sheaf;

namespace Korvel.Bench;

[MemoryDiagnoser, Config(typeof(Short))]
public class RecordBench
{
    const int Levels = 14_000, Items = 1000;

    sealed class Short : ManualConfig
    {
        public Short() => AddJob(Job.ShortRun.WithToolchain(InProcessEmitToolchain.Instance));
    }

    readonly byte[] _bundle, _game;
    readonly byte[][] _levels;
    readonly byte[] _packageGame;
    readonly DataGame _data = new();
    readonly PackageGame _packageData = new();
    readonly Configs _store = new(AutogenBundle.createById, AutogenBundle.id2type);
    readonly MsgPackDataWriter _writer = new();

    public RecordBench()
    {
        Log.Sink = (_, _) => { };
        var writer = new PackedBundleWriter();
        _levels = new byte[Levels][];
        for (uint i = 0; i < Levels; i++)
        {
            var level = new ConfLevel
            {
                id = i + 1, strid = $"@levels/yard_{i}", level_id = i, name = "Level/Name", prefab = $"Levels/Yard{i}", units_level = i % 50,
                target_power = 500 + i, reward_loot_table = 0x1234567, script = new() { module = "level", fn = "Level" }, star_1_goal = 0x7654321,
            };
            writer.Add(level.id, level.strid, level);
            var body = new MsgPackDataWriter(MsgPackFormat.Flattened);
            MetaIO.Write(level, body, MetaSyncOpts.FLATTEN);
            _levels[i] = body.Written.ToArray();
        }
        _bundle = writer.Write();
        _store.Load(_bundle);
        for (uint i = 0; i < Items; i++)
        {
            _data.items.Add(new() { id = i, amount = 1, protoId = 0x1234567 + i, level = i % 40, affixes = [new() { proto_id = 0x1234, level = 3 }] });
            _packageData.items.Add(new() { id = i, amount = 1, protoId = 0x1234567 + i, level = i % 40, affixes = [new() { proto_id = 0x1234, level = 3 }] });
        }
        WriteGame();
        _game = _writer.Written.ToArray();
        _packageGame = PackageWriteGame();
        Console.WriteLine($"// bundle {_bundle.Length} bytes, saved game {_game.Length} bytes and {_packageGame.Length} of the package");
    }

    [Benchmark]
    public int ReadAllRecords()
    {
        var store = new Configs(AutogenBundle.createById, AutogenBundle.id2type);
        store.Load(_bundle);
        int found = 0;
        for (uint id = 1; id <= Levels; id++)
            found += store.Get<ConfLevel>(id) != null ? 1 : 0;
        return found;
    }

    [Benchmark]
    public int PackageReadAllRecords()
    {
        var kept = new List<PackageLevel>();        // keeps all records in memory, as the class Configs does
        foreach (byte[] level in _levels)
            kept.Add(MessagePackSerializer.Deserialize<PackageLevel>(level));
        return kept.Count;
    }

    [Benchmark]
    public void OpenBundle() => new Configs(AutogenBundle.createById, AutogenBundle.id2type).Load(_bundle);

    [Benchmark]
    public int WriteGame()
    {
        _writer.Reset();
        MetaIO.Write(_data, _writer, MetaSyncOpts.NONE);
        return _writer.Length;
    }

    [Benchmark]
    public byte[] PackageWriteGame() => MessagePackSerializer.Serialize(_packageData);

    [Benchmark]
    public DataGame ReadGame()
    {
        var game = new DataGame();
        MetaIO.Read(ref game, AutogenBundle.createById, new MsgPackDataReader(_game), MetaSyncOpts.NONE);
        return game;
    }

    [Benchmark]
    public PackageGame PackageReadGame() => MessagePackSerializer.Deserialize<PackageGame>(_packageGame);

    [Benchmark]
    public ConfLevel LookUpByName() => _store.Get<ConfLevel>("@levels/yard_777");
}

[MessagePackObject]
public class PackageQuill
{
    [Key(0)] public string module = "";
    [Key(1)] public string fn = "";
}

[MessagePackObject]
public class PackageLevel
{
    [Key(0)] public uint id;
    [Key(1)] public string strid = "";
    [Key(2)] public uint level_id;
    [Key(3)] public int level_type;
    [Key(4)] public string name = "";
    [Key(5)] public uint scene;
    [Key(6)] public string prefab = "";
    [Key(7)] public uint units_level;
    [Key(8)] public uint target_power;
    [Key(9)] public uint energy_cost;
    [Key(10)] public uint units_on_level_list_id;
    [Key(11)] public uint reward_loot_table;
    [Key(12)] public bool is_boss;
    [Key(13)] public uint boss_chest;
    [Key(14)] public PackageQuill script = new();
    [Key(15)] public List<int> color_marks = [];
    [Key(16)] public uint star_1_goal;
    [Key(17)] public uint star_1_value;
    [Key(18)] public uint star_1_reward;
    [Key(19)] public uint star_2_goal;
    [Key(20)] public uint star_2_value;
    [Key(21)] public uint star_2_reward;
    [Key(22)] public uint star_3_goal;
    [Key(23)] public uint star_3_value;
    [Key(24)] public uint star_3_reward;
    [Key(25)] public uint reward_chest_points;
    [Key(26)] public bool is_tutorial;
}

[MessagePackObject(keyAsPropertyName: true)]
public class PackageGame
{
    public List<PackageItem> items = [];
}

[MessagePackObject(keyAsPropertyName: true)]
public struct PackageItem
{
    public uint id, amount, protoId, level, list;
    public List<PackageAffix> affixes;
    public int grade, color_mark;
    public bool is_new;
    public uint craft_level;
}

[MessagePackObject(keyAsPropertyName: true)]
public struct PackageAffix
{
    public uint proto_id, level;
    public int quality;
}
