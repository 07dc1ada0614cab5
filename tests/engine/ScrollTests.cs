/*
 * Drives a window with two pages, a scrolling list and a button through simulated pointer input,
 * and checks which of them reacts. The tests load the same template, Window, into a host with a
 * screen of 1080 by 1920 and step it frame by frame. Input is given through Pointer.Current before
 * a step, and results are read from the ScrollView and PageView after it.
 */
namespace Korvel.Engine.Tests;

public class ScrollTests
{
    /// <summary>
    /// The content is 1000 high in a list of 300, so the list can scroll by 700. Press lies 150
    /// below the top of the content, which is the middle of the unscrolled list and of the screen,
    /// where the drags begin.
    /// </summary>
    const string Window = """
        rect: {anchor: [0, 0, 1, 1], size: [0, 0]}
        components: [Canvas, TouchArea, {PageView: {Content: $Pages}}]
        children:
        - name: Pages
          rect: {anchor: [0, 0, 1, 1], size: [0, 0]}
          children:
          - name: First
            rect: {anchor: [0, 0, 1, 1], size: [0, 0]}
            children:
            - name: List
              rect: {size: [400, 300]}
              components: [TouchArea, Mask, {ScrollView: {Content: $Pages/First/List/All}}]
              children:
              - name: All
                rect: {anchor: [0, 1, 1, 1], pivot: [0.5, 1], size: [0, 1000]}
                children:
                - {name: Press, rect: {anchor: [0.5, 1], position: [0, -150], size: [100, 50]}, components: [TouchArea, Button]}
          - {name: Second, rect: {anchor: [0, 0, 1, 1], size: [0, 0]}}
        """;

    [Fact]
    public void Dragging_moves_the_list_or_the_pages_without_tapping_a_button()
    {
        using var host = new Host(new() { Content = new MemoryContent { ["templates/W.yaml"] = Window }, ScreenSize = new(1080, 1920) });
        var window = EngineObject.Instantiate(Resources.Load<Canvas>("W")!);
        var (list, pages) = (window.GetComponentInChildren<ScrollView>()!, window.GetComponent<PageView>()!);
        int clicks = 0;
        window.GetComponentInChildren<Button>()!.Clicked.Add(() => clicks++);
        host.Step(0.02f);

        void Drag(Vector2 distance)
        {
            var at = new Vector2(540, 960);
            Pointer.Current.Press(at);
            // Moves a tenth of the distance per frame: a drag of 200 becomes ten moves of 20.
            for (int i = 1; i <= 10; i++)
            {
                Pointer.Current.Move(at + distance * i / 10);
                host.Step(0.02f);
            }
            // The pointer rests for five frames, so the release does not directly follow a
            // movement.
            for (int i = 0; i < 5; i++)
                host.Step(0.02f);
            Pointer.Current.Release(at + distance);
            host.Step(0.02f);
        }

        Drag(new(5, 0));                            // such a short drag counts as a tap, because fingers always move a little
        Assert.Equal(1, clicks);
        Drag(new(0, 200));
        // An upward drag increases Offset. The click count stays at 1 although the press began on
        // the button, since the drag has taken the gesture over.
        Assert.InRange(list.Offset, 150, 700);
        Assert.Equal((1, 0), (clicks, pages.Page));
        // 1500 is more than the list can scroll, so the 100 frames give it time to settle at its
        // end, 1000 - 300 = 700.
        Drag(new(0, 1500));
        for (int i = 0; i < 100; i++)
            host.Step(0.02f);
        Assert.Equal(700, list.Offset, 1f);
        // A sideways drag that starts over the list goes to the pages instead and leads to page 1.
        Drag(new(-500, 0));
        Assert.Equal((1, 1), (clicks, pages.Page));
        Assert.Empty(host.Errors);
    }

    [Fact]
    public void The_first_page_appears_at_once_and_later_ones_slide_in()
    {
        using var host = new Host(new() { Content = new MemoryContent { ["templates/W.yaml"] = Window }, ScreenSize = new(1080, 1920) });
        var pages = EngineObject.Instantiate(Resources.Load<Canvas>("W")!).GetComponent<PageView>()!;
        // This call comes before the first step, so the page has to be in place after a single
        // frame.
        pages.GoTo(1);
        host.Step(0.02f);
        Assert.Equal(0, ((RectTransform)pages.Content!.GetChild(1)).AnchoredPosition.X);
        pages.GoTo(0);
        host.Step(0.02f);
        Assert.NotEqual(0, ((RectTransform)pages.Content!.GetChild(0)).AnchoredPosition.X);         // the page is still sliding
    }

    [Fact]
    public void The_mouse_wheel_scrolls_the_list_under_the_pointer_up_to_its_ends()
    {
        using var host = new Host(new() { Content = new MemoryContent { ["templates/W.yaml"] = Window }, ScreenSize = new(1080, 1920) });
        var list = EngineObject.Instantiate(Resources.Load<Canvas>("W")!).GetComponentInChildren<ScrollView>()!;
        host.Step(0.02f);

        // Gives the list 60 frames, or 1.2 s, to come to rest. Offset is kept between calls, so
        // the results add up.
        float Turn(Vector2 at, float steps)
        {
            Pointer.Current.Move(at);
            Pointer.Current.Turn(steps);
            for (int i = 0; i < 60; i++)
                host.Step(0.02f);
            return list.Offset;
        }

        Assert.Equal(0, Turn(new(540, 100), 2));    // the pointer is not over the list
        float one = Turn(new(540, 960), 1);
        Assert.InRange(one, 50, 300);
        // One step and then two more make three. This holds while three steps fit into the 700
        // that the list can scroll.
        Assert.Equal(3 * one, Turn(new(540, 960), 2), 1f);
        Assert.Equal(list.Longest, Turn(new(540, 960), 50), 1f);
        Assert.Equal(0, Turn(new(540, 960), -50), 1f);
    }
}
