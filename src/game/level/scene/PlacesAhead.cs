namespace Korvel.Vosk;

/// <summary>Places that are switched on while a level is played: they are made ready beside the fight, so that nobody waits for them.</summary>
public sealed class PlacesAhead : Component
{
    [Authored] Place[] _places = [];

    static List<Place> Coming => Host.Current.Store<PlaceList>().Coming;

    protected override void OnFirstRun() => Coming.AddRange(_places);

    protected override void OnDestroyed()
    {
        if (Host.Exists)
            Coming.RemoveAll(_places.Contains);
    }
}
