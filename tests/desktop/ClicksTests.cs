using System.Collections.Concurrent;

namespace Korvel.Desktop.Tests;

public class ClicksTests
{
    /// <summary>
    /// What happens, word by word: "down" and "up" are heard by the system's layer, DOWN and UP seen by the window library, and "|" is a
    /// frame, in which the game hears of what stands in the second line.
    /// </summary>
    [Theory]
    [InlineData("down DOWN | | up UP |", "down | | up")]
    [InlineData("down up | | |", "down | up | ")]                                // over before the frame
    [InlineData("down up down up | | | | |", "down | up | down | up | ")]
    [InlineData("down up down DOWN | | | up UP |", "down | up | down | up")]
    [InlineData("DOWN | down | UP | up | |", "down | | up | | ")]                // the layer is late
    [InlineData("DOWN | UP | down up | | |", "down | up | | | ")]
    [InlineData("down | DOWN | up | UP |", " | down | | up")]                    // the library looked just before
    [InlineData("down | | | up | | |", " | | | | | ")]                           // the system moved the window by it
    [InlineData("DOWN | | UP | | DOWN | UP |", "down | | up | | down | up")]     // no layer
    public void Each_press_is_told_once_and_lasts_a_frame(string happens, string told)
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
        Assert.Equal(told.Split('|').Select(frame => frame.Trim()), frames);
    }

    [Fact]
    public void A_click_counts_where_it_was_and_the_pointer_waits_there()
    {
        var heard = new ConcurrentQueue<ButtonEvent>([new(true, new(10, 20)), new(false, new(11, 20))]);
        var clicks = new Clicks(heard);
        var flown = new Vector2(300, 400);
        Assert.Equal(new ButtonEvent(true, new(10, 20)), clicks.Next(false, flown, out bool isComplete));
        Assert.False(isComplete);
        Assert.Equal(new ButtonEvent(false, new(11, 20)), clicks.Next(false, flown, out isComplete));
        Assert.True(isComplete);
    }
}
