namespace Korvel.Desktop.Tests;

public class HiddenArrowTests
{
    /// <summary>The hand goes out over the left edge, far on, and all the way back: the aim has to do the same.</summary>
    [Theory]
    [InlineData(true, 0, 12)]           // a mouse: the arrow jumps
    [InlineData(true, 0, 90)]           // a quick one
    [InlineData(true, 2, 12)]           // what it did before the jump is heard after it
    [InlineData(false, 0, 12)]          // a finger on a touch screen: it does not
    public void Follows_the_hand_past_the_edge_and_back(bool jumps, int late, int step)
    {
        Vector2 size = new(500, 900), start = new(300, 600), hand = start, arrow = start, told = start;
        var heard = new Queue<Vector2>();
        var hidden = new HiddenArrow();
        hidden.Keep(Vector2.Zero, size);
        for (int frame = 0, there = 600 / step; frame < 2 * there; frame++)
        {
            var way = new Vector2(frame < there ? -step : step, 0);
            hand += way;
            arrow = jumps ? arrow + way : hand;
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
            Assert.InRange(Vector2.Distance(hidden.PlaceOf(arrow), hand), 0, (late + 1) * step);      // the button may be let go now
        }
    }
}
