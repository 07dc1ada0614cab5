using Korvel.Engine;

namespace Korvel.Content.Tests;

/// <summary>Tests what the build reports about levels in which a fight would not work.</summary>
public class LevelLayoutTests
{
    const string Start = "- {name: PlayerStart, position: [0.8, 0, -6]}", Player = "- {name: PlayerCover0, use: Levels/PlayerCover}",
        Enemy = "- {name: EnemyCover0A, use: Levels/EnemyCover, position: [0, 0, 12], rotation: [0, 180, 0]}", Spawner = "- {name: Spawner0A, use: Levels/Spawner, position: [4, 0, 14]}";

    /// <summary>A player behind a container, who has to step to his right to shoot at an enemy in the east.</summary>
    const string ToTheEast = "- {name: PlayerCover0, use: Levels/StandingCover, position: [-20, 0, 0], rotation: [0, 90, 0]}\n"
        + "- {name: EnemyCover0A, use: Levels/EnemyCover, position: [-8, 0, 0], rotation: [0, -90, 0]}";

    /// <summary>The walls and containers of the test level, with their positions and angles.</summary>
    const string Field = """
        wall 0 0 -0.8
        wall 0 0 -11.2
        container 8 0 -5
        wall -8.8 0 0  90
        container -18 0 -2.7
        """;

    [Theory]
    [InlineData("", "")]
    [InlineData(Player + "\n" + Enemy, ToTheEast)]
    [InlineData(Start, "", "1 the scene needs an object \"PlayerStart\": the player starts there")]
    [InlineData(Player, "", "1 the scene needs an object \"PlayerCover0\": it is the first cover of the player")]
    [InlineData("[0, 0, 12]", "[0, -3, 12]", "6 EnemyCover0A is below the floor", "7 Spawner0A has no enemy cover in stage 0 at its height, so the stage would never end")]
    [InlineData("[0, 0, 12]", "[300, 0, 12]", "6 EnemyCover0A is off the ground", "7 Spawner0A has no enemy cover in stage 0 at its height, so the stage would never end")]
    [InlineData("[0, 0, 12]", "[8, 0, 5]", "6 EnemyCover0A is inside \"container\"", "7 Spawner0A has no enemy cover in stage 0 at its height, so the stage would never end")]
    [InlineData("[0, 180, 0]", "[0, 0, 0]", "6 EnemyCover0A faces away from PlayerCover0; turn it with \"rotation: [0, 180, 0]\"")]
    [InlineData("position: [4, 0, 14]", "position: [4, 0, 14], components: [TargetLevelStageAC: {_targetWave: 2}]", "7 Spawner0A belongs to stage 2; for the stage in its name, it needs \"components: [TargetLevelStageAC: {_targetWave: 0}]\"", "7 Spawner0A belongs to stage 2, but there is no \"PlayerCover2\" for the player")]
    [InlineData("[0, 0, 12]", "[6, 0, 12]", "6 EnemyCover0A does not hide an enemy from PlayerCover0; if that is intended, use Levels/OpenCover")]
    [InlineData("[0, 0, 12], rotation: [0, 180, 0]}", "[6, 0, 12], rotation: [0, 180, 0]}\n- {name: Sandbags, layer: Wall, position: [6, 0.5, 11.2], components: [BoxCollider]}")]
    [InlineData("PlayerCover}", "PlayerCover, position: [0, 0, 4]}", "5 PlayerCover0 has nothing that protects it from EnemyCover0A")]
    [InlineData("[4, 0, 14]", "[4, 3, 14]", "7 Spawner0A has no enemy cover in stage 0 at its height, so the stage would never end")]
    [InlineData("Levels/EnemyCover", "Levels/PlayerCover", "6 EnemyCover0A is a PlayerCover, because it has \"use: Levels/PlayerCover\"", "7 Spawner0A has no enemy cover in stage 0 at its height, so the stage would never end")]
    [InlineData(Enemy, Enemy + "\n- {name: EnemyCover0B, use: Levels/EnemyCover, position: [0.1, 0, 12], rotation: [0, 180, 0]}", "7 EnemyCover0B is in the same place as EnemyCover0A: two enemies would stand inside each other")]
    [InlineData("Spawner0A,", "Spawner1A,", "7 Spawner1A belongs to stage 0; for the stage in its name, it needs \"components: [TargetLevelStageAC: {_targetWave: 1}]\"")]
    public void Levels_in_which_the_player_or_an_enemy_could_not_fight_are_reported(string slip, string instead, params string[] expected)
    {
        string scene = $"children:\n- name: Place\n  components: [Place: {{File: field}}]\n{Start}\n{Player}\n{Enemy}\n{Spawner}";
        Vosk.G.AddComponentTypes();
        var content = new MemoryContent
        {
            ["templates/Levels/PlayerCover.yaml"] = "{}", ["templates/Levels/StandingCover.yaml"] = "{}",
            ["templates/Levels/EnemyCover.yaml"] = "{}", ["templates/Levels/Spawner.yaml"] = "{}",
            ["shapes.txt"] = "wall\n  box 0 0.5 0  3 1 0.4\ncontainer\n  box 0 1.2 0  3 2.4 6",
            ["places/field.txt"] = Field,
            ["scenes/Levels/One.yaml"] = slip.Length > 0 ? scene.Replace(slip, instead) : scene,
        };
        Assert.Equal(expected, LayoutCheck.Run(content, ["Levels/One", "Levels/Missing"]).All.OrderBy(problem => problem.Line).Select(problem => $"{problem.Line} {problem.Text}"));
    }
}
