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
        ["WaitGameEvent.name"] = "event", ["Tell.name"] = "lesson", ["Say.name"] = "lesson", ["Again.name"] = "lesson",
        ["Save_IsTutorialCompleted.name"] = "tutorial", ["Save_SetTutorialCompleted.name"] = "tutorial",
        ["FindTrs.name"] = "object", ["FindChild.name"] = "object", ["TRS_FindChild.name"] = "object", ["TRS_GetChild.name"] = "object", ["TRS_GetChildPos.name"] = "object",
        ["GetColliderFromEffector.name"] = "object", ["GetColliderFromEffectorName.name"] = "object",
        ["GetRemoteBoolValue.parameter"] = "remote value", ["GetRemoteIntValue.parameter"] = "remote value",
        ["GetRemoteFloatValue.parameter"] = "remote value", ["GetRemoteStringValue.parameter"] = "remote value",
        ["LoadScene.path"] = "scene", ["SetAnimatorOverrideController.path"] = "", ["Sound_PlayRandomBySuffix.clip"] = "",
    };

    public static IEnumerable<OutsideName> In(Quill.Program scripts) =>
        from text in scripts.Texts
        let kind = text.Text.StartsWith('@') ? "record" : Kinds.GetValueOrDefault($"{text.Function}.{text.Argument}") ?? Kinds.GetValueOrDefault(text.Argument, "")
        // In a variable, or for a function of the scripts' own: by its form it can only be a template, a term or a picture.
        let isPath = kind.Length == 0 && text.Text.Contains('/')
        where (kind.Length > 0 || isPath) && text.Text.Length > 0
        select new OutsideName(isPath ? "path" : kind, text.Text, text.File, text.Line);

    /// <summary>States that no record has: scripts give them to units.</summary>
    public static IEnumerable<string> AddedStates(Quill.Program scripts) =>
        from text in scripts.Texts
        where text.Function is "State_SetScript" or "State_AddOrReplaceStateConfQuill" or "State_AddOrReplaceStateFuncPtr"
        select text.Text;
}
