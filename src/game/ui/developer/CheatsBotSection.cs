namespace Korvel.Vosk;

/// <summary>The bot's part of the developer menu: its tests with their arguments and results.</summary>
public sealed class CheatsBotSection : Component
{
    [Authored] BotTestView _testViewTemplate = null!;
    [Authored] Transform _testsContainer = null!;
    [Authored] Dropdown _addTestDropdown = null!;
    [Authored] Button _addTestButton = null!, _startBotButton = null!, _speedUpButton = null!;
    [Authored] Label _startBotText = null!, _speedUpText = null!;

    readonly List<BotTestView> _views = [];

    /// <summary>The bot that runs automatic tests. It keeps running while the developer menu is closed.</summary>
    public static Bot Bot => Host.Current.Store<Bot>();

    public void Init()
    {
        Bot.Prepare();
        _testViewTemplate.Object.SetActive(false);
        Bot.Tests.ForEach(CreateTest);
        _addTestDropdown.SetOptions(Bot.Conf!.tests.Select(static test => test.name), 0);
        _addTestButton.Clicked.Add(AddTest);
        _startBotButton.Clicked.Add(ToggleBot);
        _speedUpButton.Clicked.Add(() =>
        {
            Bot.SetSpeedUp(!Bot.SpeedUpIsActivated);
            ShowState();
        });
        Bot.OnStopped -= OnBotStopped;
        Bot.OnStopped += OnBotStopped;
        ShowState();
    }

    protected override void OnDestroyed() => Bot.OnStopped -= OnBotStopped;

    void AddTest()
    {
        var test = new TestInfo(Bot.Conf!.tests[_addTestDropdown.Value]);
        Bot.Tests.Add(test);
        CreateTest(test);
        Bot.SaveTests();
    }

    void ToggleBot()
    {
        Bot.SetActive(!Bot.IsActivated);
        ShowState();
        if (!Bot.IsActivated)
        {
            Bot.StopBot();
            return;
        }
        Bot.Run();
        if (Bot.IsActivated)
            UI.GetWindow<CheatsWindow>()?.HideDevMenu();
    }

    void OnBotStopped()
    {
        ShowState();
        _views.ForEach(static view => view.ShowResult());
        UI.GetWindow<CheatsWindow>()?.ShowDevMenu();
    }

    void ShowState()
    {
        _startBotText.Text = Bot.IsActivated ? "Stop bot" : "Start Bot";
        _speedUpText.Text = Bot.SpeedUpIsActivated ? "Speed up x10" : "Normal speed";
    }

    void CreateTest(TestInfo test)
    {
        var view = Assets.Create(_testViewTemplate, _testsContainer);
        view.Object.SetActive(true);
        view.Init(test, Bot.CurrentTest == test);
        view.OnArgsChanged += Bot.SaveTests;
        view.OnRemoveClicked += Remove;
        _views.Add(view);
    }

    void Remove(BotTestView view)
    {
        Bot.Tests.Remove(view.Test);
        _views.Remove(view);
        Destroy(view.Object);
        Bot.SaveTests();
    }
}

public sealed class BotTestView : Component
{
    [Authored] Label _title = null!, _result = null!;
    [Authored] Button _removeButton = null!;
    [Authored] BotTestArgView _argViewTemplate = null!;
    [Authored] SceneObject _argContainer = null!;

    public event Action<BotTestView>? OnRemoveClicked;

    public event Action? OnArgsChanged;

    public TestInfo Test { get; private set; } = null!;

    public void Init(TestInfo test, bool isRunning)
    {
        Test = test;
        _title.Text = test.Config.name + (isRunning ? " (RUNNING)" : "");
        _removeButton.Clicked.Add(() => OnRemoveClicked?.Invoke(this));
        ShowResult();
        CreateArgs();
    }

    public void ShowResult() => _result.Text = "RESULT: " + Bot.GetResultText(Test.Result);

    void CreateArgs()
    {
        _argViewTemplate.Object.SetActive(false);
        _argContainer.SetActive(Test.Config.args.Count > 0);
        for (int i = 0; i < Test.Config.args.Count; i++)
        {
            int index = i;
            var view = Assets.Create(_argViewTemplate, _argContainer.Transform);
            view.Object.SetActive(true);
            view.Init(Test.Config.args[i].name, i < Test.Args.Count ? FormattableString.Invariant($"{Test.Args[i]}") : null, text => Change(index, text));
        }
        foreach (var group in new[] { Transform, Transform.Parent! })
            group.GetComponent<LayoutGroup>()?.Arrange();       // makes room for the new text fields
    }

    /// <summary>Changes an argument of the test and saves the test. Ignores a text that is not a valid value.</summary>
    void Change(int index, string text)
    {
        if (Test.SetArg(index, text))
            OnArgsChanged?.Invoke();
    }
}

public sealed class BotTestArgView : Component
{
    [Authored] TextField _inputField = null!;
    [Authored] Label _name = null!;

    Action<string>? _changeAction;

    public void Init(string name, string? value, Action<string> changeAction)
    {
        _name.Text = name;
        if (value != null)
            _inputField.Text = value;
        _changeAction = changeAction;
        _inputField.Changed.Add(text => _changeAction(text));
    }
}
