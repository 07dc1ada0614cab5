using Raylib_cs;

namespace Korvel.Desktop.Tests;

public class WindowPlaceTests
{
    static readonly Rectangle[] Screens = [new(0, 0, 1600, 900), new(1600, -200, 1080, 1920)];

    [Theory]
    [InlineData("", 572, 45)]                   // the first start: in the middle of the main one
    [InlineData("100 60", 100, 60)]
    [InlineData("1650 -100", 1650, -100)]       // on the other one
    [InlineData("-150 300", 0, 90)]             // partly past the edge: whole again
    [InlineData("3000 100", 572, 45)]           // that screen has gone
    [InlineData("here", 572, 45)]
    public void Opens_where_it_was_closed_if_that_can_be_seen(string kept, int x, int y)
    {
        var place = WindowPlace.Find(kept, Screens, 0);
        Assert.Equal((x, y), ((int)place.X, (int)place.Y));
        Assert.Equal(x < 1600 ? 810 : 1728, place.Height);      // as large as that screen allows
    }
}
