using Korvel.Config;

namespace Korvel.Content.Tests;

public class ContentCheckTests
{
    [Fact]
    public void Names_of_missing_things_are_reported_in_all_kinds_of_content()
    {
        string content = Directory.CreateTempSubdirectory("vosk").FullName, packed = Directory.CreateTempSubdirectory("vosk").FullName;
        Write("configs/units.yaml", "- strid: a\n  id: 7\n  class: ProtoUnit\n  icon: UI/Icons/known\n  prefab: Bodies/Missing\n  script: unit.Man\n- strid: b\n  class: ProtoUnit\n  icon: UI/Icons/unknown\n  prefab: Body\n  script: unit.Main");
        Write("scripts/unit.quill", "func Main(self: Entity) {\n    Start(func() { Sound_Play(\"bang\") })\n    GetConfByStr(\"@units/a\")\n    GetConfByStr(\"@units/c\")\n}\nfunc Idle(self: Entity) { TTL_ttl(self, 3) }");
        Write("icons.txt", "known 100 0 0\n  box 0 0 0  1 1 1\n");
        Write("texts/en.txt", "Known = known\nLanguage/en = e");
        Write("texts/de.txt", "Language/de = d");
        Write("templates/Body.yaml", "components: [UnitModelController, Localize: {Term: Known}]\nchildren:\n\n- name: Inner\n  components:\n  - Localize: {Term: Unknown}");
        Write("templates/Broken.yaml", "components:\n- Nothing");
        Write("scenes/Levels/One.yaml", "children:\n- name: A\n- use: Bodies/Missing");
        Write("scenes/Levels/Two.yaml", "children:\n- name: A\n  components:\n  - UnitObject: {_alias: \"@units/a\"}\n  - StockCounter: {_confAlias: \"@units/b\"}");
        try
        {
            Assert.Equal(
            [
                "configs/units.yaml:5 there is no template \"Bodies/Missing\"",
                "configs/units.yaml:6 there is no script function \"unit.Man\"; did you mean \"unit.Main\"?",
                $"configs/units.yaml:7 saved games refer to @units/b by its id, which must not change with its name; add \"id: {"@units/b".ToCrc32()}\"",
                "configs/units.yaml:9 there is no icon \"UI/Icons/unknown\" in icons",
                "scenes/Levels/One.yaml:3 there is no template \"Bodies/Missing\"",
                "scenes/Levels/Two.yaml:5 StockCounter needs its _counter",
                "scenes/Levels/Two.yaml:5 there is no ProtoStock \"@units/b\"",
                "scripts/unit.quill:2 there is no sound \"bang\" in assets/SoundPack.yaml",
                "scripts/unit.quill:4 there is no record \"@units/c\"; did you mean \"@units/a\"?",
                "scripts/unit.quill:6 TTL_ttl has no effect, because no system uses this component yet",
                "scripts/unit.quill:6 unit.Idle is never called",
                "templates/Body.yaml:6 there is no text \"Unknown\"",
                "templates/Broken.yaml:2 there is no component \"Nothing\"",
                "texts/de.txt:0 these texts are missing and appear in English: Known",
            ], ContentCheck.Run(content, packed).All.Select(problem => $"{problem.File}:{problem.Line} {problem.Text}").Order(StringComparer.Ordinal));
        }
        finally
        {
            Directory.Delete(content, recursive: true);
            Directory.Delete(packed, recursive: true);
        }

        void Write(string file, string text)
        {
            Directory.CreateDirectory(Path.GetDirectoryName(Path.Combine(content, file))!);
            File.WriteAllText(Path.Combine(content, file), text);
        }
    }
}
