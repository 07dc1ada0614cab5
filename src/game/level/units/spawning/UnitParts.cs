// Functions that add parts to a new unit, such as its health and its script.
using Korvel.Vosk.EntityConversion;

namespace Korvel.Vosk;

static class UnitParts
{
    const string FriendView = "UI/Bars/Friend";
    static readonly Vector3 AtFeet = new(0, -0.2f, 0);

    const float BodyRadius = 0.3f;

    public static void SetView(Entity unit, UnitModelController model, ProtoUnit proto, EnumHighlightType highlight)
    {
        unit.Get<ecs.UnitView>().Model = model;
        if (model.GetComponentInChildren<UnitFeedbacksManager>() is { } feedbacks)
            unit.Set(new ecs.UnitFeedbacks { Manager = feedbacks });
        model.Unit = unit;
        model.Init(proto.deathAnimations, proto.hitAnimations);
        model.HighlightType = highlight;
        model.Sensor?.Ignored.AddRange(model.GetHitColliders().Select(collider => collider.Object));
    }

    public static void SetBody(Entity unit, Transform transform, UnitModelController model)
    {
        unit.Set(new ecs.TRS(transform));
        unit.Add<ecs.DamageableTag>();
        unit.Get<ecs.DamageableColliders>().Colliders.AddRange(model.GetHitColliders());
        unit.Set(new ecs.NavAgent { agent = transform.GetComponent<NavAgent>(), obstacle = transform.GetComponent<NavObstacle>() });
    }

    public static void SetHealth(Entity unit, float current, float max) => unit.Set(new ecs.Health { Current = current, Max = max });

    public static void ShowPlayerHealth(Entity unit)
    {
        ref var view = ref unit.Get<ecs.HealthView>();
        var bar = UI.GetOrCreate<PlayerWindow>().Health;
        view.AddView(bar);
        var health = unit.Get<ecs.Health>();
        bar.SetValues(health.Current, health.Max);
        view.Set(Numbers.ToInt32(health.Current));
    }

    /// <summary>Shows a portrait and a health bar at the feet of a friend. Above her, they would cover the enemies behind her.</summary>
    public static void ShowFriend(Entity unit, ProtoUnit proto)
    {
        var view = UI.GetOrCreate<HeroViewWindow>().CreateView(FriendView);
        view.SetIcon(proto.icon);
        view.HealthBar.SetColor(EnumParty.FRIEND);
        view.HealthBar.UpdateResource(MathF.Min(1, unit.Get<ecs.Health>().Normalize));
        unit.Set(new ecs.HeroUIView { view = view, worldOffset = AtFeet });
    }

    /// <summary>Lets scripts check whether the camera sees a unit. Used for all units except the player.</summary>
    public static void SetSeen(Entity unit, Renderer? renderer)
    {
        unit.Get<ecs.RendererComponent>().Renderer = renderer;
        unit.Get<ecs.CheckVisibleState>().CamerasForChecking = [CameraManager.Main];
        unit.Add<ecs.CanActivateTag>();
    }

    public static void SetCombat(Entity unit, EnumParty party)
    {
        unit.Set(new ecs.Combatant { radius = 1, attack_radius = float.MaxValue });
        unit.Set(new ecs.CollisionCircle { radius = BodyRadius, pos = unit.Get<ecs.TRS>().pos });     // so that collision areas find the unit
        unit.Add<ecs.CollisionAreaSyncPosWithTRSTag>();
        unit.Get<ecs.Party>().type = party;
    }

    public static void SetStates(Entity owner, List<ConfState> states)
    {
        ref var state = ref owner.Get<ecs.State>();
        state.SetStartStates(states);
        state.owner = owner;
    }

    /// <summary>Starts a script with "self" as its argument. The script runs on a second entity, which is destroyed when the script ends.</summary>
    public static void StartScript(ConfQuill script, Entity self)
    {
        if (ConfQuillExtensions.IsEmpty(script))
            return;
        var fiber = script.Start(self.ToVal(G.VM));
        self.World!.NewEntity().Get<ecs.RunScript>().script = fiber;
    }

    /// <summary>Links a scene object to its entity, and copies components from the object to the entity.</summary>
    public static void Tie(Entity unit, SceneObject subject)
    {
        subject.GetOrCreate<EntityProvider>().Entity = unit;
        foreach (var part in subject.GetComponents<ISpawnPostProcessor>())
            part.Process(unit);
    }

    /// <summary>Creates an object at the position of "spot", but not as a child of "spot".</summary>
    public static Transform CreateAt(string template, Transform? spot)
    {
        var made = Assets.Create<SceneObject>(template, spot).Transform;
        made.SetParent(null);
        return made;
    }
}
