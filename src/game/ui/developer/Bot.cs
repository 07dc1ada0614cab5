// Runs automatic tests one after another. Each test is a script function.
using System.Globalization;
using System.Text.Json;
using quill;

namespace Korvel.Vosk;

public sealed class TestInfo
{
    public ConfBotTest Config = new();

    /// <summary>Arguments of the test: strings, ints, floats or bools. For a missing argument, the test gets "", 0 or false.</summary>
    public List<object?> Args = [];
    public EnumResult Result;
    public bool IsActive = true;

    public TestInfo() { }

    public TestInfo(ConfBotTest config) => Config = config;

    public TestInfo(ConfBotTest config, List<object?> args, bool isActive)
    {
        Config = config;
        Args = args;
        IsActive = isActive;
    }

    /// <summary>Sets an argument of the test. Returns false if nothing has changed.</summary>
    public bool SetArg(int index, string text)
    {
        if (Parse(Config.args[index].type, text) is not { } value)
            return false;
        while (Args.Count < index)
            Args.Add(DefaultOf(Config.args[Args.Count].type));
        if (Args.Count == index)
            Args.Add(value);
        else if (value.Equals(Args[index]))
            return false;
        else
            Args[index] = value;
        return true;
    }

    /// <summary>Converts arguments that were loaded as JSON values to the types that the test expects.</summary>
    internal void RestoreTypes()
    {
        for (int i = 0; i < Args.Count; i++)
            Args[i] = i < Config.args.Count ? Restore(Args[i], Config.args[i].type) : null;

        static object? Restore(object? saved, EnumType type) =>
            saved is JsonElement { ValueKind: not JsonValueKind.Null } element ? Parse(type, element.ToString()) : null;
    }

    /// <summary>Converts a text to a value of this type. Returns null if the text does not fit the type.</summary>
    static object? Parse(EnumType type, string text) => type switch
    {
        EnumType.STRING => text,
        EnumType.INT => int.TryParse(text, CultureInfo.InvariantCulture, out int number) ? number : null,
        EnumType.FLOAT => float.TryParse(text, CultureInfo.InvariantCulture, out float number) ? number : null,
        EnumType.BOOL => bool.TryParse(text, out bool truth) ? truth : null,
        _ => throw new ArgumentOutOfRangeException(nameof(type), type, "A test has no arguments of this type"),
    };

    internal static object DefaultOf(EnumType type) => type switch
    {
        EnumType.STRING => "",
        EnumType.INT => 0,
        EnumType.FLOAT => 0f,
        _ => false,
    };
}

public sealed class Bot
{
    const string Preference = "BotTests";
    const float Fast = 10;

    static readonly JsonSerializerOptions Fields = new() { IncludeFields = true };

    Routine? _loop;

    public event Action? OnStopped;

    public bool IsActivated { get; private set; }

    public bool SpeedUpIsActivated { get; private set; }

    /// <summary>The entity that runs the script of the current test.</summary>
    public Entity ActiveEntity { get; private set; }

    public ConfBot? Conf { get; private set; }

    public bool IsInitiated => Conf != null;

    public TestInfo? CurrentTest { get; private set; }

    public List<TestInfo> Tests { get; private set; } = [];

    public static string GetResultText(EnumResult result) => result switch
    {
        EnumResult.NONE => "<color=yellow>NONE</color>",
        EnumResult.SUCCESS => "<color=green>SUCCESS</color>",
        EnumResult.FAIL => "<color=red>FAIL</color>",
        _ => throw new ArgumentOutOfRangeException(nameof(result), result, null),
    };

    public void SetConf(ConfBot config) => Conf = config;

    /// <summary>Loads the bot's settings and the saved list of tests.</summary>
    public void Prepare()
    {
        if (!IsInitiated)
            SetConf(G.Configs.Get<ConfBot>("@bot/bot"));
        if (Tests.Count == 0)
            LoadTests();
    }

    public void SetActive(bool state) => IsActivated = state;

    public void SetSpeedUp(bool state)
    {
        SpeedUpIsActivated = state;
        TimeService.Instance!.SetBaseTimeScale(state ? Fast : 1);
    }

    public void Run() => _loop = G.Instance!.StartRoutine(Play());

    public void StopBot()
    {
        IsActivated = false;
        SetSpeedUp(false);
        G.Instance!.StopRoutine(_loop);
        _loop = null;
        if (ActiveEntity.IsAlive)
            ActiveEntity.Destroy();             // this also stops its script
        OnStopped?.Invoke();
        CurrentTest = null;
    }

    public void SaveTests() => Storage.Current.Preferences.SetString(Preference, JsonSerializer.Serialize(Tests, Fields));

    /// <summary>Loads the saved list of tests. If it cannot be read, the list is empty.</summary>
    public void LoadTests()
    {
        Tests = [];
        if (!Storage.Current.Preferences.Has(Preference))
            return;
        try
        {
            var tests = JsonSerializer.Deserialize<List<TestInfo>>(Storage.Current.Preferences.GetString(Preference), Fields) ?? [];
            tests.ForEach(static test => test.RestoreTypes());
            Tests = tests;
        }
        catch (JsonException failure)
        {
            Log.Error($"The bot's list of tests (preference {Preference}) cannot be read: {failure.Message}");
        }
    }

    IEnumerator Play()
    {
        foreach (var test in Tests)
            test.Result = EnumResult.NONE;
        while (IsActivated)
        {
            if (CurrentTest != null && TryFinish(out var result))
            {
                if (ActiveEntity.IsAlive)
                    ActiveEntity.Destroy();
                CurrentTest.Result = result;
                CurrentTest = null;
            }
            if (CurrentTest == null)
            {
                CurrentTest = Tests.Find(static test => test is { IsActive: true, Result: EnumResult.NONE });
                if (CurrentTest == null)
                {
                    _loop = null;               // this routine ends by itself, so StopBot need not stop it
                    StopBot();
                    yield break;
                }
                Start(CurrentTest);
            }
            yield return null;
        }
    }

    /// <summary>Whether the current test is over. The result is FAIL unless the script has returned SUCCESS.</summary>
    bool TryFinish(out EnumResult result)
    {
        result = EnumResult.FAIL;
        if (!ActiveEntity.TryGet(out ecs.RunScript run))
            return true;
        if (run.script != null)
            return false;
        if (run.status != BHS.SUCCESS || run.results is not [var value, ..])
            return true;
        if ((EnumResult)(int)value._num == EnumResult.SUCCESS)
            result = EnumResult.SUCCESS;
        return true;
    }

    void Start(TestInfo test)
    {
        ActiveEntity = G.ECS!.Get(EnumWorld.GAME).World.NewEntity();
        ActiveEntity.Set(new ecs.ManualDestroyTag());
        try
        {
            var args = new Val[test.Config.args.Count];
            for (int i = 0; i < args.Length; i++)
                args[i] = ToScript(i < test.Args.Count ? test.Args[i] : TestInfo.DefaultOf(test.Config.args[i].type));
            ActiveEntity.Get<ecs.RunScript>().Start(Script.Request(test.Config.script, args));
        }
        catch (Exception failure)
        {
            Log.Error(failure);
            ActiveEntity.Destroy();
        }
    }

    static Val ToScript(object? value) => value switch
    {
        string text => Val.NewStr(G.VM, text),
        int number => Val.NewInt(G.VM, number),
        float number => Val.NewFlt(G.VM, number),
        bool truth => Val.NewBool(G.VM, truth),
        _ => Val.New(G.VM),
    };
}
