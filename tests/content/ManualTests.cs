using System.Text.RegularExpressions;
using Korvel.Vosk.Bindings;

namespace Korvel.Content.Quill.Tests;

public partial class ManualTests
{
    [Fact]
    public void The_examples_of_the_manual_compile()
    {
        string folder = AppContext.BaseDirectory;
        while (!File.Exists(Path.Combine(folder, "Vosk.slnx")))
            folder = Path.GetDirectoryName(folder)!;
        string manual = File.ReadAllText(Path.Combine(folder, "docs", "quill.md"));
        // Empty lines replace the text before each example, so that errors show the line numbers of the manual.
        var examples = Example().Matches(manual)
            .Select(match => ("docs/quill.md", new string('\n', manual[..match.Groups[1].Index].Count(letter => letter == '\n')) + match.Groups[1].Value))
            .ToList();
        Assert.True(examples.Count > 3);
        Assert.Empty(Compiler.Compile(Registration.Register(), examples).Problems);
    }

    [GeneratedRegex("```quill\n(.*?)```", RegexOptions.Singleline)]
    private static partial Regex Example();
}
