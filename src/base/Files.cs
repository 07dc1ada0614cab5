using System.Runtime.InteropServices;

namespace Korvel;

/// <summary>Files that must never be half there.</summary>
public static class Files
{
    /// <summary>About what a first game needs for its files.</summary>
    const int TrialSize = 64 << 10;

    /// <summary>
    /// Beside the old file, which stays until the new one is complete. On a failure nothing of the new one is left. Only the
    /// owner can read it.
    /// </summary>
    public static void Write(string file, Action<Stream> write)
    {
        string unfinished = file + ".new";
        try
        {
            using (var stream = Create(unfinished))
            {
                write(stream);
                stream.Flush(flushToDisk: true);
            }
            Replace(unfinished, file);
        }
        catch
        {
            Discard(unfinished);
            throw;
        }
    }

    /// <summary>A new file that only its owner can read. A folder that lies there makes room, and so does a link that leads nowhere.</summary>
    public static FileStream Create(string file)
    {
        if (Directory.Exists(file))
            KeepAside(file);
        else if (LeadsNowhere(file) || IsEmpty(file))
            File.Delete(file);
        var options = new FileStreamOptions { Mode = FileMode.Create, Access = FileAccess.Write };
        if (!OperatingSystem.IsWindows())
            options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        return new FileStream(file, options);
    }

    /// <summary>Puts a complete file where the old one is. Windows refuses while a virus scanner or a backup reads that: for moments.</summary>
    /// <param name="isQuick">Does not wait until the disk has it.</param>
    public static void Replace(string complete, string file, bool isQuick = false)
    {
        for (int tries = OperatingSystem.IsWindows() ? 20 : 0; ; tries--)
            try
            {
                File.Move(complete, file, overwrite: true);
                if (!isQuick)
                    FlushFolderOf(file);
                return;
            }
            catch (Exception failure) when (tries > 0 && IsFailure(failure))
            {
                Thread.Sleep(50);
            }
    }

    /// <summary>
    /// A copy under a name that is not in use, before something else takes the place of a file that may still be worth something. A folder
    /// that lies there makes room; a link that leads nowhere holds nothing.
    /// </summary>
    /// <param name="isMoved">The file itself gets the other name, which also works with one that may not be read.</param>
    public static void KeepAside(string file, bool isMoved = false)
    {
        int number = 1;
        while (Path.Exists($"{file}.unread{number}"))
            number++;
        string free = $"{file}.unread{number}";
        if (Directory.Exists(file))
            Directory.Move(file, free);
        else if (File.Exists(file) && !LeadsNowhere(file))
            if (isMoved || IsEmpty(file))
                File.Move(file, free);
            else
                Copy(file, free);
    }

    /// <summary>Whether it is a link to what is not there, or in a circle.</summary>
    public static bool LeadsNowhere(string file)
    {
        try
        {
            return File.Exists(file) && File.ResolveLinkTarget(file, returnFinalTarget: true) is { Exists: false };
        }
        catch (IOException)
        {
            return true;
        }
    }

    /// <summary>
    /// Whether nothing can be read there. Whoever asks first never opens a pipe or a device, which have no length either: the game would wait
    /// for somebody who writes into it.
    /// </summary>
    public static bool IsEmpty(string file) => new FileInfo(file) is { Exists: true, Length: 0 };

    /// <summary>Returns a text, or null without a file. What cannot be opened raises why.</summary>
    public static string? ReadText(string file) => !File.Exists(file) ? null : IsEmpty(file) ? "" : File.ReadAllText(file);

    /// <summary>Deletes what holds nothing, before somebody opens it to write behind what is there.</summary>
    public static void MakeRoom(string file)
    {
        if (IsEmpty(file))
            File.Delete(file);
    }

    static void Copy(string file, string target)
    {
        Write(target, stream =>
        {
            using var old = File.OpenRead(file);
            old.CopyTo(stream);
        });
    }

    /// <summary>Returns what keeps a file of some size from being written into a folder, or null. A folder that is missing is made.</summary>
    public static Exception? FindObstacle(string folder)
    {
        string trial = Path.Combine(folder, Path.GetRandomFileName());
        try
        {
            Directory.CreateDirectory(folder);
            using var file = File.Create(trial);
            file.Write(new byte[TrialSize]);
            file.Flush(flushToDisk: true);
            return null;
        }
        catch (Exception failure) when (IsFailure(failure))
        {
            return failure;
        }
        finally
        {
            Discard(trial);
        }
    }

    /// <summary>
    /// A file is renamed in its folder, which is written to the disk by itself, and later: after a power cut the old file could be back.
    /// Windows offers no such thing.
    /// </summary>
    static void FlushFolderOf(string file)
    {
        if (OperatingSystem.IsWindows())
            return;
        try
        {
            int folder = OpenOnUnix(Path.GetDirectoryName(Path.GetFullPath(file))!, 0);
            if (folder < 0)
                return;
            _ = FlushOnUnix(folder);
            _ = CloseOnUnix(folder);
        }
        catch (DllNotFoundException)
        {
            // A system whose library has another name does it later.
        }
    }

    [DllImport("libc", EntryPoint = "open")]
    static extern int OpenOnUnix(string path, int forReading);

    [DllImport("libc", EntryPoint = "fsync")]
    static extern int FlushOnUnix(int file);

    [DllImport("libc", EntryPoint = "close")]
    static extern int CloseOnUnix(int file);

    /// <summary>A failure of the disk or of a permission, not one of the program.</summary>
    public static bool IsFailure(Exception failure) => failure is IOException or UnauthorizedAccessException;

    /// <summary>What is left of a file that could not be written.</summary>
    public static void Discard(string file)
    {
        try
        {
            File.Delete(file);
        }
        catch (DirectoryNotFoundException)
        {
            // It has gone with its folder.
        }
        catch (Exception failure) when (IsFailure(failure))
        {
            Logs.Log.ErrorSafe($"The unfinished file {file} stays: {failure.Message}");
        }
    }
}
