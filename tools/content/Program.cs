// Packs what people write under content/ into the resources that the game loads.
//
//   Content pack CONTENT PACKED     what has changed since the last time; the build does this by itself
//   Content check CONTENT PACKED    every name in the content must lead somewhere
using Korvel.Content;

if (args is not [("pack" or "check") and var job, var content, var packed])
{
    Console.Error.WriteLine("Content pack|check CONTENT PACKED");
    return 2;
}
var problems = new Problems();
problems.Try("", () => problems = job == "pack" ? Packing.OnceFor(content, packed, "stamp", ["configs", "scripts"], Packing.Run)
    : Packing.OnceFor(content, packed, "checked", [""], ContentCheck.Run));
foreach (var problem in problems.All.OrderBy(problem => problem.File, StringComparer.Ordinal).ThenBy(problem => problem.Line))
{
    // The form that builds and editors know; it has to be one line.
    Console.Error.WriteLine($"{Path.Combine(content, problem.File)}({Math.Max(problem.Line, 1)},{problem.Column}): {(problem.IsMistake ? "error" : "warning")} CONTENT: {problem.Text.ReplaceLineEndings(" ")}");
    if (problem.Source.Length > 0)
        Console.Error.WriteLine("    " + problem.Source.Trim());
}
return problems.HasMistakes ? 1 : 0;
