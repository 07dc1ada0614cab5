using System.Text;

namespace Korvel.Logs;

/// <summary>Writes the whole log to a file in the player's folder. The terminal shows only errors.</summary>
public sealed class LogFile : IDisposable
{
    /// <summary>The largest size of the file in bytes. A full file gets no more lines, and is renamed at the next start.</summary>
    const long Longest = 4 << 20;

    readonly Lock _lock = new();
    readonly StreamWriter? _file;
    readonly Action<string, bool> _terminal = Log.Sink;

    /// <summary>If the file cannot be opened, errors still appear in the terminal.</summary>
    public LogFile(Storage storage)
    {
        try
        {
            var options = new FileStreamOptions { Mode = FileMode.Append, Access = FileAccess.Write, Share = FileShare.Read };
            if (!OperatingSystem.IsWindows())
            {
                options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
                options.Share = FileShare.None;     // so that a second running game cannot open the file
            }
            Files.MakeRoom(storage.LogFile);
            var file = new FileStream(storage.LogFile, options);
            if (file.Length >= Longest)
            {
                file.Dispose();
                File.Move(storage.LogFile, storage.LogFile + ".old", overwrite: true);
                file = new FileStream(storage.LogFile, options);
            }
            _file = new StreamWriter(file, new UTF8Encoding(false)) { AutoFlush = true };
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
        }
        Log.Sink = Write;
    }

    public void Dispose()
    {
        Log.Sink = _terminal;
        lock (_lock)
            try
            {
                _file?.Dispose();
            }
            catch (IOException)
            {
                // The disk is full, so the last lines are lost.
            }
    }

    void Write(string line, bool isError)
    {
        if (isError)
            _terminal(line, true);
        lock (_lock)
            try
            {
                if (_file?.BaseStream.Length < Longest)
                    _file.Write(line);
            }
            catch (Exception failure) when (failure is IOException or ObjectDisposedException)
            {
                // The disk is full, or the file is already closed. The game goes on.
            }
    }
}
