namespace Korvel.Content;

/// <summary>A name in a content file that refers to something in another file.</summary>
/// <param name="Kind">"script", "text", "sprite" (an icon), or another kind from ContentCheck.Exists.</param>
public readonly record struct OutsideName(string Kind, string Name, string File, int Line)
{
    /// <summary>If this is the name of a script function, the types that the function may have, such as "func(Entity)". Empty if all are allowed.</summary>
    public string[] FunctionTypes { get; init; } = [];
}

/// <summary>Finds strings in scripts that name content. For example, a string for a parameter "clip" names a sound.</summary>
static class ScriptNames
{
    static readonly Dictionary<string, string> Kinds = new()
    {
        ["clip"] = "sound", ["term"] = "text", ["path"] = "template", ["template"] = "template", ["ui_path"] = "template",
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

    /// <summary>Returns the kind of a name, such as "sound". Empty if the string is probably not a name.</summary>
    static string KindOf(Quill.NamedText text)
    {
        if (text.Text.StartsWith('@'))
            return "record";
        string kind = Kinds.GetValueOrDefault($"{text.Function}.{text.Argument}") ?? Kinds.GetValueOrDefault(text.Argument, "");
        // A string with a slash is probably the name of a template, a text or an icon.
        return kind.Length == 0 && text.Text.Contains('/') ? "path" : kind;
    }

    public static IEnumerable<string> AddedStates(Quill.Program scripts) =>
        from text in scripts.Texts
        where text.Function is "State_SetScript" or "State_AddOrReplaceStateConfQuill" or "State_AddOrReplaceStateFuncPtr"
        select text.Text;
}
