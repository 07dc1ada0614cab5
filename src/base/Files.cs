using System.Runtime.InteropServices;

namespace Korvel;

/// <summary>Writes files completely or not at all, even if the game crashes or the power fails.</summary>
public static class Files
{
    /// <summary>Size in bytes of the test file that FindObstacle writes.</summary>
    const int TrialSize = 64 << 10;

    /// <summary>Error codes of "fsync" on file systems that do not support it, such as some network drives.</summary>
    static readonly int[] CannotFlush = [22, 45, 95];       // EINVAL, and ENOTSUP on macOS and Linux

    /// <summary>Writes a file that only its owner can read. The old file stays until the new one is complete.</summary>
    public static void Write(string file, Action<Stream> write)
    {
        string unfinished = file + ".new";
        try
        {
            using (var stream = Create(unfinished))
            {
                write(stream);
                FlushToDisk(stream);
            }
            Replace(unfinished, file);
        }
        catch
        {
            Discard(unfinished);
            throw;
        }
    }

    /// <summary>Creates a file that only its owner can read.</summary>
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

    /// <summary>Moves a file to another path, and overwrites an older file there. If this fails on Windows, tries again for up to one second.</summary>
    /// <param name="isQuick">True to return before the disk has stored the change.</param>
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

    /// <summary>Copies a file to "FILE.unread1", or to the next free number, so that the file can be replaced.</summary>
    /// <param name="isMoved">True to rename the file instead of copying it. This also works for a file that the game cannot read.</param>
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

    /// <summary>Whether this is a link to a file that does not exist, or a link that leads back to itself.</summary>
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

    /// <summary>Whether the length of a file is 0. If so, do not open the file: it may be a pipe, and reading it can freeze the game.</summary>
    public static bool IsEmpty(string file) => new FileInfo(file) is { Exists: true, Length: 0 };

    /// <summary>Returns the text of a file, or null if there is no file. Throws if the file cannot be opened.</summary>
    public static string? ReadText(string file)
    {
        if (!File.Exists(file))
            return null;
        return IsEmpty(file) ? "" : File.ReadAllText(file);
    }

    /// <summary>Deletes a file of length 0, because it may be a pipe. Writing to a pipe can freeze the game.</summary>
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

    /// <summary>Creates a folder if it is missing, and writes a test file into it. Returns the error, or null if it worked.</summary>
    public static Exception? FindObstacle(string folder)
    {
        string trial = Path.Combine(folder, Path.GetRandomFileName());
        try
        {
            Directory.CreateDirectory(folder);
            using var file = File.Create(trial);
            file.Write(new byte[TrialSize]);
            FlushToDisk(file);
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

    /// <summary>Waits until the disk has stored a file. Throws if the disk fails, which FileStream hides on Linux and macOS.</summary>
    /// <param name="isQuick">True to return earlier, if the disk allows that.</param>
    public static void FlushToDisk(FileStream file, bool isQuick = false)
    {
        file.Flush();
        if (!OperatingSystem.IsWindows())
        {
            int descriptor = (int)file.SafeFileHandle.DangerousGetHandle();
            if (!isQuick)
                ThrowIfFailed(FlushOnUnix(descriptor));
            // Some network drives store a file only when it is closed. Closing a duplicate reports their errors.
            int duplicate = DuplicateOnUnix(descriptor);
            if (duplicate >= 0)
                ThrowIfFailed(CloseOnUnix(duplicate));
        }
        if (!isQuick && !OperatingSystem.IsLinux())
            file.Flush(flushToDisk: true);      // on macOS, "fsync" does not wait for the disk's own cache

        void ThrowIfFailed(int result)
        {
            int error = Marshal.GetLastPInvokeError();
            if (result != 0 && !CannotFlush.Contains(error))
                throw new IOException($"The disk could not store {file.Name}: {Marshal.GetPInvokeErrorMessage(error)}", error);
        }
    }

    /// <summary>Waits until the disk has stored that a file was renamed. Until then, a power failure could bring back the old file.</summary>
    static void FlushFolderOf(string file)
    {
        if (OperatingSystem.IsWindows())
            return;
        int folder = OpenOnUnix(Path.GetDirectoryName(Path.GetFullPath(file))!, 0);
        if (folder < 0)
            return;
        _ = FlushOnUnix(folder);
        _ = CloseOnUnix(folder);
    }

    [DllImport("libc", EntryPoint = "open")]
    static extern int OpenOnUnix(string path, int forReading);

    [DllImport("libc", EntryPoint = "fsync", SetLastError = true)]
    static extern int FlushOnUnix(int file);

    [DllImport("libc", EntryPoint = "dup")]
    static extern int DuplicateOnUnix(int file);

    [DllImport("libc", EntryPoint = "close", SetLastError = true)]
    static extern int CloseOnUnix(int file);

    /// <summary>Whether the disk or a missing permission caused the error, and not a fault of the program.</summary>
    public static bool IsFailure(Exception failure) => failure is IOException or UnauthorizedAccessException;

    /// <summary>Deletes an unfinished file. Logs an error if that fails, but does not throw.</summary>
    public static void Discard(string file)
    {
        try
        {
            File.Delete(file);
        }
        catch (DirectoryNotFoundException)
        {
            // Without the folder, there is no file to delete.
        }
        catch (Exception failure) when (IsFailure(failure))
        {
            Logs.Log.ErrorSafe($"The unfinished file {file} cannot be deleted: {failure.Message}");
        }
    }
}
