namespace Korvel.Engine.Tests;

public class EffectTests
{
    /// <summary>An object from a pool is activated before it is moved. Its effect must not begin at the old position.</summary>
    [Fact]
    public void An_effect_begins_where_its_object_is_moved_in_the_same_frame()
    {
        using var host = new Host();
        var flash = new SceneObject("flash");
        flash.AddComponent<ParticleSystem>().Effect = "flash";
        for (int shot = 1; shot <= 2; shot++)
        {
            flash.SetActive(false);
            flash.SetActive(true);
            flash.Transform.Position = new(shot, 0, 0);
            flash.Transform.Forward = Vector3.UnitX;
            host.Step(0.02f);
            flash.Transform.Position = new(9, 9, 9);
            host.Step(0.02f);
            var effect = host.Store<Effects>().Running[^1];
            Assert.Equal(new(shot, 0, 0), effect.Position);
            Assert.Equal(1, effect.Direction.X, 0.001f);
            Assert.Equal(0.02f, effect.Age, 0.001f);
        }
    }

    [Fact]
    public void An_effect_that_moves_with_its_object_can_be_played_again_after_it_was_stopped()
    {
        using var host = new Host();
        var flash = new SceneObject("flash").AddComponent<ParticleSystem>();
        flash.GoesAlong = true;
        for (int shot = 1; shot <= 2; shot++)
        {
            flash.Play();
            host.Step(0.02f);
            Assert.True(flash.IsPlaying);
            flash.Stop();
            host.Step(0.02f);
            Assert.False(flash.IsPlaying);
        }
    }

    [Fact]
    public void A_looping_effect_that_is_started_twice_can_be_stopped()
    {
        using var host = new Host();
        var fire = new SceneObject("fire");
        fire.SetActive(false);
        var particles = fire.AddComponent<ParticleSystem>();
        particles.Loops = true;
        fire.SetActive(true);
        host.Step(1);
        particles.Play();
        Assert.Single(host.Store<Effects>().Running);
        particles.Stop();
        host.Step(0.1f);
        Assert.Single(host.Store<Effects>().Running);           // its last sprites are still visible
        Assert.False(particles.IsPlaying);
        host.Step(1);
        Assert.Empty(host.Store<Effects>().Running);
    }

    [Theory]
    [InlineData(30)]
    [InlineData(90)]
    [InlineData(400)]
    public void Trails_are_equally_long_at_all_frame_rates(int frameRate)
    {
        using var host = new Host();
        var trail = new SceneObject("Bullet").AddComponent<Trail>();
        for (int i = 0; i < frameRate; i++)
        {
            trail.Transform.Position += new Vector3(10f / frameRate, 0, 0);
            host.Step(1f / frameRate);
        }
        float length = trail[0].Position.X - trail[trail.Count - 1].Position.X;
        Assert.InRange(length, 10 * trail.Seconds * 0.85f, 10 * trail.Seconds * 1.01f);
    }
}
