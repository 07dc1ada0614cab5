using Raylib_cs;

namespace Korvel.Desktop.Tests;

public class WindowPlaceTests
{
    static readonly Rectangle[] Screens = [new(0, 0, 1600, 900), new(1600, -200, 1080, 1920)];

    [Theory]
    [InlineData("", 572, 45)]                   // no saved position: the window opens in the middle of the main monitor
    [InlineData("100 60", 100, 60)]
    [InlineData("100 -20", 100, 27)]            // the window is moved down, so that its title bar is visible
    [InlineData("1650 -100", 1650, -100)]       // the window was on the second monitor
    [InlineData("-150 300", 0, 90)]             // the window was partly outside the monitor, and is moved back onto it
    [InlineData("3000 100", 572, 45)]           // the window was on a monitor that is no longer connected
    [InlineData("here", 572, 45)]
    public void The_window_opens_where_it_was_closed_if_that_place_is_still_visible(string kept, int x, int y)
    {
        var place = WindowPlace.Find(kept, Screens, 0);
        Assert.Equal((x, y), ((int)place.X, (int)place.Y));
        Assert.Equal(x < 1600 ? 810 : 1728, place.Height);      // 90 % of the monitor's height
    }

    [Fact]
    public void The_window_takes_up_the_same_part_of_every_screen()
    {
        Rectangle coarse = new(0, 0, 1920, 1080), fine = new(1920, 0, 3840, 2160), dropped = new(2600, 400, 546, 972);
        var there = WindowPlace.Moved(dropped, coarse.Height, fine);
        Assert.Equal(new Rectangle(2327, 64, 1092, 1944), there);
        var back = WindowPlace.Moved(new(400, 64, there.Size), fine.Height, coarse);
        Assert.Equal(dropped.Size, back.Size);
        Assert.InRange(back.Y, 32, 1080 - 972);
    }
}
