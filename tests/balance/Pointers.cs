using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using Korvel.Vosk.EntityConversion;

namespace Korvel.Vosk.Tests;

/// <summary>Checks that a shot at a marker on the screen hits the marked object.</summary>
static class Pointers
{
    /// <summary>At least this share of the shots at a marker on the screen has to hit the marked object.</summary>
    const float Enough = 0.9f;

    public static int Run(int[] levels)
    {
        var all = Games.Watch<PointerWatch>(levels, static watch => watch.Look());
        bool isSound = true;
        for (int i = 0; i < levels.Length; i++)
            foreach (var (sign, met) in all[i].Signs)
            {
                int seen = met.Values.Sum(), right = met.GetValueOrDefault(PointerWatch.Right);
                bool isHit = right >= Enough * seen;
                isSound &= isHit;
                var others = met.Where(static one => one.Key != PointerWatch.Right).OrderByDescending(static one => one.Value).Take(4);
                string instead = string.Join(", ", others.Select(static one => $"{one.Key} {one.Value * GameDriver.Frame:0.0} s"));
                Console.WriteLine($"level {levels[i],2}: {sign}: {seen * GameDriver.Frame:0.0} s, hit in {100 * right / seen} %{(isHit ? "" : " MISSED: " + instead)}");
            }
        return isSound ? 0 : 1;
    }

    sealed class PointerWatch
    {
        public const string Right = "itself";

        /// <summary>For each marker over an object that the player should shoot: what a shot at the marker would hit, and in how many frames.</summary>
        public SortedDictionary<string, Dictionary<string, int>> Signs { get; } = new(StringComparer.Ordinal);

        public void Look()
        {
            if (!GameDriver.HasLevel || !GameDriver.Sees("PointAimWindow"))
                return;
            if (GameDriver.Unit is not { IsAlive: true } unit || GameDriver.State(unit) != "fire")
                return;
            string post = unit.Get<ecs.CurrentCover>().Entity is { IsAlive: true } cover ? NameOf(cover.Get<ecs.TRS>().tfm) : "";
            foreach (var sign in Scenes.FindAll<UIFollowItem>())
            {
                bool isVisible = sign.Object.ActiveInScene && sign.GetComponent<CanvasGroup>() is not { Alpha: 0 };
                if (!isVisible || sign.Name.StartsWith("Friend", StringComparison.Ordinal))
                    continue;
                if (sign.GetComponent<UpdatedAnchorToTarget>()!.Target is not { } target || !target.IsAlive())
                    continue;
                var clue = sign.Transform.Find("Clue")!.GetComponent<Label>()!;
                if (clue.Text == LocalizationHelper.GetTranslation("Clue/Doubt"))
                    continue;
                var met = Meet((RectTransform)sign.Transform.Find("Icon")!);
                if (met?.GetComponentInParent<UnitModelController>() is { } who && !target.IsBelow(who.Transform))
                    continue;                       // an enemy stands in front of the object
                string name = $"{clue.Text} {NameOf(target)}, from {post}";
                if (!Signs.TryGetValue(name, out var counts))
                    Signs[name] = counts = [];
                string what = Hit(target, met);
                counts[what] = counts.GetValueOrDefault(what) + 1;
            }
        }

        static string Hit(Transform target, Collider? met)
        {
            if (CameraManager.Main.WorldToViewport(target.Position).X is < 0.06f or > 0.94f)
                return "too close to the edge of the screen";
            if (met == null)
                return "nothing";
            bool isTarget = Thing(met.Transform) is { } thing && thing == Thing(target);
            return isTarget && CombatNatives.GetDamageableEntityWithCollider(met).IsAlive ? Right : NameOf(met.Transform);
        }

        /// <summary>Returns what the player would hit with a shot at this icon, or null.</summary>
        static Collider? Meet(RectTransform icon)
        {
            var pixel = UI.Canvas.ToScreen(icon.Position);
            var ray = CameraManager.Main.ScreenRay(pixel);
            foreach (var hit in CombatNatives.RaycastGetColliders(ray.Origin, ray.Direction))
                if (hit.Collider is { } collider && !ReferenceEquals(collider.GetComponentInParent<UnitModelController>(), GameDriver.Unit.Get<ecs.UnitView>().Model))
                    return collider;
            return null;
        }

        static Entity? Thing(Transform part)
        {
            for (Transform? at = part; at is not null; at = at.Parent)
                if (at.GetComponent<EntityProvider>()?.Entity is { IsAlive: true } entity)
                    return entity;
            return null;
        }

        static string NameOf(Transform? part)
        {
            if (part is null)
                return "?";
            return part.Parent is { } parent ? $"{parent.Name}/{part.Name}" : part.Name;
        }
    }
}
