using Korvel.Engine;

namespace Korvel.Vosk.Core.Tests;

public sealed class WidgetTests : IDisposable
{
    const string Image = "components: [Image]", Small = "rect: {size: [10, 10]}";

    static readonly MemoryContent Content = new()
    {
        ["templates/Canvas.yaml"] = "rect: {}\ncomponents: [Canvas]\n",
        ["templates/Selector.yaml"] = """
            rect: {size: [600, 200]}
            components: [SliderControl]
            children:
            - name: ItemsPanel
              SMALL
              children:
              - name: Background
                SMALL
                children:
                - {name: CircleBackgrounds, SMALL, children: [{name: CircleTemplate, SMALL}]}
                - {name: CircleForegrounds, SMALL, children: [{name: CircleTemplate, SMALL}]}
                - {name: Line, SMALL}
              - name: Items
                SMALL
                children:
                - name: ItemTemplate
                  SMALL
                  children:
                  - {name: ActiveItemImg, SMALL, IMAGE}
                  - {name: InactiveItemImg, SMALL, IMAGE}
            - name: Slider
              SMALL
              components: [{CustomSlider: {Draggable: true, Knob: $Slider/Handle Slide Area/Handle}}]
              children:
              - name: Handle Slide Area
                SMALL
                children:
                - name: Handle
                  SMALL
                  components: [SliderHandle]
                  children: [{name: BehaviourIcon, SMALL, IMAGE}]
            """.Replace("SMALL", Small).Replace("IMAGE", Image),
        ["templates/Box.yaml"] = """
            rect: {size: [100, 100]}
            components:
            - Image: {IsTarget: true}
            - Button
            - CheckBox: {_button: $, _activeImage: $On, _inactiveImage: $Off}
            children:
            - {name: On, SMALL, IMAGE}
            - {name: Off, SMALL, IMAGE}
            """.Replace("SMALL", Small).Replace("IMAGE", Image),
        ["texts/en.txt"] = "Language/en = English\nHello = Hello",
        ["texts/pl.txt"] = "Language/pl = Polski\nHello = Dzień dobry",
        ["templates/Languages.yaml"] = """
            rect: {size: [100, 100]}
            components:
            - Image: {IsTarget: true}
            - Dropdown: {Entry: $List/Entry, Caption: $Caption}
            - ChangeLanguage: {activeItemText: $Active}
            children:
            - {name: Caption, SMALL, components: [Label]}
            - {name: Active, SMALL, components: [Label]}
            - name: List
              rect: {position: [0, -100], size: [100, 80]}
              components: [RowLayout: {Vertical: true}]
              children:
              - name: Entry
                rect: {size: [100, 40]}
                components: [Button, Image: {IsTarget: true}, Label]
            """.Replace("SMALL", Small),
    };

    readonly Host _host;
    readonly Canvas _canvas;

    public WidgetTests()
    {
        ComponentTypes.Add(typeof(Window).Assembly);
        _host = new(new() { Content = Content });
        _canvas = EngineObject.Instantiate(Resources.Load<Canvas>("Canvas")!);
    }

    public void Dispose() => _host.Dispose();

    T New<T>(string path) where T : Component => EngineObject.Instantiate(Resources.Load<T>(path)!, _canvas.Transform);

    void Tap(int x = 540, int y = 960)
    {
        Pointer.Current.Press(new(x, y));
        Pointer.Current.Release(new(x, y));
        _host.Step(0.02f);
    }

    [Fact]
    public void A_check_box_reports_only_taps_and_can_be_locked()
    {
        var box = New<CheckBox>("Box");
        _host.Step(0.02f);
        var reported = new List<bool>();
        box.OnChangeState += reported.Add;
        Assert.True(box.IsChecked && box.IsInteractable);
        Tap();
        Assert.False(box.Transform.Find("On")!.Object.ActiveSelf);
        Assert.True(box.Transform.Find("Off")!.Object.ActiveSelf);
        box.SetState(true);
        box.SetInteractable(false);
        Tap();
        Assert.Equal([false], reported);
        Assert.True(box.IsChecked);
        Assert.Empty(_host.Errors);
    }

    [Fact]
    public void A_selector_can_be_tapped_or_dragged_and_its_handle_slides_to_the_choice()
    {
        var control = New<SliderControl>("Selector");
        control.SetControlStates([11, 22, 33]);
        for (int i = 0; i < 3; i++)
            _host.Step(0.02f);
        var slider = control.Transform.Find("Slider")!.GetComponent<CustomSlider>()!;
        var chosen = new List<uint>();
        control.OnSelectedState += chosen.Add;
        Assert.Equal((3, -1, false, 2f), (control.ItemsCount, control.GetActiveItemIndex(), slider.Handle.IsShowing, slider.Max));

        control.SetActiveItemForState(22);
        control.SetActiveItemForState(99);
        Assert.Equal((1, 1f), (control.GetActiveItemIndex(), slider.Value));      // state 22 has the index 1; the unknown state 99 is ignored
        control.GetItem(2).OnPress(default);
        _host.Step(0.02f);
        Assert.InRange(slider.Value, 1.3f, 1.5f);
        _host.Step(0.1f);
        Assert.Equal(2, slider.Value);

        slider.Handle.HandleIsPressed = true;
        foreach (float value in new[] { 1.51f, 1.5f, 0.5f })
        {
            slider.Value = value;
            _host.Step(0.02f);
        }
        Assert.Equal([33, 22, 11], chosen);
        Assert.Equal(0u, control.GetStateFromButton(new SliderItem()));
        control.SetControlStates([7]);
        _host.Step(0.02f);
        _host.Step(0.02f);
        Assert.Equal((1, 0f), (control.ItemsCount, slider.Max));
        Assert.Empty(_host.Errors);
    }

    [Fact]
    public void Tapping_an_entry_of_the_list_changes_the_language_and_closes_the_list()
    {
        var languages = New<ChangeLanguage>("Languages");
        var list = languages.GetComponent<Dropdown>()!;
        _host.Step(0.02f);
        Assert.Equal((0, false, "English"), (list.Value, list.IsOpen, languages.activeItemText.Text));
        Assert.Equal(["English", "Polski"], list.Options);
        Tap();
        Assert.True(list.IsOpen);
        Tap(40, 40);
        Assert.False(list.IsOpen, "A tap beside the list has not closed it");
        Tap();
        Assert.True(list.IsOpen);
        _host.Step(0.02f);
        var entry = languages.GetComponentsInChildren<Button>()[1];
        var pixel = _canvas.ToScreen(entry.Transform.Position);
        Tap((int)pixel.X, (int)pixel.Y);
        Assert.Equal(("Polski", "Polski", "Dzień dobry"), (list.Caption!.Text, languages.activeItemText.Text, Localization.Translate("Hello")));
        Assert.False(list.IsOpen);
        Assert.Empty(languages.GetComponentsInChildren<Button>());
        Assert.Empty(_host.Errors);
    }
}
