using System.Numerics;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>
/// Fights as a person does, by nothing but the picture: sees whom nothing covers, reacts late, aims beside at first, and
/// comes out of cover for a moment only, never while his weapon reloads. Knows the colors: yellow arrows point up, come out; a red
/// line that stands still, or a red ring at his cover, hide.
/// </summary>
/// <param name="isCurious">Shoots also at each thing once, to see what it does.</param>
sealed class HumanBot(GameDriver driver, int seed, bool isCurious = false)
{
    /// <summary>For each glint that he looks at before the right one.</summary>
    const float Doubt = 0.6f;

    /// <summary>Seconds without anybody to be seen; then he comes out to look.</summary>
    const float Patience = 5;

    /// <summary>Seconds for which he keeps aiming where somebody has just ducked behind his hostage: he looks out again.</summary>
    const float Lurking = 1.8f;

    const float Exposure = 2, LosesSight = 0.4f, LosesInterest = 5;

    /// <summary>Units of the canvas by which the aim misses once it has settled.</summary>
    const float MissAtLast = 11;

    readonly Random _random = new(seed);
    readonly Dictionary<Entity, float> _seen = [], _tried = [];
    List<Entity> _targets = [], _redParts = [];
    Entity _target;
    Vector2 _side;
    float _aimed, _out, _rest, _blind, _yellow, _red, _ring, _ringless, _unseen;

    /// <summary>There was something to shoot at when he last looked.</summary>
    public bool SeesAnybody { get; private set; }

    /// <summary>Decides what to do; has to be called before each frame of a level.</summary>
    public void Fight()
    {
        if (!GameDriver.Sees("PointAimWindow"))     // the view rides to somebody, and a touch would end that
        {
            driver.Hide();
            return;
        }
        _redParts = GameDriver.RedParts;
        _targets = [.. GameDriver.Enemies, .. _redParts, .. isCurious ? GameDriver.Things.Where(thing => _tried.GetValueOrDefault(thing) < LosesInterest) : []];
        SeesAnybody = false;
        foreach (var enemy in _targets)
        {
            bool isSeen = GameDriver.Look(enemy) != null;
            SeesAnybody |= isSeen;
            _seen[enemy] = isSeen ? _seen.GetValueOrDefault(enemy) + driver.Pace : -Doubt * _random.Next(GameDriver.CountDolls(enemy) + 1);
        }
        if (UsesAbilities)
            UseAbility();
        bool reloads = GameDriver.Sees("PlayerWindow") && GameDriver.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveSelf;
        if (Switches)
            ChangeWeapon(reloads);
        bool isFree = GameDriver.State(GameDriver.Unit) is "cover" or "fire", canFight = isFree && !reloads;
        if (!_target.IsAlive || !Noticed(_target) || (_target.Has<ecs.Shootable>() ? !_targets.Contains(_target) : _redParts.Exists(Noticed)))
            Choose();
        if (isCurious && _target.IsAlive && _target.Has<ecs.Shootable>() && !_redParts.Contains(_target)
            && (_tried[_target] = _tried.GetValueOrDefault(_target) + driver.Pace) > LosesInterest)
            _target = default;                      // a rocket that misses is one shot, too
        float before = _yellow;
        var signs = Scenes.FindAll<WarningIndicator>().FindAll(static sign => sign.IsWarning);
        _yellow = signs.Exists(static sign => !IsRing(sign)) ? _yellow + driver.Pace : 0;
        if (_yellow > Reaction && !(_target.IsAlive && _target.Has<ecs.Shootable>()) && (before <= Reaction || _target.IsAlive && GameDriver.Enemies.Exists(IsNearer)))
            Choose();                               // what comes for him is near, and may be seen only now that he has come out
        _ringless = signs.Exists(IsRing) ? 0 : _ringless + driver.Pace;
        _ring = _ringless > Reaction ? 0 : _ring + driver.Pace;         // one for the announcement, and one while the rocket flies
        _red = Scenes.FindAll<GunLaser>().Exists(static laser => laser.GetComponent<LineView>()!.Width > 0.05f) ? _red + driver.Pace : 0;
        if (isFree && _yellow > Reaction)
            driver.ComeOut();
        else if (IsAfraid && driver.IsDown)
            _out = Exposure + 1;
        _rest -= driver.Pace;
        _unseen = _target.IsAlive || !canFight ? 0 : _unseen + driver.Pace;
        if (_unseen is > Patience and < Patience + Exposure && _red <= Reaction && GameDriver.Enemies.Count > 0)
        {
            driver.ComeOut();
            return;
        }
        _blind = _target.IsAlive ? 0 : _blind + driver.Pace;
        float losesSight = _targets.Exists(static enemy => HeldBy(enemy).IsAlive) ? Lurking : LosesSight;
        bool isShot = driver.IsDown && GameDriver.WaitsForRelease && _target.IsAlive && _aimed > Settling * 1.5f && _out > Settling;
        if (!isFree || _yellow <= Reaction && (!canFight || Hides && (_out > Exposure || _blind > losesSight) || isShot))
        {
            if (driver.IsDown)
            {
                (_rest, _out) = (Hides ? Rest : 0, 0);
                if (_target.IsAlive && !_target.Has<ecs.Shootable>() && GameDriver.Enemies.Exists(IsNearer))
                    _target = default;              // whoever has come close meanwhile is more urgent
            }
            else
                _out = 0;                           // the view has left him, and his finger with it
            driver.Hide();
            return;
        }
        if ((_rest > 0 || IsAfraid) && _yellow <= Reaction || !_target.IsAlive || GameDriver.Look(_target) is not { } point)
            return;
        driver.ComeOut();
        _out += driver.Pace;
        _aimed += driver.Pace;
        float miss = MissAtFirst + (MissAtLast - MissAtFirst) * Math.Min(1, _aimed / Settling);
        if (HeldBy(_target) is { IsAlive: true } held)
            driver.AimAt(GameDriver.PartOf(_target, "Head"), FreeSide(_target, held) * miss * 1.2f);
        else
            driver.AimAt(ShootsAtHeads && _aimed > Settling && !_target.Has<ecs.Shootable>() && GameDriver.IsSeen(_target, "Head") ? GameDriver.PartOf(_target, "Head") : point, _side * miss);
        if (GameDriver.WaitsForRelease && _aimed > Settling * 1.4f && _out > Settling)
            _out = Exposure + 1;                    // lets go, which is the shot
    }

    bool IsAfraid => _red > Reaction || _ring > Reaction;

    static bool IsRing(WarningIndicator sign) => sign.Name.StartsWith("Cover", StringComparison.Ordinal);

    /// <summary>Whom this enemy holds before him.</summary>
    static Entity HeldBy(Entity enemy) => enemy.Has<ecs.Kidnapper>() ? enemy.Get<ecs.Kidnapper>().Hostage : default;

    /// <summary>He comes to the head from where nobody else stands, and rather misses there.</summary>
    static Vector2 FreeSide(Entity enemy, Entity held)
    {
        var camera = CameraManager.Main;
        float aside = camera.WorldToScreen(GameDriver.PartOf(enemy, "Head")).X - camera.WorldToScreen(GameDriver.PartOf(held, "Head")).X;
        return new(MathF.Sign(aside), 0);
    }

    /// <summary>Somebody who plays now and then: needs half as long again for everything, as most players do.</summary>
    public bool IsSlow { get; init; }

    float Reaction => IsSlow ? 0.4f : 0.3f;

    float Rest => IsSlow ? 1.2f : 0.8f;

    /// <summary>Until the aim has settled; at first it misses by so many units of the canvas.</summary>
    float Settling => IsSlow ? 0.85f : 0.5f;

    float MissAtFirst => IsSlow ? 70 : 40;

    /// <summary>He has two weapons and uses both.</summary>
    public bool Switches { get; init; }

    /// <summary>Otherwise he stands there and shoots until he has to reload.</summary>
    public bool Hides { get; init; } = true;

    /// <summary>Draws the aim up to the head once it has settled on the body.</summary>
    public bool ShootsAtHeads { get; init; }

    /// <summary>As soon as he can: what he throws when he sees two or more, what heals when a third of his health is gone.</summary>
    public bool UsesAbilities { get; init; }

    void UseAbility()
    {
        var unit = GameDriver.Unit;
        if (driver.IsDown || GameDriver.State(unit) != "cover" || !GameDriver.Sees("BoostersWindow"))
            return;                                 // the buttons make way for who aims
        foreach (var ability in GameDriver.ReadyAbilities)
            if (ability.strid == "@abilities/medkit" ? unit.Get<ecs.Health>().Normalize < 0.67f : GameDriver.Enemies.Count(Noticed) > 1)
            {
                GameDriver.Use(ability);
                return;
            }
    }

    float _changed;

    /// <summary>Takes the other weapon while the first one would have to be reloaded, and the first one again on the run.</summary>
    void ChangeWeapon(bool reloads)
    {
        _changed += driver.Pace;
        if (_changed < 1.2f || !GameDriver.Sees("PlayerWindow"))
            return;
        var unit = GameDriver.Unit;
        var active = unit.Get<ecs.ActiveWeapon>().Entity;
        if (!active.IsAlive || GameDriver.Find("PlayerWindow", "Weapons/Strip").GetComponentsInChildren<WeaponItemView>().Count < 2)
            return;                                 // what he holds now was given to him, and is the only one that can be chosen
        foreach (var w in new FilterQuery().With<ecs.Weapon>().With<ecs.Owner>().With<ecs.WeaponClip>().In(GameDriver.Level))
        {
            if (w == active || w.Get<ecs.Owner>().Entity != unit)
                continue;
            var clip = w.Get<ecs.WeaponClip>();
            bool isFirst = w.Get<ecs.Weapon>().Slot == Korvel.Autogen.EnumUnitEquipmentSlot.WEAPON_2;
            bool needsFirst = GameDriver.State(unit) == "run" || _targets.Exists(static enemy => HeldBy(enemy).IsAlive);      // that needs a rifle
            if (needsFirst ? isFirst : reloads && SeesAnybody && clip.Current > clip.Max * 0.4f)
            {
                _changed = 0;
                GameEventsService.MakeEvent("Player_ChangeWeapon", (int)w.Get<ecs.Weapon>().Slot);
                return;
            }
        }
    }

    bool Noticed(Entity enemy) => enemy.Get<ecs.Health>().IsAlive && _seen.GetValueOrDefault(enemy) > Reaction;

    bool IsNearer(Entity enemy) => Noticed(enemy) && DistanceTo(enemy) < DistanceTo(_target) - 2;

    static float DistanceTo(Entity target) => Vector3.Distance(target.Get<ecs.TRS>().pos, GameDriver.Unit.Get<ecs.TRS>().pos);

    /// <summary>What is red on a machine, then the nearest.</summary>
    void Choose()
    {
        _target = _targets.Where(Noticed).OrderByDescending(static target => target.Has<ecs.Shootable>())
            .ThenBy(DistanceTo).FirstOrDefault();
        _aimed = 0;
        float angle = _random.NextSingle() * MathF.Tau;
        _side = new(MathF.Cos(angle), MathF.Sin(angle));
    }
}
