namespace Korvel.Vosk;

/// <summary>Places that appear later in the level. They are prepared on another thread, so that the game does not have to wait.</summary>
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
