using Korvel.Vosk.Progress;

namespace Korvel.Vosk;

/// <summary>Counts for the three stars of the level that is played. Afterwards the tasks can still be read.</summary>
public sealed class LevelTaskTracker
{
    public QuestTask? StarOneTask { get; private set; }

    public QuestTask? StarTwoTask { get; private set; }

    public QuestTask? StarThirdTask { get; private set; }

    /// <summary>The level that was begun last.</summary>
    public Level? Level { get; private set; }

    public void Track(Level level)
    {
        Release();
        Level = level;
        uint money = G.Configs.Get<ProtoStock>("@stocks/money").id;
        var conf = level.Conf;
        StarOneTask = New(conf.star_1_goal, conf.star_1_value, conf.star_1_reward, level.StarOne);
        StarTwoTask = New(conf.star_2_goal, conf.star_2_value, conf.star_2_reward, level.StarTwo);
        StarThirdTask = New(conf.star_3_goal, conf.star_3_value, conf.star_3_reward, level.StarThree);

        QuestTask New(uint goal, uint value, uint reward, bool isEarned)
        {
            var task = QuestTask.Create(goal, value, new ConfItemAmount { amount = reward, proto_id = money });
            task.SetNormalizedProgress(isEarned ? 1 : 0);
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
