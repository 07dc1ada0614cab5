// A clock may be wrong for a while: then seasons end and begin that should not. Whatever another one replaces is therefore remembered
// (BattlePassSave.Clock.cs), and goes on as it was when its time is there again.
namespace Korvel.Vosk;

public sealed partial class Season
{
    /// <summary>Clocks are wrong by hours where two systems of a computer read them in different time zones.</summary>
    public static readonly TimeSpan SmallJump = TimeSpan.FromDays(1);

    /// <summary>What the clock says about the present season, or about the pause between two.</summary>
    enum Finding
    {
        /// <summary>It may stay. If its time is simply over, <see cref="Roll"/> ends it.</summary>
        Fits,

        /// <summary>It was moved to another time (see <see cref="NotBegun"/>), and now its own one is there.</summary>
        OwnTimeIsBack,

        /// <summary>What it has replaced belongs here.</summary>
        LastIsBack,

        /// <summary>Something belongs here that was replaced before that: the clock was wrong for more than one season.</summary>
        EarlierIsBack,

        /// <summary>The clock was set back to before it began. It is moved to this time, or the player would get another one for that.</summary>
        NotBegun,

        /// <summary>It lies further ahead than a season and a pause are long, or a pause belongs here that is known from before.</summary>
        TooFarAhead,
    }

    void FollowClock(DateTime now)
    {
        var finding = Compare(now);
        if (finding == Finding.Fits)
            return;
        if (finding is Finding.LastIsBack or Finding.EarlierIsBack or Finding.TooFarAhead)          // the present season goes
            GiveWhatIsLeft();
        switch (finding)
        {
            case Finding.OwnTimeIsBack or Finding.LastIsBack:
                Saved.TakeLast();
                break;
            case Finding.EarlierIsBack:
                Saved.TakeEarlier(now);
                break;
            case Finding.NotBegun:
                Saved.Move(now, Duration, Pause);
                break;
            case Finding.TooFarAhead:
                var next = EndOfKnownPause(now) ?? now;
                Saved.PutAside();
                Saved.RollTimestamp = next;
                break;
        }
        Refresh(isAnimate: false);
    }

    Finding Compare(DateTime now)
    {
        if (Saved.IsMoved && Saved.IsLastActive(now))
            return Finding.OwnTimeIsBack;
        if (Saved.IsEarlierBetter(now))
            return Finding.EarlierIsBack;
        if (Saved.IsActiveState() && !Saved.IsLastBetter(now))
            return Finding.Fits;

        bool isPause = Saved.IsPause && Saved.RollTimestamp <= LatestBegin(now);
        if (Saved.IsLastActive(now) || !isPause && Saved.IsLastPause(now, LatestBegin(now)))
            return Finding.LastIsBack;
        if (isPause || Saved.IsEnded())
            return Finding.Fits;

        var ahead = Saved.StartTimestamp - now;
        return ahead > TimeSpan.Zero && (ahead < SmallJump || EndOfKnownPause(now) == null) ? Finding.NotBegun : Finding.TooFarAhead;
    }

    /// <summary>No season that is waited for begins later.</summary>
    DateTime LatestBegin(DateTime now) => now + (Saved.GetBattlePassId() == 0 ? UntilFirst : Duration + Pause);

    /// <summary>Null unless now is the pause behind a season that is remembered.</summary>
    DateTime? EndOfKnownPause(DateTime now) => Saved.NextAfterRemembered(now) is var next && now < next && next <= LatestBegin(now) ? next : null;
}
