// Fills the draw list of each frame with everything that is visible in the world.
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;
using Renderer = Korvel.Engine.Renderer;

namespace Korvel.Desktop;

sealed partial class DrawListBuilder : IDisposable
{
    /// <summary>The bit of <see cref="Camera.Layers"/> that makes a camera show the world.</summary>
    public const int World = 1;

    /// <summary>Shadows are drawn only in an area near the camera. Its centre is at most this many metres ahead of the camera.</summary>
    const float FurthestShadows = Place.UsualShadows * 0.92f;

    /// <summary>The area in which shadows are drawn follows the camera in steps. A step is this fraction of the area's radius.</summary>
    const float ShadowStep = 0.15f;

    /// <summary>Metres from the camera within which objects are always drawn, because their shadows may be visible.</summary>
    const float Surroundings = 30;

    /// <summary>Radius of the largest movable object, in metres.</summary>
    const float Largest = 12;

    /// <summary>The dark blue from which the world fades in when it appears for the first time.</summary>
    static readonly Vector3 Night = new(11 / 255f, 24 / 255f, 34 / 255f);
    const float DawnSeconds = 0.4f;

    /// <summary><see cref="DrawList.StillShadows"/> for objects that are shown alone. The main camera counts up from 0, backdrops down from here.</summary>
    const int StudioShadows = -2;

    readonly Workshop _workshop = new(0.5f), _later = new(0.5f), _sketches = new(0.5f);
    readonly PieceWork _pieces = new();
    readonly LoadedPlaces _places;
    readonly Models _models = new();
    readonly SpriteWriter _sprites = new();
    readonly NextLevel _next;

    /// <summary>Centre of the area in which shadows are drawn.</summary>
    Vector3 _shadowMiddle;

    /// <summary>What the shadows depend on. If one of these values changes, the shadows are drawn again.</summary>
    (Place? Place, string Light, float Radius, int Places) _shadowsOf;

    /// <summary>The time at which the world was first shown, or null before that.</summary>
    double? _dawn;

    /// <summary>The draw list for all cameras except the main one.</summary>
    readonly DrawList _aside = new();
    int _backdropShadows = StudioShadows;

    public DrawListBuilder()
    {
        _places = new(_workshop, _later, _sketches, _pieces);
        _next = new(_workshop);
    }

    public DrawList DrawList { get; } = new();

    /// <summary>True to wait until everything is loaded, for tools that save single frames.</summary>
    public bool IsPatient
    {
        get => _places.IsPatient;
        set => _models.IsPatient = _places.IsPatient = value;
    }

    /// <summary>Whether everything has fewer triangles, for computers without a graphics card. Changing it loads all places again.</summary>
    public bool IsPlain
    {
        get => _places.IsPlain;
        set
        {
            _places.IsPlain = value;
            _shadowsOf = default;
        }
    }

    /// <summary>True during a fight. Other threads then build places and models more slowly.</summary>
    public bool IsFight
    {
        set => _workshop.IsFight = _later.IsFight = _skies.IsFight = _models.IsFight = value;
    }

    public void Dispose()
    {
        _workshop.Dispose();
        _later.Dispose();
        _sketches.Dispose();
        _skies.Dispose();
        _models.Dispose();
    }

    /// <summary>Fills the draw list of the main camera. Returns false if the world cannot be shown yet.</summary>
    public bool Read()
    {
        var drawList = DrawList;
        drawList.Clear();
        var list = Host.Current.Store<PlaceList>();
        if (Camera.Main is not { } camera || !camera.IsAlive())
        {
            list.IsIncomplete = false;
            return false;
        }
        list.IsDrawn = true;
        drawList.View = View.Of(camera);
        _places.Step();
        _pieces.Step();
        _models.Step();
        _next.Watch(IsPlain);
        bool hasPlaces = ReadPlaces(list);
        string light = list.OnlySeen is { } place ? ReadVideo(place, camera) : ReadWorld(list, camera);
        list.IsIncomplete = !hasPlaces | !_models.IsComplete | _lights[light].Sky == 0;
        return IsPatient || HasDawned(list, light);
    }

    /// <summary>Returns false until the world is loaded for the first time. The world then fades in.</summary>
    bool HasDawned(PlaceList list, string light)
    {
        if (_dawn == null)
        {
            if (!_models.IsComplete || _lights[light].Sky == 0)
                return false;
            if (Nearest(list.Places, DrawList.View.Eye) is { } place && _places.Find(place, place.Light) == null)
                return false;
        }
        _dawn ??= Clock.UnscaledTime;
        float dark = 1 - (float)(Clock.UnscaledTime - _dawn.Value) / DawnSeconds;
        if (dark > 0)
            DrawList.Veil = new(Night, dark);
        return true;
    }

    /// <summary>Adds everything except the scenery to the draw list of the main camera. Returns the name of the lighting.</summary>
    string ReadWorld(PlaceList list, Camera camera)
    {
        var drawList = DrawList;
        var place = Nearest(list.Places, drawList.View.Eye);
        var biome = list.Light == null ? list.Biome : null;
        string usual = place?.Light ?? Place.UsualLight;
        string light = list.Light?.Light ?? (biome is { Light.Length: > 0 } ? biome.Light : usual);
        var (day, sky, air) = LightOf(light);
        if (list.Light is { Weight: < 1 } rising)
            day = LightOf(list.FormerLight?.Light ?? usual).Day.Toward(day, MathF.Max(0, rising.Weight));
        drawList.SetLight(day, sky);
        _sky = sky;
        if (biome != null)
            ReadBiome(biome);
        var (saturation, veil) = Host.Current.Store<ColorGrades>().Sum();
        drawList.Saturation = saturation;
        drawList.Veil = new(veil.R, veil.G, veil.B, veil.A);
        ReadShadows(light, place);
        ReadModels(drawList, camera);
        ReadSprites(air);
        return light;
    }

    /// <summary>Does the same as <see cref="ReadWorld"/>, but for the place that a video shows. Returns the name of the lighting.</summary>
    string ReadVideo(Place place, Camera camera)
    {
        var (day, sky, air) = LightOf(place.Light);
        DrawList.SetLight(day, sky);
        ReadShadows(place.Light, place);
        ReadModels(DrawList, camera);
        _sprites.Begin(DrawList);
        if (air.Length > 0)
            _sprites.DrawAir(air, Clock.UnscaledTime);      // the dust moves even if the game is paused
        return place.Light;
    }

    /// <summary>Returns the draw list for a camera that is not the main one. Must be called after <see cref="Read"/>.</summary>
    public DrawList ReadAside(Camera camera)
    {
        var (drawList, main) = (_aside, DrawList);
        drawList.Clear();
        drawList.View = View.Of(camera);
        if (camera.Backdrop is { } place && _places.Find(place, place.Light) is { } loaded)
        {
            var (day, sky, _) = LightOf(place.Light);
            drawList.SetLight(day, sky);
            drawList.ToShadow = View.Sunward(drawList.Day.Sun, (drawList.View.Eye + drawList.View.Ahead * 8) with { Y = 0 }, place.Shadows);
            drawList.StillShadows = --_backdropShadows;
            drawList.World.Add(loaded.World);
            drawList.Paint.Add((loaded.Paint, loaded.Atlas));
        }
        else if ((camera.Layers & World) != 0 && main.World.Count > 0)
        {
            drawList.SetLight(main.Day, main.Sky);
            (drawList.FogReach, drawList.Fog) = (main.FogReach, main.Fog);
            drawList.ToShadow = main.ToShadow;
            drawList.StillShadows = main.StillShadows;
            drawList.Shadows = main.Shadows;
            drawList.World.AddRange(main.World);
            drawList.Paint.AddRange(main.Paint);
        }
        else
        {
            drawList.SetLight(LightOf(Studio).Day, sky: 0);
            drawList.StillShadows = StudioShadows;
            drawList.ToShadow = View.Sunward(drawList.Day.Sun, drawList.View.Eye + drawList.View.Ahead * 4, 4);
        }
        ReadModels(drawList, camera);
        return drawList;
    }

    void ReadBiome(BiomeLight biome)
    {
        const float shares = 3;                     // with this value, the fog has 95 % of its highest density at FogEnd
        var fog = new Vector3(biome.Fog.R, biome.Fog.G, biome.Fog.B);
        DrawList.Fog = (fog * fog, fog * fog);      // squared, because the shader takes the square root of all colors at the end
        DrawList.FogReach = new(biome.FogStart, MathF.Max(biome.FogEnd - biome.FogStart, 1) / shares, 1);
        if (biome.Sky.Length > 0)
            DrawList.Sky = LightOf(biome.Sky).Sky;
    }

    /// <summary>Adds all visible places to the draw list. Returns false if one of them is not ready yet.</summary>
    bool ReadPlaces(PlaceList list)
    {
        var (places, onlySeen) = (list.Places, list.OnlySeen);
        bool isComplete = !_places.HasFormer;
        string? common = onlySeen != null ? onlySeen.Light : list.Biome is { Light.Length: > 0 } biome ? biome.Light : null;
        for (int i = 0; i < places.Count; i++)
        {
            if (onlySeen != null && !ReferenceEquals(onlySeen, places[i]))
                continue;
            if (_places.Find(places[i], common ?? places[i].Light, isWaitedFor: true) is { } loaded)
            {
                DrawList.World.Add(loaded.World);
                DrawList.Paint.Add((loaded.Paint, loaded.Atlas));
            }
            else
                isComplete = false;
        }
        // When everything visible is ready, also prepares the places for a later change of light.
        for (int i = 0; isComplete && i < places.Count; i++)
            foreach (string other in list.BakedLights)
            {
                LightOf(other);
                _places.Find(places[i], other);
            }
        for (int i = 0; i < list.UpcomingPlaces.Count; i++)
        {
            LightOf(list.UpcomingPlaces[i].Light);
            _places.Find(list.UpcomingPlaces[i], list.UpcomingPlaces[i].Light);
        }
        if (_places.Tidy(list))
        {
            _models.Tidy();
            ForgetLights(list);
        }
        return isComplete;
    }

    static Place? Nearest(IReadOnlyList<Place> places, Vector3 eye)
    {
        Place? nearest = null;
        float least = float.MaxValue;
        for (int i = 0; i < places.Count; i++)
        {
            float distance = Vector3.DistanceSquared(places[i].Transform.Position, eye);
            if (distance < least)
                (nearest, least) = (places[i], distance);
        }
        return nearest;
    }

    void ReadShadows(string light, Place? place)
    {
        var (drawList, view) = (DrawList, DrawList.View);
        float radius = place?.Shadows ?? Place.UsualShadows, ground = place?.Transform.Position.Y ?? 0;
        float slope = MathF.Max(-view.Ahead.Y, 0.01f);
        float ahead = MathF.Min((view.Eye.Y - ground) / slope * MathF.Sqrt(1 - slope * slope), FurthestShadows);
        var middle = view.Eye + (view.Ahead with { Y = 0 }).Normalized() * MathF.Max(ahead, 0);
        middle.Y = ground;

        var wanted = (place, light, radius, DrawList.World.Count);
        if (wanted == _shadowsOf && Vector3.Distance(middle, _shadowMiddle) < radius * ShadowStep)
            return;
        (_shadowsOf, _shadowMiddle) = (wanted, middle);
        drawList.ToShadow = View.Sunward(drawList.Day.Sun, middle, radius);
        drawList.StillShadows++;
    }

    void ReadModels(DrawList drawList, Camera camera)
    {
        var renderers = Host.Current.Store<ActiveList<Renderer>>().All;
        for (int i = 0; i < renderers.Count; i++)
        {
            var renderer = renderers[i];
            if (!IsNeeded(renderer, camera, drawList))
                continue;
            if (AddModel(renderer, drawList) is not { } model)
                continue;
            bool isFar = drawList == DrawList && Vector3.Distance(renderer.Transform.Position, _shadowMiddle) > _shadowsOf.Radius + Surroundings;
            if (isFar || !renderer.CastsShadow)
                model.Shadow = null;
            model.Outline = renderer.GetComponentInParent<Outline>() is { } outline && outline.IsShownTo(camera) ? outline : null;
            if (renderer.FirstMaterial is { } material)
                Paint(model, material, drawList.Day);
            if (renderer.IsSorted || renderer.Mask != null)
                PutIntoLayer(drawList, renderer, model);
        }
    }

    /// <summary>Whether an object or its shadow may be visible to a camera.</summary>
    static bool IsNeeded(Renderer renderer, Camera camera, DrawList drawList)
    {
        if ((camera.Layers & 1 << renderer.Object.Layer) == 0)
            return false;
        if (camera.Unseen is { } unseen && renderer.Transform.IsBelow(unseen))
            return false;
        var at = renderer.Transform.Position;
        if (Vector3.DistanceSquared(at, drawList.View.Eye) <= Surroundings * Surroundings)
            return true;
        return GpuMesh.IsSeen(at - new Vector3(Largest), at + new Vector3(Largest), drawList.View.ToScreen);
    }

    /// <summary>Adds an object or a figure to the draw list. Returns null if there is nothing to draw yet.</summary>
    DrawnModel? AddModel(Renderer renderer, DrawList drawList)
    {
        if (renderer.Shape.Length > 0 || renderer.Parts != null)
        {
            if (_models.Thing(renderer, IsPlain, out bool needsShadow) is not { } thing)
                return null;
            var model = drawList.AddModel(thing);
            if (IsPlain && !needsShadow)
                model.Shadow = null;
            model.BoneCount = 1;
            model.Bones[0] = FrameOf(renderer.Transform);
            return model;
        }
        return renderer.GetComponent<ISkin>() is { } figure ? AddFigure(renderer, figure, drawList) : null;
    }

    DrawnModel? AddFigure(Renderer renderer, ISkin figure, DrawList drawList)
    {
        int coarse = Models.CoarsenessOf(renderer);
        if (IsPlain)
            coarse = Math.Min(coarse + 1, 2);
        if (_models.Figure(figure.Look, coarse) is not { } body)
            return null;
        var model = drawList.AddModel(body);
        if (IsPlain)
            model.Shadow = _models.Figure(figure.Look, FigureMesh.Shadow);
        model.BoneCount = (int)Bone.Count;
        for (int bone = 0; bone < model.BoneCount; bone++)
            model.Bones[bone] = FrameOf(figure.Bones[bone]);
        return model;
    }

    /// <summary>Adds a model to the Masks or the Layers of the draw list.</summary>
    static void PutIntoLayer(DrawList drawList, Renderer renderer, DrawnModel model)
    {
        model.IsInLayer = true;
        if (renderer.Mask is { } mask)
            drawList.Masks.Add((mask, model));
        else
            drawList.Layers.Add((renderer, model));
        if (renderer.Mask != null || renderer.IsMasked)
            model.Shadow = null;
    }

    static void Paint(DrawnModel model, Material material, DaylightTable day)
    {
        var plain = material.GetColor("_BaseColor");
        var tint = material.GetColor("_Color");
        var rim = material.GetColor("_RimColor");
        model.Base = new(plain.R, plain.G, plain.B, plain.A);
        model.Tint = new(tint.R, tint.G, tint.B, tint.A);
        model.Rim = new(rim.R, rim.G, rim.B, rim.A);
        model.RimRange = new(material.GetFloat("_RimMin"), material.GetFloat("_RimMax"));
        bool isDanger = material.GetFloat("_Danger") > 0;
        model.Skylight = isDanger ? day.EnemySkylight : Maths.Lerp(1, day.FallenSkylight, material.GetFloat("_Fallen"));
        if (isDanger && model.RimRange.X > 1)       // above 1, the material does not color the edges itself
        {
            model.Rim = new(day.EnemyRim.Vector(0), day.EnemyRim.Number(3));
            model.RimRange = new(day.EnemyRim.Number(4), 0.95f);
        }
        model.GrainOffset = material.MainOffset;
    }

    void ReadSprites(string air)
    {
        _sprites.Begin(DrawList);
        var effects = Host.Current.Store<Effects>().Running;
        float brightest = 0;
        for (int i = 0; i < effects.Count; i++)
            if (effects[i].Age >= 0)
            {
                _sprites.Draw(effects[i]);
                var light = _sprites.LightOf(effects[i]);
                float seen = light.X / (1 + Vector3.DistanceSquared(effects[i].Position, DrawList.View.Eye) * 0.02f);
                if (seen <= brightest)
                    continue;
                brightest = seen;
                (DrawList.Flash, DrawList.FlashLight) = (effects[i].Position, light);
            }
        foreach (var trail in Host.Current.Store<ActiveList<Trail>>().All)
            for (int i = 1; i < trail.Count; i++)
            {
                var ((from, age), (to, _)) = (trail[i - 1], trail[i]);
                _sprites.Line(from, to, trail.Width * (1 - age), Ink(trail.Color, 1 - age));
            }
        foreach (var line in Host.Current.Store<ActiveList<LineView>>().All)
            for (int i = 1; i < line.Count; i++)
                _sprites.Line(line[i - 1], line[i], line.Width, Ink(Color.Lerp(line.StartColor, line.EndColor, (i - 0.5f) / (line.Count - 1)), 1), covers: true);
        foreach (var ribbon in Host.Current.Store<ActiveList<Ribbon>>().All)
        {
            var dye = Ink(ribbon.Material?.GetColor("_BaseColor") ?? Color.White, 1);
            for (int i = 1; i < ribbon.Rungs.Count; i++)
            {
                var (from, to) = (ribbon.Rungs[i - 1], ribbon.Rungs[i]);
                _sprites.Band(from.Left, from.Right, to.Left, to.Right, Ink(to.Color, 1) * dye);
            }
        }
        if (air.Length > 0)
            _sprites.DrawAir(air, Clock.Time);

        static Vector4 Ink(Color color, float strength) => new(color.R, color.G, color.B, color.A * strength);
    }

    public static Matrix4x4 FrameOf(Transform at) => Matrix4x4.CreateScale(at.WorldScale)
        * Matrix4x4.CreateFromQuaternion(at.Rotation) * Matrix4x4.CreateTranslation(at.Position);
}
