// The 3D model of a location on the map, with a plate for each level and dots between the plates.
using Korvel.Engine.Shapes;

namespace Korvel.Vosk;

public enum EnumMapPlate
{
    Locked,
    Done,
    Now,
    Boss,
}

public sealed class MapModel : Component
{
    const float DotDistance = 0.17f, PlateRadius = 0.42f, FadeInSeconds = 0.4f;

    [Authored] Place _place = null!;
    [Authored] SceneObject _player = null!;

    [Authored] RoadTruck? _truck;

    /// <summary>The next model to show: that of another location, or a more detailed one of the same location.</summary>
    Place? _next;

    readonly List<Plate> _levels = [];
    readonly List<List<Transform>> _ways = [];

    sealed record Plate(Transform Place)
    {
        public EnumMapPlate? Shown;
    }

    static List<Place> Upcoming => Host.Current.Store<PlaceList>().UpcomingPlaces;

    public int LevelCount => _levels.Count;

    public Transform PlaceOf(int level) => _levels[level].Place;

    /// <summary>Shows this many levels and the road between them.</summary>
    public void SetLevelCount(int count)
    {
        for (int i = 0; i < _levels.Count; i++)
            _levels[i].Place.Object.SetActive(i < count);
        for (int i = 0; i < _ways.Count; i++)
            _ways[i].ForEach(dot => dot.Object.SetActive(i < count - 1));
    }

    public void Show(int level, EnumMapPlate look)
    {
        var plate = _levels[level];
        if (plate.Shown == look)
            return;
        plate.Shown = look;
        plate.Place.DestroyChilds();
        var top = Put("Plate", plate.Place, "map-level");
        top.Colors["color"] = $"level-{look.ToString().ToLowerInvariant()}";
        top.Transform.LocalScale = Vector3.One * (look is EnumMapPlate.Now or EnumMapPlate.Boss ? 1.25f : 1);
    }

    /// <summary>Lights up a share of the dots on the road between two levels, from 0 for none to 1 for all.</summary>
    public void FillWay(int way, float part)
    {
        var dots = _ways[way];
        for (int i = 0; i < dots.Count; i++)
        {
            string shape = i < part * dots.Count ? "map-dot-done" : "map-dot";
            if (dots[i].ChildCount > 0 && dots[i].GetChild(0).Name == shape)
                continue;
            dots[i].DestroyChilds();
            Put(shape, dots[i], shape);
        }
    }

    /// <param name="aside">Metres by which the player's figure stands to the right of the level.</param>
    public void SetPlayer(int level, float aside = 0)
    {
        _player.SetActive(true);
        _player.Transform.Position = PlaceOf(level).Position + new Vector3(aside, aside == 0 ? 0.2f : 0, 0);
    }

    /// <summary>Whether the map can change to this location's model now. If not, starts to load the model.</summary>
    public bool CanChange(string place)
    {
        bool isMapHidden = !_place.IsReady || G.MainLoaderIsVisible || UI.IsShowed<FadeWindow>();
        if (isMapHidden)
            return true;                            // the player cannot see that the new model has not loaded yet
        bool isHere = place == _place.File;
        bool isWanted = !isHere || _place.IsSketch;
        if (isWanted && _next?.File != place)
            Prepare(place, isSketch: !isHere);
        return isHere || _next!.IsReady;
    }

    /// <summary>Replaces the model, road and light with those of another location.</summary>
    public void Change(string place)
    {
        if (place == _place.File)
            return;
        bool isSeen = _next?.File == place && _next.IsReady;
        if (!isSeen)
            Prepare(place, isSketch: false);
        TakeNext();
        if (isSeen)
            FadeIn();
        BuildRoad();
    }

    void Prepare(string place, bool isSketch)
    {
        if (_next != null)
            Leave(_next);
        var model = new SceneObject(place);
        model.SetActive(false);
        model.SetParent(Transform);
        _next = model.AddComponent<Place>();
        _next.File = _next.Light = place;
        _next.IsSolid = false;
        _next.IsSketch = isSketch;
        _next.Grain = _place.Grain;
        _next.Reach = _place.Reach;
        _next.Cells = _place.Cells;
        _next.Shadows = _place.Shadows;
        _next.Enabled = false;
        Upcoming.Add(_next);
        model.SetActive(true);
    }

    void TakeNext()
    {
        Leave(_place);
        Upcoming.Remove(_next!);
        _place = _next!;
        _next = null;
        _place.Enabled = true;
        if (_place.IsSketch)
            Prepare(_place.File, isSketch: false);
    }

    void Leave(Place model)
    {
        Upcoming.Remove(model);
        model.Enabled = false;
        if (model.Object != Object)
            Destroy(model.Object);
    }

    /// <summary>Sets the shape of the truck that drives on the map's road. An empty name hides the truck.</summary>
    public void SetTruck(string shape) => _truck.OrNull()?.SetShape(shape);

    protected override void OnCreated() => BuildRoad();

    protected override void OnUpdate()
    {
        if (_next is { IsReady: true } && _next.File == _place.File)
            TakeNext();
    }

    void FadeIn()
    {
        var night = new SceneObject("Night");
        night.SetActive(false);
        night.SetParent(Transform);
        var grade = night.AddComponent<ColorGrade>();
        grade.Veil = Shades.One("night");
        grade.Comes = 0;
        grade.Goes = FadeInSeconds;
        night.SetActive(true);
        Destroy(night, FadeInSeconds);
    }

    protected override void OnDestroyed()
    {
        if (_next != null)
            Upcoming.Remove(_next);
    }

    void BuildRoad()
    {
        _levels.ForEach(static plate => Destroy(plate.Place.Object));
        _ways.ForEach(static way => way.ForEach(static dot => Destroy(dot.Object)));
        _levels.Clear();
        _ways.Clear();
        var curve = new MapRoad(Tables.Read("places/" + _place.File)["road"]);
        _truck.OrNull()?.SetRoad(curve);
        int before = -1;
        foreach (int level in curve.Levels)
        {
            if (before >= 0)
                _ways.Add(DotsBetween(curve, before, level));
            _levels.Add(new(Stand($"Level{_levels.Count + 1}", curve.At(level))));
            before = level;
        }
        SetLevelCount(0);
        _player.SetActive(false);
    }

    List<Transform> DotsBetween(MapRoad curve, float from, float to)
    {
        var dots = new List<Transform>();
        var last = curve.At(from);
        for (float way = from; way < to; way += 0.01f)
        {
            var here = curve.At(way);
            bool isOnPlate = Vector3.Distance(here, curve.At(from)) < PlateRadius || Vector3.Distance(here, curve.At(to)) < PlateRadius;
            if (isOnPlate || Vector3.Distance(here, last) < DotDistance)
                continue;
            dots.Add(Stand("Dot", here));
            last = here;
        }
        return dots;
    }

    /// <summary>Creates an object at a point of the road. Inverts z, because forward is -z in content/places and +z in scenes.</summary>
    Transform Stand(string name, Vector3 point)
    {
        var stand = new SceneObject(name).Transform;
        stand.SetParent(Transform, keepWorldPose: false);
        stand.LocalPosition = point with { Z = -point.Z };
        return stand;
    }

    static Renderer Put(string name, Transform parent, string shape)
    {
        var thing = new SceneObject(name);
        thing.Transform.SetParent(parent, keepWorldPose: false);
        var renderer = thing.AddComponent<Renderer>();
        renderer.Shape = shape;
        return renderer;
    }
}

/// <summary>A truck that drives back and forth between the first two levels on the map.</summary>
public sealed class RoadTruck : Component
{
    const float Round = 40, Rest = 4, FromPlate = 1.05f;

    float _from, _to;
    MapRoad? _road;
    Renderer _body = null!;

    public void SetShape(string shape)
    {
        _body.Shape = shape;
        Object.SetActive(shape.Length > 0);
    }

    /// <summary>Makes the truck drive back and forth between the first two levels on this road.</summary>
    public void SetRoad(MapRoad road)
    {
        _road = road;
        var ends = road.Levels.Take(2).ToList();
        (_from, _to) = (ends[0], ends[1]);
        Vector3 first = road.At(_from), last = road.At(_to);
        while (_from < _to && Vector3.Distance(road.At(_from), first) < FromPlate)
            _from += 0.01f;
        while (_from < _to && Vector3.Distance(road.At(_to), last) < FromPlate)
            _to -= 0.01f;
    }

    protected override void OnCreated() => _body = GetComponent<Renderer>()!;

    protected override void OnUpdate()
    {
        if (_road == null)
            return;
        float time = (float)(Clock.UnscaledTime % Round), drive = Round / 2 - Rest;
        float part = time < Round / 2 ? time / drive : 1 - (time - Round / 2) / drive;
        float way = Maths.Lerp(_from, _to, Ease.InOutSine.At(Maths.Clamp01(part)));
        Vector3 here = Stand(way), ahead = Stand(way + 0.02f) - Stand(way - 0.02f);
        Transform.LocalPosition = here;
        Transform.LocalRotation = Maths.LookRotation(ahead);

        Vector3 Stand(float at) => _road.At(at) * new Vector3(1, 1, -1);
    }
}
