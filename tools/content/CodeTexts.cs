using System.Reflection;
using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;

namespace Korvel.Content;

static class CodeTexts
{
    /// <summary>Returns every string literal in the code of an assembly.</summary>
    public static unsafe List<string> In(Assembly assembly)
    {
        List<string> texts = [];
        if (!assembly.TryGetRawMetadata(out byte* start, out int length))
            return texts;
        var reader = new MetadataReader(start, length);
        for (var text = reader.GetNextHandle(MetadataTokens.UserStringHandle(0)); !text.IsNil; text = reader.GetNextHandle(text))
            texts.Add(reader.GetUserString(text));
        return texts;
    }
}
