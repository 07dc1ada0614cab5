namespace Korvel.Desktop.Tests;

public sealed class DiskCacheTests
{
    [Fact]
    public void Unfinished_files_are_deleted_unless_another_program_still_writes_them()
    {
        string folder = Directory.CreateTempSubdirectory("cache").FullName, unfinished = Path.Combine(folder, "sky.1.x.unfinished");
        var entry = new DiskCache.Entry(folder, "sky", "1");
        using (File.Create(unfinished))
            Keep();
        Assert.True(File.Exists(unfinished));
        Keep();
        Assert.Equal([Path.Combine(folder, "sky.1")], Directory.GetFiles(folder));
        Assert.True(entry.TryRead(static reader => reader.ReadInt32(), out int kept) && kept == 7);

        void Keep() => entry.Keep(7, static (writer, number) => writer.Write(number));
    }
}
