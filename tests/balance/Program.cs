using Korvel.Vosk.Tests;

const string Help = """
    Plays the game many times like a person, and prints what happened.

      dotnet run -c Release --project tests/balance COMMAND

    LEVELS are 7 or 7,9 or 1-9, or 0 for all levels. In each fight, the player has the equipment that is usual at that level. With a FOLDER of
    saved games from "life", he has the equipment of one of those players instead. With "slow", he aims as slowly as most people.

      LEVELS [RUNS [HARDER]]        How often levels are won, compared with the plan, and faults that players would notice. HARDER is the
                                    number of levels by which the enemies are stronger, or weaker (-1.5).
      strengths LEVELS [RUNS [FOLDER [slow]]]
                                    The damage_mult with which levels are won as often as planned.
      powers LEVELS [RUNS]          How often levels are won with the power that they ask for, and with more.
      standing LEVELS [RUNS [FOLDER]]
                                    How much health is left if the player never hides.
      harm LEVELS [RUNS [FOLDER [slow]]]
                                    Which enemies cost the player how much health.
      bodies LEVELS                 How bodies fall, turn, run and hide.
      marks LEVELS                  How far bullet marks are from the wall.
      pointers LEVELS               Whether a shot at the middle of a sign hits the object to which the sign belongs.
      warnings LEVELS               How long before its first shot the player can see that an enemy aims.
      hiding LEVELS                 How long enemies leave a player alone who only hides.
      signs LEVELS                  How long texts on the screen cover each other.
      stars LEVELS [RUNS]           Whether all stars can be won.
      endless LEVELS|operations [FIGHTS [SEED]]
                                    Fights under unusual conditions, to find those that never end.
      fingers FOLDER [GAMES [SEED]] Faults that random touches and keys cause, and a list of the windows and purchases that were seen.
      taps [LEVELS]                 How many taps players need after each of the first levels, to get to the next fight or to the arsenal.
      operations [RUNS [CARD]]      How often operations are won, or only one of them (HoldTheMast), and faults that players would notice.
      campaign [RUNS]               The whole campaign in a row: what players earn, and how much of the game they see.
      life sensible|careless|never PEOPLE FOLDER
                                    Campaigns that can be lost, and the evenings after them, by players who spend their coins in this way:
                                    what they earn and buy. Their games before each level are saved in FOLDER.
      evenings sensible|careless|never PEOPLE FOLDER
                                    Only the evenings of the same players, for example after prices have changed.
      trial FOLDER LEVELS [RUNS [WEAPON|slow]]
                                    How often these players win levels with their own equipment, or with this weapon alone (burst_rifle).
                                    The planned numbers are for "slow".
      pairs FOLDER                  How often the better one of two items for the same slot has more power.
    """;

return args switch
{
    [] => Wins.Run(Levels("0"), 50, 0),
    ["strengths", var levels, .. var more] => Strengths.Run(Levels(levels), Number(more, 0, 20), more.Length > 1 ? Trial.Begin(more[1]) : Wins.AsPlanned(), more.Contains("slow")),
    ["powers", var levels, .. var more] => Powers.Run(Levels(levels), Number(more, 0, 20)),
    ["standing", var levels, .. var more] => Standing.Run(Levels(levels), Number(more, 0, 20), more.Length > 1 ? Trial.Begin(more[1]) : Wins.AsPlanned()),
    ["harm", var levels, .. var more] => Harm.Run(Levels(levels), Number(more, 0, 20), more.Length > 1 ? Trial.Begin(more[1]) : Wins.AsPlanned(), more.Contains("slow")),
    ["bodies", var levels] => Bodies.Run(Levels(levels)),
    ["marks", var levels] => Marks.Run(Levels(levels)),
    ["pointers", var levels] => Pointers.Run(Levels(levels)),
    ["warnings", var levels] => Warnings.Run(Levels(levels)),
    ["hiding", var levels] => Hiding.Run(Levels(levels)),
    ["signs", var levels] => Signs.Run(Levels(levels)),
    ["stars", var levels, .. var more] => Stars.Run(Levels(levels), Number(more, 0, 5)),
    ["endless", var levels, .. var more] => Endless.Run(levels == "operations" ? [] : Levels(levels), Number(more, 0, 100), Number(more, 1, 1)),
    ["fingers", var folder, .. var more] => Fingers.Run(folder, Number(more, 0, 100), Number(more, 1, 1)),
    ["taps", .. var more] => Taps.Run(Number(more, 0, 8)),
    ["operations", .. var more] => Operations.Run(Number(more, 0, 20), more.ElementAtOrDefault(1)),
    ["campaign", .. var more] => Campaign.Run(Number(more, 0, 3)),
    [("life" or "evenings") and var what, var buyer, var people, var folder] =>
        Life.Run(Enum.Parse<Buyer>(buyer, ignoreCase: true), int.Parse(people), folder, isOver: what == "evenings"),
    ["trial", var folder, var levels, .. var more] => Trial.Run(folder, Levels(levels), Number(more, 0, 20), more.ElementAtOrDefault(1)),
    ["pairs", var folder] => Pairs.Run(folder),
    [[>= '0' and <= '9', ..] levels, .. var more] => Wins.Run(Levels(levels), Number(more, 0, 50), more.Length > 1 ? float.Parse(more[1]) : 0),
    _ => Explain(),
};

static int[] Levels(string words)
{
    return words == "0" ? [.. LevelList.Numbers] : [.. words.Split(',').SelectMany(Between)];

    static IEnumerable<int> Between(string words)
    {
        int[] ends = Array.ConvertAll(words.Split('-'), int.Parse);
        return LevelList.Numbers.Where(level => level >= ends[0] && level <= ends[^1]);
    }
}

static int Number(string[] words, int index, int otherwise) => words.Length > index ? int.Parse(words[index]) : otherwise;

static int Explain()
{
    Console.Error.WriteLine(Help);
    return 2;
}
