// Reads and writes saved games, which are encrypted and have a checksum. The old file stays until the new one is complete.
using System.Buffers.Binary;
using Korvel.Logs;
using Korvel.Util;
using sheaf;

namespace Korvel.MetaData;

public enum PersistCode
{
    OK = 0,
    DATA_ERR = 1,
    IO_ERR = 2,
    IO_ERR_DISK_FULL = 3,
    NO_FILE = 4,
    NOT_READY = 5,
    NO_SECRET = 6,
}

/// <param name="Bytes">Length of the record that was written or read; 0 if that failed.</param>
public readonly record struct PersistError(PersistCode Code, string? Descr = null, long Bytes = 0)
{
    public bool IsOk => Code == PersistCode.OK;

    /// <summary>True if the file could be read, but its checksum is wrong.</summary>
    public bool IsDamaged => IsOk && Descr != null;

    /// <summary>True if the file contains fields that this version of the game does not know.</summary>
    public bool HasUnknown { get; init; }

    public static implicit operator int(PersistError error) => (int)error.Code;

    public override string ToString() => IsOk ? $"{Code}, {Bytes} bytes" : $"{Code}({Descr})";
}

public static class SekretDataPersister
{
    const int CipherBlock = 16, ChecksumSize = 4;

    static readonly Lock _saveLock = new();

    /// <param name="isQuick">True to return before the disk has stored the file. A power failure in the next seconds could then lose it.</param>
    public static PersistError SaveToFile<M>(M data, string filePath, string sekret, bool isQuick = false) where M : IMetaStruct, new()
    {
        var result = DoSaveToFile(data, filePath, filePath + ".new", sekret, isQuick);
        Log.Info($"Saved to file: {filePath}, {result}");
        return result;
    }

    public static PersistError DoSaveToFile<M>(M data, string filePath, string filePathTMP, string sekret, bool isQuick = false) where M : IMetaStruct, new()
    {
        if (string.IsNullOrEmpty(sekret))
            return new(PersistCode.NO_SECRET, "Sekret is empty");
        lock (_saveLock)
        {
            var writer = new MsgPackDataWriter();
            try
            {
                MetaIO.Write(data, writer, MetaSyncOpts.NONE);
            }
            catch (Exception failure)
            {
                return new(PersistCode.DATA_ERR, "Data write error: " + failure);
            }
            try
            {
                Directory.CreateDirectory(Path.GetDirectoryName(filePath)!);
                Directory.CreateDirectory(Path.GetDirectoryName(filePathTMP)!);
                if (writer.Length == 0)
                    return new(PersistCode.DATA_ERR, "Data error: empty data");
                var plain = new byte[writer.Length + ChecksumSize];
                writer.Written.CopyTo(plain);
                BinaryPrimitives.WriteUInt32LittleEndian(plain.AsSpan(writer.Length), Crc32.Compute(writer.Written));
                var cipher = new MemoryStream();
                AES.Encrypt(new MemoryStream(plain), cipher, sekret);
                using (var file = Create(filePathTMP))
                {
                    file.Write(cipher.ToArray());
                    Files.FlushToDisk(file, isQuick);
                }
                Files.Replace(filePathTMP, filePath, isQuick);
                return new(PersistCode.OK, null, writer.Length);
            }
            catch (Exception failure)
            {
                Files.Discard(filePathTMP);
                return new(failure.IsStorageFullException() ? PersistCode.IO_ERR_DISK_FULL : PersistCode.IO_ERR,
                    "IO write error: " + failure.Message);
            }
        }
    }

    /// <summary>Reads a file into the given record. Fields that are missing in the file get their defaults.</summary>
    public static PersistError LoadFromFile<M>(M data, string filePath, string sekret, Func<uint, IMetaStruct?> metaFactory)
        where M : class, IMetaStruct, new()
    {
        var result = DoLoad(data, filePath, sekret, metaFactory);
        Log.Info($"Loading from file: {filePath}({result})");
        return result;
    }

    static PersistError DoLoad<M>(M data, string filePath, string sekret, Func<uint, IMetaStruct?> metaFactory)
        where M : class, IMetaStruct, new()
    {
        var plain = new MemoryStream();
        try
        {
            if (!File.Exists(filePath))
                return new(PersistCode.NO_FILE);
            if (Files.IsEmpty(filePath))
                return new(PersistCode.DATA_ERR, "The file is empty");
            if (string.IsNullOrEmpty(sekret))
                return new(PersistCode.NO_SECRET, "Sekret is empty");
            AES.Decrypt(Open(filePath), plain, sekret);
        }
        catch (Exception failure)
        {
            return new(PersistCode.IO_ERR, failure.Message);
        }
        try
        {
            byte[] bytes = plain.ToArray();
            var reader = new MsgPackDataReader(bytes);
            MetaIO.Read(ref data, metaFactory, reader, MetaSyncOpts.NONE);
            var record = bytes.AsSpan(0, reader.Position);
            var rest = bytes.AsSpan(reader.Position);
            // Only a checksum, and zeros that fill the last block, can follow the record.
            if (rest.Length >= CipherBlock + ChecksumSize)
                return new(PersistCode.DATA_ERR, $"The record ends after {record.Length} of {bytes.Length} bytes");
            return new(PersistCode.OK, IsSound(record, rest) ? null : "The checksum does not match", record.Length) { HasUnknown = reader.HasSkipped };
        }
        catch (Exception failure)
        {
            return new(PersistCode.DATA_ERR, "MsgPackDataReader read error: " + failure);
        }
    }

    /// <summary>Whether the checksum after the record is correct. Also true for old saved games, which have only zeros there.</summary>
    static bool IsSound(ReadOnlySpan<byte> record, ReadOnlySpan<byte> rest)
    {
        bool hasChecksum = rest.ContainsAnyExcept((byte)0);
        if (!hasChecksum)
            return true;
        return rest.Length >= ChecksumSize && BinaryPrimitives.ReadUInt32LittleEndian(rest) == Crc32.Compute(record);
    }

    static FileStream Open(string path)
    {
        try
        {
            return File.OpenRead(path);
        }
        catch (Exception failure)
        {
            throw new IOException("Can't open file for read: " + path, failure);
        }
    }

    static FileStream Create(string path)
    {
        try
        {
            return Files.Create(path);
        }
        catch (Exception failure) when (!failure.IsStorageFullException())
        {
            throw new IOException("Can't create file: " + path, failure);
        }
    }
}
