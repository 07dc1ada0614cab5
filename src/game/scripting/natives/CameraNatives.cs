namespace Korvel.Vosk.Bindings;

[Natives]
public static class CameraNatives
{
    public static void Camera_Shake() => CameraManager.Feedbacks.Shake();

    public static void Camera_SmallShake() => ((CameraCustomFeedbacks)CameraManager.Feedbacks).SmallShake();

    public static void Camera_EnableNightMode()
    {
        var camera = CameraManager.Main.Object;
        var night = camera.GetComponent<Daylight>() ?? camera.AddComponent<Daylight>();
        night.Light = "goggles";
        night.Enabled = true;
    }

    public static void Camera_DisableNightMode()
    {
        if (CameraManager.Main.Object.GetComponent<Daylight>() is { } night)
            night.Enabled = false;
    }

    public static void Camera_AddLayerToRenderer(string name) => CameraManager.Main.Layers |= BitOf(name);

    public static void Camera_RemoveLayerFromRenderer(string name) => CameraManager.Main.Layers &= ~BitOf(name);

    public static void Camera_Activate(EnumCameraType type) => CameraManager.Activate(type);

    public static void Camera_ActivateItem(CameraItem item) => CameraManager.Activate(item, updateFollowTarget: true, updateAimTarget: true);

    public static EnumCameraType Camera_ActiveCameraType() => CameraManager.GetActiveCamera()!.type;

    public static CameraTransition Camera_NewCameraTransition(float duration, Ease easing) => new(easing, duration);

    public static void Camera_SetTarget(Transform tfm, bool instant = false, NullableVector3? overwrites = null, CameraTransition? transition = null) =>
        CameraManager.SetTarget(tfm, instant, overwrites, transition);

    public static void Camera_SetTargets(List<Transform> tfms, bool instant = false) => CameraManager.SetTarget(tfms, instant, null);

    public static Transform? Camera_GetTarget() => CameraManager.GetTarget();

    public static void Camera_SetLookTarget(Transform tfm) => CameraManager.SetLookTarget(tfm, reenable: false);

    public static void Camera_SetFollowTarget(Transform tfm) => CameraManager.SetFollowTarget(tfm, reenable: false);

    public static CameraTargetFollower.EnumFollowType Camera_GetFollowerFollowType() => CameraManager.GetFollowerFollowType();

    public static void Camera_SetFollowerFollowType(CameraTargetFollower.EnumFollowType type) => CameraManager.SetFollowerFollowType(type);

    /// <summary>Sets how many seconds the transition between two cameras takes.</summary>
    public static void Camera_SetTimeForCustomBlend(EnumCameraType blendFrom, EnumCameraType blendTo, float time)
    {
        var blends = Host.Current.Store<CameraDirector>().Blends;
        var pair = (NameOf(blendFrom), NameOf(blendTo));
        if (!blends.ContainsKey(pair))
            return;
        blends[pair] = time;
        Log.Error("changed");
    }

    public static float Camera_GetBlendTime(EnumCameraType blendFrom, EnumCameraType blendTo) => CameraManager.GetBlendTime(blendFrom, blendTo);

    public static Transform Camera_GetTransform() => CameraManager.Main.Transform;

    /// <summary>Puts the active camera at the beginning of a spline. The spline is a component of the given object.</summary>
    public static void Camera_SetSmoothPathForCurrentFrom(Transform transform)
    {
        var rail = ActiveRail;
        rail.Path = transform.IsAlive() ? transform.Object.GetComponent<SplineComputer>() : null;
        rail.MoveTo(0);
    }

    public static void Camera_SetPathDistance(float distance) => ActiveRail.MoveTo(distance);

    public static Vector3 WorldToViewportPoint(Vector3 world) => CameraManager.Main.WorldToViewport(world);

    public static Vector3 WorldToScreenPoint(Vector3 world) => CameraManager.Main.WorldToScreen(world);

    public static Vector3 WorldToCanvasPoint(Vector3 world) => UI.Canvas.WorldToCanvasPosition(world);

    public static Entity GetEnemyClosestToCenter(List<Entity> enemies)
    {
        var center = new Vector3(Host.Current.ScreenSize / 2, 0);
        var (closest, least) = (default(Entity), float.MaxValue);
        foreach (var enemy in enemies)
        {
            float distance = Vector3.Distance(center, WorldToScreenPoint(enemy.Get<ecs.TRS>().pos));
            if (distance < least)
                (closest, least) = (enemy, distance);
        }
        return closest;
    }

    /// <param name="screenPoint">A point on the screen, from (0, 0) to (1, 1).</param>
    /// <param name="radius">Distance from the point; 1 is the whole width or height of the screen.</param>
    public static List<Entity> FindAliveEntsInViewRadius(Vector2 screenPoint, float radius)
    {
        var found = new List<Entity>();
        foreach (var entity in new FilterQuery().With<ecs.Health>().In(Worlds.Level))
        {
            if (entity.Get<ecs.Health>().Current <= 0)
                continue;
            var point = WorldToViewportPoint(entity.Get<ecs.TRS>().pos + (entity.Has<ecs.Unit>() ? Vector3.UnitY / 2 : default));
            if (radius > 0 && point.Z >= 0 && Vector2.Distance(new(point.X, point.Y), screenPoint) <= radius)
                found.Add(entity);
        }
        return found;
    }

    static CameraRail ActiveRail => CameraManager.GetActiveCamera()!.camera!.Object.GetOrCreate<CameraRail>();

    static string NameOf(EnumCameraType type) =>
        (CameraManager.FindCameraByType(type) ?? throw new ArgumentException($"The camera rig has no view {type}")).camera!.Name;

    static int BitOf(string layer)
    {
        int index = Layers.IndexOf(layer);
        if (index < 0)
            Log.Error($"There is no layer \"{layer}\"");
        return index < 0 ? 0 : 1 << index;
    }
}

[Natives("CameraTransition")]
public static class CameraTransitionMembers
{
    public static Ease Easing(CameraTransition self) => self.Easing;

    public static void set_Easing(CameraTransition self, Ease value) => self.Easing = value;

    public static float Duration(CameraTransition self) => self.Duration;

    public static void set_Duration(CameraTransition self, float value) => self.Duration = value;
}
