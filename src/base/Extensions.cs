using System.Text;
using Korvel.Util;

namespace Korvel
{
    public static class Extensions
    {
        /// <summary>Copies the rest of the source. Returns the number of bytes copied.</summary>
        public static int CopyToEx(this Stream src, Stream dest)
        {
            int size = src.CanSeek ? (int)Math.Min(8192, src.Length - src.Position) : 8192;
            var buffer = new byte[Math.Max(size, 1)];
            int total = 0, read;
            do
            {
                read = src.Read(buffer, 0, buffer.Length);
                dest.Write(buffer, 0, read);
                total += read;
            }
            while (read > 0);
            return total;
        }

        public static byte[] ReadRest(this Stream src)
        {
            var rest = new MemoryStream();
            src.CopyToEx(rest);
            return rest.ToArray();
        }
    }

    /// <summary>Two text buffers, which Get returns in turn. Do not keep a buffer, because Get clears it later.</summary>
    public static class TempStringBuffer
    {
        [ThreadStatic] static StringBuilder[]? tmp_bufs;
        [ThreadStatic] static int tmp_buf_counter;

        public static StringBuilder Get()
        {
            tmp_bufs ??= [new(), new()];
            return tmp_bufs[tmp_buf_counter++ & 1].Clear();
        }

        public static string Concat(string? s1, string? s2, string? s3) => Get().Append(s1).Append(s2).Append(s3).ToString();
    }
}

namespace Korvel.Util
{
    public static class CollectionsExtensions
    {
        public static string Reverse(this string s) => string.Create(s.Length, s, (reversed, text) =>
        {
            text.CopyTo(reversed);
            reversed.Reverse();
        });

        public static int IndexOf<T>(this IReadOnlyList<T> list, T obj)
        {
            for (int i = 0; i < list.Count; i++)
                if (EqualityComparer<T>.Default.Equals(list[i], obj))
                    return i;
            return -1;
        }
    }

    public static class ErrorHandlingExtensions
    {
        /// <summary>The error code of a disk that only pretends to be full, on all operating systems.</summary>
        public const int SimulatedStorageFull = unchecked((int)0x80070070);

        const int NoSpaceOnUnix = 28, QuotaUsedUpOnMac = 69, QuotaUsedUpOnLinux = 122, DiskFullOnWindows = 0x70, HandleDiskFullOnWindows = 0x27;

        public static bool IsStorageFullException(this Exception failure)
        {
            if (OperatingSystem.IsWindows())
                return (failure.HResult & 0xFFFF) is DiskFullOnWindows or HandleDiskFullOnWindows;
            return failure is IOException && failure.HResult is NoSpaceOnUnix or QuotaUsedUpOnMac or QuotaUsedUpOnLinux or SimulatedStorageFull;
        }
    }
}

namespace Korvel.Vosk.Core
{
    public sealed class ValueWrapper<T>(Func<T> get, Action<T> set)
    {
        public T Value
        {
            get => get();
            set => set(value);
        }
    }
}
