// Checks the files in content/ and compiles them into the resources that the game loads.
//
//   Content.dll content artifacts/packed           checks the folder "content", and compiles what has changed into the folder "artifacts/packed"
//   Content.dll licences files.txt licences.txt    reads the paths of libraries from files.txt, and writes their licences to licences.txt
//
// Every build runs this program. To run only this program: dotnet artifacts/bin/Content/release/Content.dll content artifacts/packed
using Korvel.Content;
using Korvel.Logs;

if (args is ["licences", var list, var text])
{
    try
    {
        string texts = File.ReadAllText("tools/content/licences.txt");
        File.WriteAllText(text, Licences.OfFont(Korvel.Engine.Font.File) + Licences.Of(File.ReadLines(list), Directory.GetCurrentDirectory(), texts));
        return 0;
    }
    catch (InvalidDataException missing)
    {
        Console.Error.WriteLine($"licences : error LICENCE: {missing.Message}");
        return 1;
    }
}
if (args is not [var content, var packed])
{
    Console.Error.WriteLine("Content CONTENT PACKED");
    return 2;
}
// If the checks find mistakes, the game's log is not shown, because it would repeat them.
var logged = new List<string>();
Log.Sink = (line, isError) =>
{
    if (isError)
        lock (logged)
            logged.Add(line);
};
var problems = new Problems();
problems.Try("", () => Add(Packing.OnceFor(content, packed, "stamp", ["configs", "scripts"], Packing.Run)));
problems.Try("", () => Add(Packing.OnceFor(content, packed, "checked", [""], ContentCheck.Run)));
if (!problems.HasMistakes)
    logged.ForEach(Console.Error.Write);
foreach (var problem in problems.All.OrderBy(problem => problem.File, StringComparer.Ordinal).ThenBy(problem => problem.Line))
{
    // Editors and build tools recognize errors in this form. It must be a single line.
    Console.Error.WriteLine($"{Path.Combine(content, problem.File)}({Math.Max(problem.Line, 1)},{problem.Column}): "
        + $"{(problem.IsMistake ? "error" : "warning")} CONTENT: {problem.Text.ReplaceLineEndings(" ")}");
    if (problem.Source.Length > 0)
        Console.Error.WriteLine("    " + problem.Source.Trim());
}
return problems.HasMistakes ? 1 : 0;

void Add(Problems found)
{
    foreach (var problem in found.All)
        problems.Add(problem);
}
