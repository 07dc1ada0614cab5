namespace Korvel.Content.Tests;

public class LicencesTests
{
    [Fact]
    public void Each_package_is_listed_once_with_its_licence_and_one_without_a_licence_is_an_error()
    {
        string root = Directory.CreateTempSubdirectory("vosk").FullName;
        try
        {
            string[] files =
            [
                Write("game/content/own.txt", ""),
                Write("free/lib/net/Free.dll", ""), Write("free/runtimes/free.so", ""),
                Write("open/lib/Open.dll", ""),
            ];
            Write("free/free.nuspec", "<package xmlns='x'><metadata><id>Free</id><version>1.2</version><authors>Ann</authors><license type='expression'>Zlib</license><licenseUrl>https://free</licenseUrl></metadata></package>");
            Write("open/open.nuspec", "<package><metadata><id>Open</id><version>3</version><authors>Bob</authors><copyright>Bob, 2020</copyright><license type='file'>docs/terms.txt</license></metadata></package>");
            Write("open/docs/terms.txt", "Do what you like.");
            Write("open/Third-Party-Notices.txt", "Carl helped.");

            Assert.Equal("Free 1.2\n========\nAnn\nLicence: Zlib, https://free\n\nOpen 3\n======\nBob, 2020\n\nCarl helped.\n\nDo what you like.\n\nZlib\n====\nAll is allowed.\n",
                Licences.Of(files, Path.Combine(root, "game"), "Zlib\n====\nAll is allowed.\n"));
            Assert.Contains("Zlib", Assert.Throws<InvalidDataException>(() => Licences.Of(files, Path.Combine(root, "game"), "")).Message);

            Write("closed/closed.nuspec", "<package><metadata><id>Closed</id><version>4</version><authors>Dan</authors></metadata></package>");
            Assert.Contains("Closed 4", Assert.Throws<InvalidDataException>(() => Licences.Of([Write("closed/Closed.dll", "")], root, "")).Message);
            Assert.Contains("stray.dll", Assert.Throws<InvalidDataException>(() => Licences.Of([Write("stray.dll", "")], Path.Combine(root, "game"), "")).Message);
        }
        finally
        {
            Directory.Delete(root, true);
        }

        string Write(string name, string text)
        {
            string file = Path.Combine(root, name);
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            File.WriteAllText(file, text);
            return file;
        }
    }

    [Fact]
    public void The_font_contains_its_copyright_and_its_licence()
    {
        string text = Licences.OfFont(Engine.Font.File);
        Assert.Contains("Copyright", text);
        Assert.Contains("Open Font License", text);
    }
}
