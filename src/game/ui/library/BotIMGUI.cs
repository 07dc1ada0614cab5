namespace Korvel.Vosk;

/// <summary>A panel where developers choose and start automatic tests.</summary>
public sealed class BotIMGUI : Graphic, IPointerTarget
{
    const float Width = 500, Height = 1000, AboveMiddle = 200, Margin = 14;

    TextField _typed = null!;
    (TestInfo Test, int Index)? _edited;

    static Bot Bot => CheatsBotSection.Bot;

    /// <summary>All texts of the panel, from top to bottom.</summary>
    public IReadOnlyList<string> Words => Run(null, null).Words;

    /// <summary>Returns the middle of the first button with this text. (0, 0) is the upper left corner of the panel.</summary>
    public Vector2 PositionOf(string button) => Run(null, null).Buttons.First(known => known.Text == button).Position;

    /// <summary>Presses the button at this point of the panel. (0, 0) is the upper left corner.</summary>
    public void Touch(Vector2 point)
    {
        _edited = null;
        Run(null, point);
    }

    public void OnClick()
    {
        if (GetComponentInParent<Canvas>() is not { } canvas)
            return;
        var local = Rect.ToLocalPoint(canvas.ScreenToCanvasPosition(Pointer.Current.Position));
        Touch(new(local.X - Rect.Rect.X, Rect.Rect.Y + Rect.Height - local.Y));
    }

    protected override void OnCreated()
    {
        IsTarget = true;
        Bot.Prepare();
        var keys = new SceneObject("Typed");
        keys.SetActive(false);
        keys.Transform.SetParent(Transform, keepWorldPose: false);
        var label = keys.AddComponent<Label>();
        label.Color = Color.Clear;                  // the panel draws the typed text itself
        _typed = keys.AddComponent<TextField>();
        _typed.Label = label;
        _typed.Changed.Add(text =>
        {
            if (_edited is { } edited && edited.Test.SetArg(edited.Index, text))
                Bot.SaveTests();
        });
        keys.SetActive(true);
    }

    protected override void Draw(ICanvasPainter painter, Vector2 size)
    {
        var corner = CornerIn(size);
        painter.Box(corner.X, corner.Y, Width, Height, Shades.Find("card"), cut: 20, border: 2, line: Shades.One("line"));
        Run(painter, null);
    }

    static Vector2 CornerIn(Vector2 size) => new(size.X / 2 - Width / 2, size.Y / 2 - AboveMiddle);

    Rows Run(ICanvasPainter? painter, Vector2? touched)
    {
        var rows = new Rows(painter, touched, CornerIn(Rect.Size) + new Vector2(Margin), Width - 2 * Margin);
        rows.Text("Bot player");
        rows.Next();
        rows.Text("Tests", "quiet");
        rows.Next();
        foreach (var test in Bot.Tests.ToArray())
            ShowTest(rows, test);
        foreach (var config in Bot.Conf!.tests)
        {
            if (rows.Button("Add " + config.name, rows.Width))
            {
                Bot.Tests.Add(new(config));
                Bot.SaveTests();
            }
            rows.Next();
        }
        if (rows.Button("Bot Mode", rows.Width / 2, Bot.IsActivated))
            Switch();
        if (rows.Button("Speed Up x10", rows.Width / 2, Bot.SpeedUpIsActivated))
            Bot.SetSpeedUp(!Bot.SpeedUpIsActivated);
        return rows;
    }

    void ShowTest(Rows rows, TestInfo test)
    {
        if (rows.Button("X", 40))
        {
            Bot.Tests.Remove(test);
            Bot.SaveTests();
        }
        if (rows.Button("", 40, test.IsActive))
        {
            test.IsActive = !test.IsActive;
            if (Bot.IsActivated)
                Bot.StopBot();
            Bot.SaveTests();
        }
        rows.Text(test.Config.name + (Bot.CurrentTest == test ? " (RUNNING)" : ""));
        rows.Next();
        rows.Text($"Result: {test.Result}", test.Result switch { EnumResult.SUCCESS => "green", EnumResult.FAIL => "red", _ => "yellow" });
        rows.Next();
        for (int i = 0; i < test.Config.args.Count; i++)
        {
            var arg = test.Config.args[i];
            object value = i < test.Args.Count && test.Args[i] is { } stored ? stored : TestInfo.DefaultOf(arg.type);
            rows.Text(arg.name, "quiet", rows.Width / 2);
            if (arg.type == EnumType.BOOL)
            {
                if (rows.Button("", 40, value is true) && test.SetArg(i, $"{value is false}"))
                    Bot.SaveTests();
            }
            else
            {
                bool isEdited = _edited == (test, i);
                if (rows.Button(isEdited ? _typed.Text + "_" : FormattableString.Invariant($"{value}"), rows.Width / 2, isEdited))
                    Edit(test, i, FormattableString.Invariant($"{value}"));
            }
            rows.Next();
        }
    }

    void Edit(TestInfo test, int index, string text)
    {
        _typed.Text = text;
        _edited = (test, index);
        Keyboard.Current.Field = _typed;
    }

    static void Switch()
    {
        if (Bot.IsActivated)
        {
            Bot.StopBot();
            return;
        }
        Bot.SetActive(true);
        Bot.Run();
    }

    /// <summary>Goes through the rows of the panel once. Draws them if there is a painter, and finds the button that was tapped.</summary>
    sealed class Rows(ICanvasPainter? painter, Vector2? touched, Vector2 corner, float width)
    {
        const float RowHeight = 40, FontSize = 30;

        readonly List<string> _words = [];
        readonly List<(string Text, Vector2 Position)> _buttons = [];
        Vector2 _at = corner;
        readonly float _left = corner.X;

        public float Width => width;

        public IReadOnlyList<string> Words => _words;

        public IReadOnlyList<(string Text, Vector2 Position)> Buttons => _buttons;

        public void Next() => _at = new(_left, _at.Y + RowHeight + 4);

        public void Text(string text, string color = "text", float wide = 0)
        {
            _words.Add(text);
            painter?.Text(text, _at.X + 4, _at.Y + RowHeight / 2, FontSize, Shades.One(color));
            _at.X += wide;
        }

        /// <summary>Adds a button. Returns true if it was tapped.</summary>
        public bool Button(string text, float wide, bool isOn = false)
        {
            var from = _at;
            _at.X += wide;
            _buttons.Add((text, from + new Vector2(wide - 4, RowHeight) / 2));
            if (text.Length > 0)
                _words.Add(text);
            painter?.Box(from.X, from.Y, wide - 4, RowHeight, Shades.Find(isOn ? "chosen" : "plate"), 8, 2.5f, Shades.One(isOn ? "amber" : "line"));
            painter?.Text(text, from.X + 10, from.Y + RowHeight / 2, FontSize, Shades.One("text"));
            return touched is { } point && new Rect(from.X, from.Y, wide - 4, RowHeight).Contains(point);
        }
    }
}
