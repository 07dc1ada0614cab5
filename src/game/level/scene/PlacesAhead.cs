namespace Korvel.Vosk;

/// <summary>Lists places (parts of the scenery) that appear later in the level, so that they are prepared in time.</summary>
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
