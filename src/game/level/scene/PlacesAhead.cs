namespace Korvel.Vosk;

/// <summary>Places that are switched on while a level is played: they are made ready beside the fight, so that nobody waits for them.</summary>
public sealed class PlacesAhead : Component
{
    [Authored] Place[] _places = [];

    static List<Place> Upcoming => Host.Current.Store<PlaceList>().UpcomingPlaces;

    protected override void OnFirstRun() => Upcoming.AddRange(_places);

    protected override void OnDestroyed()
    {
        if (Host.Exists)
            Upcoming.RemoveAll(_places.Contains);
    }
}
