namespace Korvel.Engine.Tests;

public class CanvasTests
{
    const string Window = """
        rect: {anchor: [0, 0, 1, 1], size: [0, 0]}
        components: [Canvas, CanvasGroup]
        children:
        - name: Panel
          rect: {anchor: [0.5, 1, 0.5, 1], pivot: [0.5, 1], position: [0, -100], size: [400, 200]}
          components: [{Panel: {IsTarget: true}}]
          children:
          - name: Press
            rect: {anchor: [1, 0, 1, 0], pivot: [1, 0], position: [-10, 10], size: [100, 50]}
            components: [{Panel: {IsTarget: true}}, Button]
        """;

    [Theory]
    [InlineData(1080, 1920)]
    [InlineData(1600, 900)]
    [InlineData(720, 1280)]
    public void A_button_can_be_tapped_where_the_layout_has_placed_it(float width, float height)
    {
        using var host = new Host(new() { Content = new MemoryContent { ["templates/W.yaml"] = Window }, ScreenSize = new(width, height) });
        var window = EngineObject.Instantiate(Resources.Load<Canvas>("W")!);
        var button = window.GetComponentInChildren<Button>()!;
        int clicks = 0;
        button.Clicked.Add(() => clicks++);
        Assert.Equal(window.Size.Y / 2 - 100 - 200 + 10 + 25, button.Transform.ToWorldPoint(new(-50, 25, 0)).Y, 0.01f);
        var at = window.ToScreen(button.Transform.ToWorldPoint(new(-50, 25, 0)));

        void Click(Vector2 to)
        {
            Pointer.Current.Press(at);
            Pointer.Current.Release(to);
            host.Step(0.02f);
        }

        Click(at);
        Click(at + new Vector2(0, 300));            // touches the button, but lifts the finger outside it
        Assert.Equal(1, clicks);
        window.GetComponent<CanvasGroup>()!.Interactable = false;
        Click(at);
        window.GetComponent<CanvasGroup>()!.Interactable = true;
        Click(at);
        ((RectTransform)button.Transform).Pivot = new(0.5f, 0.5f);
        button.Transform.LocalScale = Vector3.Zero;
        Click(at);                                  // a button without a size cannot be tapped
        Assert.Equal(2, clicks);
        Assert.Empty(host.Errors);
    }

    [Theory]
    [InlineData(false, 5)]
    [InlineData(true, 2)]
    public void Quick_taps_on_a_button_that_costs_something_count_once(bool costs, int expected)
    {
        using var host = new Host(new() { Content = new MemoryContent { ["templates/W.yaml"] = Window } });
        var window = EngineObject.Instantiate(Resources.Load<Canvas>("W")!);
        var button = window.GetComponentInChildren<Button>()!;
        button.Costs = costs;
        int clicks = 0;
        button.Clicked.Add(() => clicks++);
        var at = window.ToScreen(button.Transform.ToWorldPoint(new(-50, 25, 0)));

        void Click()
        {
            Pointer.Current.Press(at);
            Pointer.Current.Release(at);
        }

        Click();
        for (int i = 0; i < 3; i++)
        {
            Click();
            host.Step(0.15f);
        }
        host.Step(0.3f);
        Click();                                    // after a pause, even a button that costs something can be tapped again
        host.Step(0.02f);
        Assert.Equal(expected, clicks);
    }

    [Fact]
    public void An_element_can_have_another_place_and_scale_on_wide_screens()
    {
        const string Turned = """
            rect: {anchor: [0, 0, 1, 1], size: [0, 0]}
            components: [Canvas]
            children:
            - name: Card
              rect: {anchor: [0.5, 0], position: [0, 300], size: [400, 200], wide: {anchor: [0.75, 0], scale: 0.5}}
            - name: Page
              rect: {anchor: [0, 0, 1, 1], size: [-80, 0], wide: {scale: 0.5}}
            """;
        using var host = new Host(new() { Content = new MemoryContent { ["templates/W.yaml"] = Turned }, ScreenSize = new(720, 1280) });
        var canvas = EngineObject.Instantiate(Resources.Load<Canvas>("W")!);
        var (card, page) = ((RectTransform)canvas.Transform.Find("Card")!, (RectTransform)canvas.Transform.Find("Page")!);
        host.Step(0.02f);
        Assert.Equal((0f, 1f, 1000f), (card.Position.X, card.WorldScale.X, page.Width));
        card.AnchoredPosition += new Vector2(0, 50);

        host.ScreenSize = new(1280, 720);
        host.Step(0.02f);
        Assert.Equal((canvas.Size.X / 4, 0.5f, 300f), (card.Position.X, card.WorldScale.X, card.AnchoredPosition.Y));
        Assert.Equal(canvas.Size.X * 2 - 80, page.Width, 0.01f);            // at half the scale, the page has to be twice as wide to fill the screen

        host.ScreenSize = new(720, 1280);
        host.Step(0.02f);
        Assert.Equal((0f, 1f, 350f), (card.Position.X, card.WorldScale.X, card.AnchoredPosition.Y));
        Assert.Empty(host.Errors);
    }

    [Fact]
    public void Tweens_end_at_their_target_value_or_with_their_owner()
    {
        using var host = new Host();
        float value = 2;
        var log = new List<string>();
        var tween = Tweens.Float(() => value, x => value = x, 5, 1).OnCompleted(() => log.Add("done"));
        host.Step(0.5f);
        Assert.Equal(2 + 3 * 0.75f, value, 0.001f);
        host.Step(0.6f);
        Assert.Equal(5, value);
        Assert.Equal(["done"], log);
        Assert.False(tween.IsActive);

        var owner = new SceneObject();
        var orphan = Tweens.MoveLocal(owner.Transform, new(1, 0, 0), 10);
        EngineObject.DestroyNow(owner);
        host.Step(0.1f);
        Assert.False(orphan.IsActive);

        var steps = new List<float>();
        Tweens.Float(0, 1, 0.1f, steps.Add).Eased(Ease.Linear).InPhysics();
        host.Step(0.05f);                           // two and a half physics steps
        Assert.Equal([0.2f, 0.4f], steps, (a, b) => MathF.Abs(a - b) < 0.001f);

        log.Clear();
        new Sequence().Append(Tweens.Float(0, 1, 1, x => value = x)).Call(() => log.Add($"a {value}"))
            .Append(Tweens.Float(1, 3, 1, x => value = x)).Join(Tweens.Float(0, 1, 0.5f, _ => { }).OnCompleted(() => log.Add("b")))
            .Pause(0.5f).Call(() => log.Add($"c {value}"));
        for (int i = 0; i < 30; i++)
            host.Step(0.1f);
        Assert.Equal(["a 1", "b", "c 3"], log);
        Assert.Empty(host.Errors);
    }

    [Fact]
    public void A_movement_can_go_past_its_target_and_come_back()
    {
        using var host = new Host();
        var subject = new SceneObject().Transform;
        Tweens.Move(subject, new(1, 0, 0), 1).Eased(Ease.OutBack);
        host.Step(0.5f);
        Assert.Equal(1.0877f, subject.Position.X, 0.001f);
        host.Step(0.6f);
        Assert.Equal(1, subject.Position.X);
    }

    [Fact]
    public void Widths_of_texts_come_from_the_font()
    {
        Assert.Equal(Font.WidthOf("111"), Font.WidthOf("888"));
        Assert.True(Font.WidthOf("WWW") > Font.WidthOf("iii") * 2);
        Assert.InRange(Font.WidthOf("VICTORY"), 3f, 4.5f);
    }

    [Theory]
    [InlineData(0, 1)]
    [InlineData(20, 2)]
    public void A_text_continues_in_the_next_line_if_the_space_between_its_letters_makes_it_too_wide(float spacing, int lines)
    {
        var templates = new MemoryContent
        {
            ["templates/Text.yaml"] = $"rect: {{size: [200, 200]}}\ncomponents: [Label: {{Size: 50, Spacing: {spacing}, Wraps: true, Text: one two}}]",
        };
        using var host = new Host(new() { Content = templates });
        var label = EngineObject.Instantiate(Resources.Load<Label>("Text")!);
        Assert.InRange(label.PositionOf(label.Text.Length).X, -100, 100);
        Assert.Equal(lines, 1 + (label.PositionOf(0).Y - label.PositionOf(label.Text.Length).Y) / label.Size, 0.01f);
    }

    [Fact]
    public void A_text_field_receives_the_keyboard_after_a_tap_until_the_player_taps_elsewhere()
    {
        using var host = new Host(new()
        {
            ScreenSize = new(1080, 1920),
            Content = new MemoryContent
            {
                ["templates/W.yaml"] = """
                    rect: {anchor: [0, 0, 1, 1], size: [0, 0]}
                    components: [Canvas]
                    children:
                    - name: Field
                      rect: {size: [400, 200]}
                      components: [{Panel: {IsTarget: true}}, {TextField: {Label: $Field/Text, Caret: $Field/Caret, MostLetters: 9}}]
                      children:
                      - {name: Text, rect: {anchor: [0, 0, 1, 1], size: [0, 0]}, components: [{Label: {Size: 50, Wraps: true}}]}
                      - {name: Caret, rect: {size: [4, 50]}}
                    """,
            },
        });
        var window = EngineObject.Instantiate(Resources.Load<Canvas>("W")!);
        var field = window.GetComponentInChildren<TextField>()!;
        var changes = new List<string>();
        field.Changed.Add(changes.Add);

        Write("a");
        Assert.Equal("", field.Text);
        Touch(field.Transform.Position);
        Write("ab<c>");
        Assert.Equal(["a", "ab", "ab<", "ab<c", "ab<c>"], changes);
        Assert.False(Keyboard.Current.WentDown('A'));

        Touch(field.Label.PositionOf(1));                              // a tap between "a" and "b" moves the caret there
        Assert.Equal(field.Label.PositionOf(1).X, field.Caret!.Position.X, 0.01f);
        Write("\bx");
        Assert.Equal("xb<c>", field.Text);
        Write("123456789");
        Assert.Equal("x1234b<c>", field.Text);                      // the field has room for 9 letters

        Touch(field.Transform.Position + new Vector3(300, 0, 0));
        Write("a");
        Assert.Equal("x1234b<c>", field.Text);
        Assert.True(Keyboard.Current.WentDown('A'));
        Touch(field.Transform.Position);
        window.Object.SetActive(false);
        Write("a");
        Assert.True(Keyboard.Current.WentDown('A'));
        Assert.Empty(host.Errors);

        window.Object.SetActive(true);
        field.Changed.Add(static _ => throw new FormatException("on purpose"));
        Touch(field.Transform.Position);
        Write("\b\b");                                              // both letters are deleted, although a listener of the field fails
        Assert.Equal("x1234b<", field.Text);
        Assert.Single(host.Errors);                                 // an error that happens again is not logged again

        void Touch(Vector3 point)
        {
            Pointer.Current.Press(window.ToScreen(point));
            Pointer.Current.Release(window.ToScreen(point));
            host.Step(0.02f);
        }

        void Write(string text)
        {
            foreach (char letter in text)
            {
                Keyboard.Current.Press(char.ToUpperInvariant(letter));
                Keyboard.Current.Type(letter);
            }
            host.Step(0.02f);
        }
    }
}
