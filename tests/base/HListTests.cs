namespace Korvel.Tests;

public class HListTests
{
    [Theory]
    [InlineData(5)]
    [InlineData(16)]
    [InlineData(17)]
    [InlineData(40)]
    public void An_HList_of_any_length_behaves_like_an_ordinary_list(int count)
    {
        var list = new HList<string>();
        var model = new List<string>();
        for (int i = 0; i < count; i++)
        {
            list.Add("i" + i);
            model.Add("i" + i);
        }
        Assert.Equal(model, list);
        foreach (string item in new[] { "i0", "i3", "i" + (count - 1), "none" })
            Assert.Equal(model.Remove(item), list.Remove(item));
        list.Add("last");
        model.Add("last");
        Assert.Equal(model, list);
        Assert.Equal(model.IndexOf("last"), list.IndexOf("last"));

        var rest = new string[model.Count - 2];
        list.CopyTo(rest, 2);
        Assert.Equal(model.Skip(2), rest);
        Assert.Throws<ArgumentException>(() => list.CopyTo(new string[1], 0));
        list.Clear();
        Assert.Empty(list);
        list.Add("again");
        Assert.Equal("again", Assert.Single(list));
    }

    [Fact]
    public void Changing_a_copy_of_a_short_HList_leaves_the_original_unchanged()
    {
        var list = new HList<int>([1, 2]);
        var copy = list;
        copy.Add(3);
        copy[0] = 9;
        Assert.Equal([1, 2], list);
        Assert.Equal([9, 2, 3], copy);
        Assert.Contains("Too large idx 16", Assert.Throws<Exception>(() => list[16]).Message);
    }
}
