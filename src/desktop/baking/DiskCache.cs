// Keeps on disk what takes long to create, such as baked light. The name of a file contains a hash of everything that the file was made from.
using System.Diagnostics.CodeAnalysis;
using System.IO.Compression;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using System.Text;
using Korvel.Engine.Shapes;
using Korvel.Logs;

namespace Korvel.Desktop;

static class DiskCache
{
    /// <summary>Must be increased when new code would write different files for the same content. Old files are then ignored.</summary>
    const int Version = 3;

    const string Unfinished = ".unfinished";

    /// <summary>True if the log already says that the cache cannot be written.</summary>
    static bool _isReported;

    /// <summary>Loads something from the cache. If it is missing there, makes and saves it.</summary>
    /// <param name="name">The first part of the file name; a hash is added to it. Older files with the same first part are deleted.</param>
    /// <param name="inputs">Everything that the result depends on. An entry that begins with "@" is the path of a content file.</param>
    public static T Get<T>(string name, IEnumerable<string> inputs, Func<BinaryReader, T> read, Func<T> make, Action<BinaryWriter, T> write) =>
        Find(name, inputs).Get(read, make, write);

    /// <summary>Returns an entry of the cache, whose file may not exist yet. Must be called on the game's thread.</summary>
    public static Entry Find(string name, IEnumerable<string> inputs) => new(Storage.Current.CacheFolder, name, KeyOf(inputs));

    public sealed class Entry(string folder, string name, string key)
    {
        readonly string _file = Path.Combine(folder, $"{name}.{key}");

        public T Get<T>(Func<BinaryReader, T> read, Func<T> make, Action<BinaryWriter, T> write)
        {
            if (TryRead(read, out var kept))
                return kept;
            var made = make();
            Keep(made, write);
            return made;
        }

        public bool TryRead<T>(Func<BinaryReader, T> read, [MaybeNullWhen(false)] out T kept)
        {
            try
            {
                if (File.Exists(_file) && !Files.IsEmpty(_file))
                {
                    byte[] bytes = File.ReadAllBytes(_file);
                    if (bytes.Length < 4 || BitConverter.ToUInt32(bytes, bytes.Length - 4) != Crc32.Compute(bytes.AsSpan(0, bytes.Length - 4)))
                        throw new FormatException("its checksum does not match");
                    using var reader = new BinaryReader(new ZLibStream(new MemoryStream(bytes, 0, bytes.Length - 4), CompressionMode.Decompress));
                    kept = read(reader);
                    return true;
                }
            }
            catch (Exception damage) when (Files.IsFailure(damage) || damage is ArgumentException or FormatException or OverflowException)
            {
                Log.InfoSafe($"The file \"{name}\" of the cache cannot be read and is created again: {damage.Message}");
            }
            kept = default;
            return false;
        }

        public void Keep<T>(T made, Action<BinaryWriter, T> write)
        {
            // The game may be running twice, so each copy writes a file of its own.
            string unfinished = $"{_file}.{Path.GetRandomFileName()}{Unfinished}";
            try
            {
                foreach (string old in Directory.EnumerateFiles(folder, name + ".*"))
                    if (!old.EndsWith(Unfinished, StringComparison.Ordinal) || IsAbandoned(old))
                        File.Delete(old);
                var whole = new MemoryStream();
                using (var writer = new BinaryWriter(new ZLibStream(whole, CompressionLevel.Fastest, leaveOpen: true)))
                    write(writer, made);
                using (var file = File.Create(unfinished))
                {
                    file.Write(whole.GetBuffer(), 0, (int)whole.Length);
                    file.Write(BitConverter.GetBytes(Crc32.Compute(whole.GetBuffer().AsSpan(0, (int)whole.Length))));
                    file.Flush(flushToDisk: true);
                }
                Files.Replace(unfinished, _file, isQuick: true);
            }
            catch (Exception failure) when (Files.IsFailure(failure))
            {
                if (!Interlocked.Exchange(ref _isReported, true))
                    Log.InfoSafe($"The cache in {folder} cannot be written, so every start takes as long as the first: {failure.Message}");
                Files.Discard(unfinished);
            }
        }

        /// <summary>Whether the game that began to write this file is no longer running.</summary>
        static bool IsAbandoned(string unfinished)
        {
            try
            {
                using var file = File.Open(unfinished, FileMode.Open, FileAccess.Write, FileShare.None);
                return true;
            }
            catch (Exception failure) when (Files.IsFailure(failure))
            {
                return false;
            }
        }
    }

    static string KeyOf(IEnumerable<string> inputs)
    {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        hash.AppendData([Version]);
        foreach (string input in inputs)
        {
            hash.AppendData(input is ['@', .. var path] ? HashOf(path) : Encoding.UTF8.GetBytes(input));
            hash.AppendData([0]);
        }
        return Convert.ToHexStringLower(hash.GetHashAndReset().AsSpan(0, 10));
    }

    /// <summary>Returns the hash of a content file, which is calculated only once.</summary>
    static byte[] HashOf(string path)
    {
        var known = Host.Current.Store<Hashes>().OfFiles;
        if (!known.TryGetValue(path, out var hash))
            known[path] = hash = SHA256.HashData(Resources.Content.Read(path));
        return hash;
    }

    sealed class Hashes
    {
        public readonly Dictionary<string, byte[]> OfFiles = [];
    }

    public static IEnumerable<string> ShapeTables => [.. Table("shapes"), .. Table("colors"), .. Table("daylight")];

    /// <summary>Returns all files of a content table, in the form that <see cref="Find"/> expects.</summary>
    public static IEnumerable<string> Table(string name) => Tables.Files(name).Select(file => "@" + file);

    public static void WriteArray<T>(this BinaryWriter writer, T[] values) where T : unmanaged
    {
        writer.Write(values.Length);
        writer.Write(MemoryMarshal.AsBytes(values.AsSpan()));
    }

    public static T[] ReadArray<T>(this BinaryReader reader) where T : unmanaged
    {
        int count = reader.ReadInt32();
        var values = new T[count];
        reader.BaseStream.ReadExactly(MemoryMarshal.AsBytes(values.AsSpan()));
        return values;
    }
}
