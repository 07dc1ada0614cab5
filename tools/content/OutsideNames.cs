using Korvel.Vosk.Core;

namespace Korvel.Content;

/// <summary>A name in content that something else must answer to.</summary>
/// <param name="Kind">"script", "record", "window", or a word of the schema: "term", "sprite", "template", "sound".</param>
public readonly record struct OutsideName(string Kind, string Name, string File, int Line)
{
    /// <summary>How the game calls a script's function: one of these types.</summary>
    public string[] Calls { get; init; } = [];
}

/// <summary>
/// What scripts name in plain text. The list of natives tells what a text means: by what it calls the argument, and here and
/// there by the function.
/// </summary>
static class ScriptNames
{
    static readonly Dictionary<string, string> Kinds = new()
    {
        ["clip"] = "sound", ["term"] = "term", ["path"] = "template", ["template"] = "template", ["ui_path"] = "template",
        ["icon_path"] = "sprite", ["iconPath"] = "sprite",
        ["GetConfByStr.str"] = "record", ["State_Set.name"] = "state", ["State_name."] = "state",
        ["GetWindow.type"] = "window", ["HasWindow.type"] = "window", ["ShowWindow.type"] = "window", ["HideWindow.type"] = "window", ["CloseWindow.type"] = "window",
        ["SetCrosshair.path"] = "sprite", ["SetCrossHair.path"] = "sprite", ["ChangeAimButtonIcon.path"] = "sprite",
        ["LoadScene.path"] = "scene", ["SetAnimatorOverrideController.path"] = "", ["Sound_PlayRandomBySuffix.clip"] = "",
    };

    public static IEnumerable<OutsideName> In(Quill.Program scripts) =>
        from text in scripts.Texts
        let kind = text.Text.StartsWith('@') ? "record" : Kinds.GetValueOrDefault($"{text.Function}.{text.Argument}") ?? Kinds.GetValueOrDefault(text.Argument, "")
        where kind.Length > 0 && text.Text.Length > 0
        select new OutsideName(kind, text.Text, text.File, text.Line);

    /// <summary>States that no record has: scripts give them to units.</summary>
    public static IEnumerable<string> AddedStates(Quill.Program scripts) =>
        from text in scripts.Texts
        where text.Function is "State_SetScript" or "State_AddOrReplaceStateConfQuill" or "State_AddOrReplaceStateFuncPtr"
        select text.Text;
}
