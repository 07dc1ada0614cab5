using System.Collections.Concurrent;

namespace Korvel.Desktop.Tests;

public class ClicksTests
{
    /// <param name="happens">What the operating system ("down", "up") and raylib ("DOWN", "UP") report. "|" ends a frame.</param>
    /// <param name="expected">What the game gets in each frame.</param>
    [Theory]
    [InlineData("down DOWN | | up UP |", "down | | up")]
    [InlineData("down up | | |", "down | up | ")]                                // a click that is shorter than a frame
    [InlineData("down up down up | | | | |", "down | up | down | up | ")]
    [InlineData("down up down DOWN | | | up UP |", "down | up | down | up")]
    [InlineData("DOWN | down | UP | up | |", "down | | up | | ")]                // raylib (in capitals) reports the click one frame earlier than the operating system
    [InlineData("DOWN | UP | down up | | |", "down | up | | | ")]
    [InlineData("down | DOWN | up | UP |", " | down | | up")]                    // raylib (in capitals) reports the click one frame later than the operating system
    [InlineData("down | | | up | | |", " | | | | | ")]                           // a click on the window's title bar, which raylib does not report
    [InlineData("DOWN | | UP | | DOWN | UP |", "down | | up | | down | up")]     // two clicks that only raylib (in capitals) reports
    public void Each_click_is_reported_once_and_lasts_at_least_a_frame(string happens, string expected)
    {
        var heard = new ConcurrentQueue<ButtonEvent>();
        var clicks = new Clicks(heard);
        bool isDown = false;
        var frames = new List<string>();
        foreach (string word in happens.Split(' '))
            if (word == "|")
                frames.Add(clicks.Next(isDown, default, out _) is { } change ? change.IsDown ? "down" : "up" : "");
            else if (word is "DOWN" or "UP")
                isDown = word == "DOWN";
            else
                heard.Enqueue(new(word == "down", default));
        Assert.Equal(expected.Split('|').Select(frame => frame.Trim()), frames);
    }

    [Fact]
    public void A_short_click_counts_where_it_happened_although_the_pointer_has_moved_on()
    {
        var heard = new ConcurrentQueue<ButtonEvent>([new(true, new(10, 20)), new(false, new(11, 20))]);
        var clicks = new Clicks(heard);
        var newPosition = new Vector2(300, 400);
        Assert.Equal(new ButtonEvent(true, new(10, 20)), clicks.Next(false, newPosition, out bool isComplete));
        Assert.False(isComplete);
        Assert.Equal(new ButtonEvent(false, new(11, 20)), clicks.Next(false, newPosition, out isComplete));
        Assert.True(isComplete);
    }
}
