namespace Korvel.Engine.Tests;

public class EaseTests
{
    [Fact]
    public void Every_ease_goes_from_0_to_1()
    {
        foreach (var ease in Enum.GetValues<Ease>())
        {
            Assert.Equal(0, ease.At(0), 0.002f);
            Assert.Equal(1, ease.At(1), 0.002f);
        }
    }

    [Theory]
    [InlineData(Ease.InCubic, 0.125f)]
    [InlineData(Ease.OutCubic, 0.875f)]
    [InlineData(Ease.InOutCubic, 0.5f)]
    [InlineData(Ease.OutQuad, 0.75f)]
    [InlineData(Ease.InSine, 0.2929f)]
    [InlineData(Ease.OutBack, 1.0877f)]
    [InlineData(Ease.OutBounce, 0.7656f)]
    public void Eases_have_the_right_value_at_half_time(Ease ease, float half) => Assert.Equal(half, ease.At(0.5f), 0.001f);
}
