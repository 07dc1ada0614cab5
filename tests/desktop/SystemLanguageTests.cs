namespace Korvel.Desktop.Tests;

public class SystemLanguageTests
{
    [Theory]
    [InlineData("", "", "de_DE.UTF-8", "de")]
    [InlineData("de", "en_GB.UTF-8", "en_GB.UTF-8", "de")]
    [InlineData("", "", "", "")]
    public void The_first_variable_that_is_set_decides_about_the_language(string all, string messages, string lang, string language)
    {
        if (OperatingSystem.IsWindows())
            return;
        string[] names = ["LC_ALL", "LC_MESSAGES", "LANG"];
        string?[] before = [.. names.Select(Environment.GetEnvironmentVariable)];
        try
        {
            foreach (var (name, value) in names.Zip([all, messages, lang]))
                Environment.SetEnvironmentVariable(name, value);
            Assert.Equal(language, SystemLanguage.Find());
        }
        finally
        {
            foreach (var (name, value) in names.Zip(before))
                Environment.SetEnvironmentVariable(name, value);
        }
    }
}
