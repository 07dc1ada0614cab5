using Korvel.Engine.Shapes;

namespace Korvel.Vosk;

/// <summary>Chooses the light after a victory, so that the sun does not shine after a fight at night.</summary>
public sealed class VictoryLight : Component
{
    protected override void OnCreated()
    {
        var places = Host.Current.Store<PlaceList>();
        string? light = places.Light?.Light ?? places.Places.MinBy(place => Vector3.DistanceSquared(place.Transform.Position, Transform.Position))?.Light;
        if (light != null)
            GetComponent<Daylight>()!.Light = new DaylightTable(light).Victory;
    }
}
