using Korvel.Vosk.Core;

namespace Korvel.Content;

/// <summary>A name in content that has to lead to something outside its file.</summary>
/// <param name="Kind">What has this name, such as "script", "term" (a text) or "sprite" (an icon). ContentCheck.Exists has all kinds.</param>
public readonly record struct OutsideName(string Kind, string Name, string File, int Line)
{
    /// <summary>The types that a script function may have, such as "func(Entity)". Empty if any type is allowed.</summary>
    public string[] Calls { get; init; } = [];
}

/// <summary>Finds names in scripts. For example, a string for a parameter "clip" is the name of a sound.</summary>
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
        let kind = KindOf(text)
        where kind.Length > 0 && text.Text.Length > 0
        select new OutsideName(kind, text.Text, text.File, text.Line);

    /// <summary>Returns the kind of a name, such as "sound". Empty if the string is probably no name.</summary>
    static string KindOf(Quill.NamedText text)
    {
        if (text.Text.StartsWith('@'))
            return "record";
        string kind = Kinds.GetValueOrDefault($"{text.Function}.{text.Argument}") ?? Kinds.GetValueOrDefault(text.Argument, "");
        // A string with a slash is probably the name of a template, a text or an icon.
        return kind.Length == 0 && text.Text.Contains('/') ? "path" : kind;
    }

    /// <summary>Returns the names of states that scripts add to units.</summary>
    public static IEnumerable<string> AddedStates(Quill.Program scripts) =>
        from text in scripts.Texts
        where text.Function is "State_SetScript" or "State_AddOrReplaceStateConfQuill" or "State_AddOrReplaceStateFuncPtr"
        select text.Text;
}
