using Korvel.Vosk.Tests;

const string Help = """
    Plays the game many times as a person would, and says how it went.

      dotnet run -c Release --project tests/balance WHAT

    LEVELS are 7 or 7,9 or 1-9, and 0 for all of them. Each fight is a new game up to that level, with what players have by then.

      LEVELS [RUNS [HARDER]]        How many runs are won, beside how many should be, and what no player should see. HARDER makes
                                    enemies as strong as so many levels later, or earlier (-1.5).
      strengths LEVELS [RUNS [FOLDER [slow]]]
                                    Which damage_mult gives these levels the share that is wanted; with the FOLDER of "life", to its people.
      powers LEVELS [RUNS]          How often these levels are won with the power that they ask for, and with more.
      standing LEVELS [RUNS [FOLDER]]
                                    What is left of the health of somebody who never hides; with the FOLDER of "life", of its people.
      harm LEVELS [RUNS [FOLDER [slow]]]
                                    Who takes how much of the health; with the FOLDER of "life", of its people, or if they are slow.
      bodies LEVELS                 How bodies fell, turned, ran and hid.
      marks LEVELS                  How far bullet marks are from the walls on which they lie.
      pointers LEVELS               Whether a shot at the middle of each sign over a thing hits that thing.
      warnings LEVELS               How long before an enemy's first shot one sees that he aims.
      hiding LEVELS                 For how long whoever only hides is left in peace.
      signs LEVELS                  How much of what was written on the screen could not be read, because other words lay on it.
      stars LEVELS [RUNS]           Whether each star can be had: what it asks for, and what won fights gave.
      endless LEVELS|operations [FIGHTS [SEED]]
                                    Fights as nobody has planned them; names those that do not end.
      fingers FOLDER [GAMES [SEED]]   Touches and keys without sense, in games of people whom "life" has left in FOLDER; names those that
                                    cannot go on, lose something or fail, and lists what was seen in levels, and when coins came and went.
      taps [LEVELS]                 How often one has to touch the screen after each of the first levels, until the next fight or the arsenal.
      operations [RUNS [CARD]]      How often the special operations are won, or one of them (HoldTheMast).
      campaign [RUNS]               The whole campaign in a row, without falling: what a player earns, and how much of the game he meets.
      life sensible|careless|never PEOPLE FOLDER
                                    Campaigns that can be lost, of people who buy in that way, and the evenings after them: what comes in
                                    and goes out. FOLDER keeps their saved games from before each level.
      evenings sensible|careless|never PEOPLE FOLDER
                                    The same people play only the evenings again, with other prices.
      trial FOLDER LEVELS [RUNS [WEAPON|slow]]
                                    They fight these levels again, with what they had or with this weapon alone (burst_rifle); or as slowly as
                                    most players aim: "wanted" is about these.
      pairs FOLDER                  Of two things for one place that they held side by side, how often the better one has the greater power.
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

static int[] Levels(string words) => words == "0" ? [.. LevelList.Numbers]
    : [.. words.Split(',').Select(static part => Array.ConvertAll(part.Split('-'), int.Parse))
        .SelectMany(static ends => LevelList.Numbers.Where(level => level >= ends[0] && level <= ends[^1]))];

static int Number(string[] words, int index, int otherwise) => words.Length > index ? int.Parse(words[index]) : otherwise;

static int Explain()
{
    Console.Error.WriteLine(Help);
    return 2;
}
