using Korvel.Vosk.Progress;

namespace Korvel.Vosk;

/// <summary>Counts the progress of the three tasks that give stars in the current level.</summary>
public sealed class LevelTaskTracker
{
    public QuestTask? StarOneTask { get; set; }

    public QuestTask? StarTwoTask { get; set; }

    public QuestTask? StarThirdTask { get; set; }

    public Level? Level { get; private set; }

    /// <summary>For each of the three stars, whether the player had it when the level began.</summary>
    public IReadOnlyList<bool> Held { get; private set; } = [false, false, false];

    public void Track(Level level)
    {
        Release();
        Level = level;
        Held = [level.StarOne, level.StarTwo, level.StarThree];
        uint money = G.Configs.Get<ProtoStock>("@stocks/money").id;
        var conf = level.Conf;
        StarOneTask = New(conf.star_1_goal, conf.star_1_value, conf.star_1_reward);
        StarTwoTask = New(conf.star_2_goal, conf.star_2_value, conf.star_2_reward);
        StarThirdTask = New(conf.star_3_goal, conf.star_3_value, conf.star_3_reward);

        QuestTask New(uint goal, uint value, uint reward)
        {
            var task = QuestTask.Create(goal, value, new ConfItemAmount { amount = reward, proto_id = money });
            GameEventsService.OnEventSent += task.Check;
            return task;
        }
    }

    public void Release()
    {
        foreach (var task in new[] { StarOneTask, StarTwoTask, StarThirdTask })
            if (task != null)
                GameEventsService.OnEventSent -= task.Check;
    }
}
