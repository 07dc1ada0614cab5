namespace Korvel.Desktop.Tests;

public class HiddenArrowTests
{
    /// <summary>Moves the mouse or the finger far beyond the left edge of the window and back. The crosshair has to follow.</summary>
    [Theory]
    [InlineData(true, 0, 12)]           // a mouse that moves slowly
    [InlineData(true, 0, 90)]           // a mouse that moves fast
    [InlineData(true, 2, 12)]           // a mouse whose positions are reported two frames late
    [InlineData(false, 0, 12)]          // a touch screen: the game cannot move the finger back
    public void The_crosshair_follows_a_mouse_or_finger_beyond_the_edge_of_the_window_and_back(bool jumps, int late, int step)
    {
        Vector2 size = new(500, 900), start = new(300, 600), hand = start, arrow = start, told = start;
        var heard = new Queue<Vector2>();
        var hidden = new HiddenArrow();
        hidden.Keep(Vector2.Zero, size);
        for (int frame = 0, there = 600 / step; frame < 2 * there; frame++)
        {
            var movement = new Vector2(frame < there ? -step : step, 0);
            hand += movement;
            arrow = jumps ? arrow + movement : hand;
            heard.Enqueue(arrow);
            if (heard.Count > late)
                told = heard.Dequeue();
            var followed = hidden.Follow(told, to =>
            {
                if (jumps)
                    arrow = to;
                return told = to;
            });
            Assert.InRange(Vector2.Distance(followed, hand), 0, (late + 1) * step);
            Assert.InRange(Vector2.Distance(hidden.PlaceOf(arrow), hand), 0, (late + 1) * step);      // where a click would happen
        }
    }
}
