using System.Text;
using Korvel.Util;

namespace Korvel.Logs;

/// <summary>Keeps every line in a file of the player's folder; only what went wrong is shown in the terminal, too.</summary>
public sealed class LogFile : IDisposable
{
    /// <summary>Bytes. A file that is full gets no more lines, since the first ones say most, and begins anew at the next start.</summary>
    const long Longest = 4 << 20;

    readonly Lock _lock = new();
    readonly StreamWriter? _file;
    readonly Action<string, bool> _terminal = Log.Sink;

    /// <summary>Without a file, since the disk is full or another running game writes there, only the terminal is left.</summary>
    public LogFile(Storage storage)
    {
        try
        {
            var options = new FileStreamOptions { Mode = FileMode.Append, Access = FileAccess.Write, Share = FileShare.Read };
            if (!OperatingSystem.IsWindows())
            {
                options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
                options.Share = FileShare.None;     // "Read" would let a second game write over these lines; other programs read them anyway
            }
            Files.MakeRoom(storage.LogFile);
            var file = new FileStream(storage.LogFile, options);
            if (file.Length >= Longest)
                file.SetLength(0);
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
                // The last lines found no room on the disk.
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
                // The disk is full. The game goes on.
            }
    }
}
