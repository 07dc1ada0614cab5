using System.Diagnostics;
using System.Text;
using Korvel.Logs;
using Korvel.Util;

namespace Korvel.Tests;

public sealed class StorageTests : IDisposable
{
    readonly string _root = Path.Combine(Path.GetTempPath(), "storage-" + Guid.NewGuid().ToString("n"));

    public void Dispose()
    {
        if (Directory.Exists(_root))
            Directory.Delete(_root, recursive: true);
    }

    [Fact]
    public void Preferences_are_saved_and_only_their_owner_can_read_them()
    {
        var first = new Storage(_root);
        first.Preferences.SetFloat("volume", 0.1f);
        first.Preferences.SetString("name", "Ü \"quoted\"\n");
        first.Preferences.SetInt("gone", 1);
        first.Preferences.Delete("gone");
        first.Preferences.Flush();
        string id = first.InstallationId;

        var second = new Storage(_root);
        Assert.Equal(0.1f, second.Preferences.GetFloat("volume"));
        Assert.Equal("Ü \"quoted\"\n", second.Preferences.GetString("name"));
        Assert.False(second.Preferences.Has("gone"));
        Assert.Equal(7, second.Preferences.GetInt("name", 7));
        Assert.Equal(id, second.InstallationId);
        Assert.NotEqual(id, new Storage(_root + "/other").InstallationId);
        if (!OperatingSystem.IsWindows())
        {
            const UnixFileMode others = (UnixFileMode)0b000_111_111;
            foreach (string path in (string[])[_root, second.DataFolder, .. Directory.GetFiles(_root)])
                Assert.Equal(default, File.GetUnixFileMode(path) & others);
        }
    }

    [Theory]
    [InlineData("")]
    [InlineData("{\"a\": ")]
    [InlineData("[1]")]
    [InlineData("{\"a\": \"\\ud800\"}")]        // not valid Unicode
    public void Damaged_preferences_are_replaced_without_losing_the_installation_id(string text)
    {
        string file = Path.Combine(_root, "preferences.json"), id = new Storage(_root).InstallationId;
        File.WriteAllText(file, text);
        var storage = new Storage(_root);
        Assert.Equal("", storage.Preferences.GetString("a"));
        storage.Preferences.SetString("a", "b");
        storage.Preferences.Flush();
        Assert.Equal(text, File.ReadAllText(file + ".unread1"));
        Assert.Equal(("b", id), (new Storage(_root).Preferences.GetString("a"), new Storage(_root).InstallationId));

        // If the file "installation" is damaged, the game takes the installation id from the preferences.
        storage.KeepInstallationId();
        storage.Preferences.Flush();
        string idFile = Path.Combine(storage.DataFolder, "installation"), damaged = id.Replace(id[0], 'x') + " 1";
        File.WriteAllText(idFile, damaged);
        Assert.Equal(id, new Storage(_root).InstallationId);
        Assert.Equal(damaged, File.ReadAllText(idFile + ".unread1"));
    }

    [Fact]
    public void A_preference_of_the_wrong_type_does_not_reset_the_others()
    {
        Directory.CreateDirectory(_root);
        File.WriteAllText(Path.Combine(_root, "preferences.json"), """{"list": [1], "nothing": null, "switch": true, "volume": 0.5, "name": "x"}""");
        var preferences = new Storage(_root).Preferences;
        Assert.Equal((0.5f, "x"), (preferences.GetFloat("volume"), preferences.GetString("name")));
        Assert.DoesNotContain(new[] { "list", "nothing", "switch" }, preferences.Has);
    }

    [Theory]
    [InlineData("/nowhere/at/all")]
    [InlineData("preferences.json")]          // a link to itself
    public void Preferences_are_saved_even_if_their_file_is_a_broken_link(string target)
    {
        if (OperatingSystem.IsWindows())
            return;
        Directory.CreateDirectory(_root);
        File.CreateSymbolicLink(Path.Combine(_root, "preferences.json"), target);
        var storage = new Storage(_root);
        storage.Preferences.SetInt("a", 1);
        storage.Preferences.Flush();
        Assert.Equal(1, new Storage(_root).Preferences.GetInt("a"));
    }

    /// <summary>The folder disappears, for example, if its disk is unplugged while the game runs.</summary>
    [Fact]
    public void A_folder_that_has_disappeared_is_not_created_again_but_used_as_soon_as_it_is_back()
    {
        var storage = new Storage(_root);
        string id = storage.InstallationId, folder = storage.DataFolder;
        Directory.Delete(_root, recursive: true);
        Directory.CreateDirectory(_root);                   // an unplugged disk leaves an empty folder where it was mounted
        storage.Preferences.SetInt("a", 1);
        storage.Preferences.Flush();
        Assert.Throws<DirectoryNotFoundException>(storage.KeepInstallationId);
        Assert.Empty(Directory.GetFileSystemEntries(_root));
        Directory.CreateDirectory(folder);
        storage.KeepInstallationId();
        storage.Preferences.Flush();
        var next = new Storage(_root);
        Assert.Equal((id, 1), (next.InstallationId, next.Preferences.GetInt("a")));
    }

    [Fact]
    public void Only_one_of_two_running_games_writes_to_the_folder()
    {
        Storage first = new(_root), second = new(_root);
        if (!OperatingSystem.IsWindows())
            File.CreateSymbolicLink(Path.Combine(first.DataFolder, "running"), "running");     // the lock file is a broken link, which the game has to replace
        Assert.True(first.TryClaim() && first.TryClaim());
        Assert.False(second.TryClaim());
        second.Preferences.SetInt("a", 1);
        second.Preferences.Flush();
        Assert.False(File.Exists(Path.Combine(_root, "preferences.json")));
        first.Release();
        Assert.True(new Storage(_root).TryClaim());
    }

    [Fact]
    public void The_phrase_for_saved_games_is_kept_and_no_other_phrase_decrypts_them()
    {
        Storage.Current = new Storage(_root);
        string phrase = AESSekret.Resolve();
        Assert.Equal(32, phrase.Length);
        Storage.Current.Preferences.Flush();
        Storage.Current = new Storage(_root);
        Assert.Equal(phrase, AESSekret.Resolve());

        byte[] plain = Encoding.UTF8.GetBytes("twenty bytes of text");
        var secret = new MemoryStream();
        Assert.Equal(plain.Length, AES.Encrypt(new MemoryStream(plain), secret, phrase));
        Assert.Equal(32, secret.ToArray().Length);
        Assert.Equal([.. plain, .. new byte[12]], Decipher(phrase));
        Assert.NotEqual(plain, Decipher(phrase + "x")[..20]);

        byte[] Decipher(string with)
        {
            var result = new MemoryStream();
            AES.Decrypt(new MemoryStream(secret.ToArray()), result, with);
            return result.ToArray();
        }
    }

    [Fact]
    public void The_log_reports_errors_to_its_hook_and_remembers_only_the_newest_lines()
    {
        var errors = new List<string>();
        Log.OnError = errors.Add;
        Log.Info("fine");
        Log.Error(null);
        Log.ErrorSafe("quiet");
        Log.OnError = null;
        Assert.EndsWith(" Null\n", Assert.Single(errors));
        Assert.Contains("fine", Log.history.ToString());
        string line = new('x', 100_000);
        for (int i = 0; i < 40; i++)
            Log.MakeMsgAndAddToHistory(line);
        Assert.InRange(Log.history.Length, 1 << 20, 1 << 21);
    }

    [Fact]
    public void The_log_goes_to_a_file_and_only_errors_to_the_terminal()
    {
        var (before, shown) = (Log.Sink, new List<string>());
        Action<string, bool> terminal = (line, isError) => shown.Add($"{isError}: {line.Split(' ')[^1]}");
        Log.Sink = terminal;
        try
        {
            var storage = new Storage(_root);
            if (!OperatingSystem.IsWindows())       // a pipe in place of the log file: opening it would freeze the game
                Process.Start("mkfifo", [storage.LogFile]).WaitForExit();
            using (new LogFile(storage))
            {
                Log.InfoSafe("info");
                var first = Log.Sink;
                Log.Sink = terminal;
                using (new LogFile(storage))        // the log file is already in use, so this error goes only to the terminal
                    Log.ErrorSafe("error");
                Log.Sink = first;
                Log.InfoSafe("more");
            }
            Assert.Equal(["True: error\n"], shown);
            Assert.Equal(["info", "more"], File.ReadLines(storage.LogFile).Select(line => line.Split(' ')[^1]));

            File.AppendAllText(storage.LogFile, new string('x', 4 << 20));
            using (new LogFile(storage))
                Log.InfoSafe("later");
            Assert.Equal((1, 3), (File.ReadLines(storage.LogFile).Count(), File.ReadLines(storage.LogFile + ".old").Count()));
        }
        finally
        {
            Log.Sink = before;
        }
    }
}
