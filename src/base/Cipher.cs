// Encrypts saved games with a phrase that each installation creates for itself. The salt and the initialization
// vector are set in Base.csproj. If you change them, the game cannot read existing saved games.
using System.Reflection;
using System.Security.Cryptography;
using System.Text;

namespace Korvel
{
    public static class AES
    {
        public const int KeyLength = 128;

        static readonly byte[] Salt = BuildSetting("SaveSalt"), Vector = BuildSetting("SaveVector");

        /// <summary>Encrypts the rest of the source, adding zeros to fill the last block. Closes the destination. Returns the number of bytes read.</summary>
        public static int Encrypt(Stream src, Stream dst, string password)
        {
            using var cipher = Cipher(password, PaddingMode.Zeros);
            using var stream = new CryptoStream(dst, cipher.CreateEncryptor(), CryptoStreamMode.Write);
            return src.CopyToEx(stream);
        }

        /// <summary>Decrypts the rest of the source. Keeps the zeros that Encrypt has added. Closes the source. Returns the number of bytes written.</summary>
        public static int Decrypt(Stream src, Stream dst, string password)
        {
            using var cipher = Cipher(password, PaddingMode.None);
            using var stream = new CryptoStream(src, cipher.CreateDecryptor(), CryptoStreamMode.Read);
            return stream.CopyToEx(dst);
        }

        static Aes Cipher(string password, PaddingMode padding)
        {
            var cipher = Aes.Create();
            cipher.Mode = CipherMode.CBC;
            cipher.Padding = padding;
            cipher.Key = Rfc2898DeriveBytes.Pbkdf2(password, Salt, 1000, HashAlgorithmName.SHA1, KeyLength / 8);
            cipher.IV = Vector;
            return cipher;
        }

        static byte[] BuildSetting(string name) => Encoding.UTF8.GetBytes(
            typeof(AES).Assembly.GetCustomAttributes<AssemblyMetadataAttribute>().Single(setting => setting.Key == name).Value!);
    }
}

namespace Korvel.Util
{
    /// <summary>The phrase with which this installation encrypts its saved games. It is created once and kept in the preferences. Never log it.</summary>
    public static class AESSekret
    {
        const string Preference = "CzgjSndh_Efmiuyx_Gsa_Ffidirg";

        [ThreadStatic] static PrefString? _cache;
        [ThreadStatic] static Storage? _cacheOf;

        static PrefString AES_SERKET_CACHE
        {
            get
            {
                if (_cache is null || _cacheOf != Storage.Current)
                    (_cache, _cacheOf) = (new PrefString(Preference, ""), Storage.Current);
                return _cache;
            }
        }

        public static string Resolve()
        {
            string sekret = CacheGet();
            if (string.IsNullOrEmpty(sekret))
                sekret = FromDeviceID();
            CacheStore(sekret);
            return sekret;
        }

        public static string CacheGet() => AES_SERKET_CACHE.Get();

        public static void CacheStore(string sekret) => AES_SERKET_CACHE.Update(sekret);

        public static string FromDeviceID() => Storage.Current.InstallationId.Reverse();
    }
}
