using System.Numerics;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>A bot that fights like a person: it reacts late, misses at first, and obeys warning signs.</summary>
/// <param name="isCurious">True to shoot also at barrels and similar objects, to see what happens.</param>
sealed class HumanBot(GameDriver driver, int seed, bool isCurious = false)
{
    /// <summary>Dolls that look like the boss Heron stand around her. Each doll delays the bot's attack on her by up to this many seconds.</summary>
    const float Doubt = 0.6f;

    /// <summary>Seconds without a visible enemy after which the bot comes out of cover to look for one.</summary>
    const float Patience = 5;

    /// <summary>Seconds for which the bot keeps aiming at an enemy that has ducked behind its hostage.</summary>
    const float Lurking = 1.8f;

    const float Exposure = 2,       // seconds after which the bot goes back into cover
        LosesSight = 0.4f,          // seconds without a visible target after which it goes back, too
        LosesInterest = 5;          // seconds for which it aims at a barrel or similar object

    /// <summary>How far the crosshair misses the target after it has settled, in canvas units.</summary>
    const float MissAtLast = 11;

    readonly Random _random = new(seed);

    readonly Dictionary<Entity, float> _seen = [],      // seconds for which each target has been visible
        _tried = [];                                    // seconds for which the bot has aimed at each barrel or similar object

    List<Entity> _targets = [], _redParts = [];
    Entity _target;

    /// <summary>The direction in which the crosshair misses the target.</summary>
    Vector2 _side;

    float _aimed,       // seconds for which the bot has aimed at the target
        _out,           // seconds for which the bot has been out of cover
        _rest;          // seconds until the bot may come out of cover again

    float _blind,       // seconds without a visible target
        _unseen;        // like _blind, but also set to 0 when the bot runs or reloads

    float _yellow,      // seconds for which a yellow warning sign has been visible
        _red,           // seconds for which the red line of a laser has been visible
        _ring,          // seconds for which a red warning sign has been visible
        _ringless;      // seconds without a red warning sign

    /// <summary>Whether something to shoot at was visible in the last frame.</summary>
    public bool SeesAnybody { get; private set; }

    /// <summary>Decides what to do next. Must be called before each frame of a level.</summary>
    public void Fight()
    {
        if (!GameDriver.Sees("PointAimWindow"))     // closed while the camera shows a boss or the end of the fight
        {
            driver.Hide();
            return;
        }
        LookAround();
        if (UsesAbilities)
            UseAbility();
        bool reloads = GameDriver.Sees("PlayerWindow") && GameDriver.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveSelf;
        if (Switches)
            ChangeWeapon(reloads);
        bool isFree = GameDriver.State(GameDriver.Unit) is "cover" or "fire", canFight = isFree && !reloads;
        if (NeedsTarget())
            Choose();
        if (isCurious && HasTriedEnough())
            _target = default;
        ReadWarnings();
        if (isFree && IsCalledOut)
            driver.ComeOut();
        else if (IsAfraid && driver.IsDown)
            _out = Exposure + 1;                    // makes the bot hide

        _rest -= driver.Pace;
        _unseen = _target.IsAlive || !canFight ? 0 : _unseen + driver.Pace;
        if (_unseen is > Patience and < Patience + Exposure && _red <= Reaction && GameDriver.Enemies.Count > 0)
        {
            driver.ComeOut();
            return;
        }
        _blind = _target.IsAlive ? 0 : _blind + driver.Pace;
        if (ShouldHide(isFree, canFight))
            Hide();
        else if (IsCalledOut || WantsToShoot)
            Shoot();
    }

    bool WantsToShoot => !IsAfraid && _rest <= 0;

    void LookAround()
    {
        _redParts = GameDriver.RedParts;
        _targets = [.. GameDriver.Enemies, .. _redParts, .. isCurious ? GameDriver.Things.Where(thing => _tried.GetValueOrDefault(thing) < LosesInterest) : []];
        SeesAnybody = false;
        foreach (var enemy in _targets)
        {
            bool isSeen = GameDriver.Look(enemy) != null;
            SeesAnybody |= isSeen;
            _seen[enemy] = isSeen ? _seen.GetValueOrDefault(enemy) + driver.Pace : -Doubt * _random.Next(GameDriver.CountDolls(enemy) + 1);
        }
    }

    /// <summary>Whether the bot should choose another target, for example because the current one is hidden.</summary>
    bool NeedsTarget()
    {
        if (!_target.IsAlive || !Noticed(_target))
            return true;
        return _target.Has<ecs.Shootable>() ? !_targets.Contains(_target) : _redParts.Exists(Noticed);
    }

    /// <summary>Counts the seconds for which the bot aims at a barrel or a similar object. Returns true when the bot should choose another target.</summary>
    bool HasTriedEnough()
    {
        if (!AimsAtObject || _redParts.Contains(_target))
            return false;
        _tried[_target] = _tried.GetValueOrDefault(_target) + driver.Pace;
        return _tried[_target] > LosesInterest;
    }

    void ReadWarnings()
    {
        bool wasCalledOut = IsCalledOut;
        var signs = Scenes.FindAll<WarningIndicator>().FindAll(static sign => sign.IsWarning);
        _yellow = signs.Exists(static sign => !IsRing(sign)) ? _yellow + driver.Pace : 0;
        if (IsCalledOut && !AimsAtObject)
        {
            // The bot chooses the nearest enemy when it notices a yellow sign, and again when another enemy comes nearer.
            bool isOtherNearer = _target.IsAlive && GameDriver.Enemies.Exists(IsNearer);
            if (!wasCalledOut || isOtherNearer)
                Choose();
        }
        // A rocket causes two rings (red warning signs), one after the other. The bot also stays in cover in the short time between them.
        _ringless = signs.Exists(IsRing) ? 0 : _ringless + driver.Pace;
        _ring = _ringless > Reaction ? 0 : _ring + driver.Pace;
        _red = Scenes.FindAll<GunLaser>().Exists(static laser => laser.GetComponent<LineView>()!.Width > 0.05f) ? _red + driver.Pace : 0;
    }

    bool ShouldHide(bool isFree, bool canFight)
    {
        if (!isFree)
            return true;
        if (IsCalledOut)
            return false;
        bool holdsShot = driver.IsDown && GameDriver.WaitsForRelease && _target.IsAlive;
        bool fires = holdsShot && _aimed > Settling * 1.5f && _out > Settling;      // hiding lifts the finger, which fires the weapon
        if (!canFight || fires)
            return true;
        if (!Hides)
            return false;
        float losesSight = IsHostageHeld ? Lurking : LosesSight;
        return _out > Exposure || _blind > losesSight;
    }

    void Hide()
    {
        if (driver.IsDown)      // the finger is on the screen only while the bot is out of cover
        {
            _rest = Hides ? Rest : 0;
            if (_target.IsAlive && !AimsAtObject && GameDriver.Enemies.Exists(IsNearer))
                _target = default;              // the bot then chooses the enemy that has come nearer than this target
        }
        _out = 0;
        driver.Hide();
    }

    void Shoot()
    {
        if (!_target.IsAlive || GameDriver.Look(_target) is not { } point)
            return;
        driver.ComeOut();
        _out += driver.Pace;
        _aimed += driver.Pace;
        float miss = MissAtFirst + (MissAtLast - MissAtFirst) * Math.Min(1, _aimed / Settling);
        if (HeldBy(_target) is { IsAlive: true } held)
            driver.AimAt(GameDriver.PartOf(_target, "Head"), FreeSide(_target, held) * miss * 1.2f);
        else
        {
            bool wantsHead = ShootsAtHeads && _aimed > Settling;
            bool aimsAtHead = wantsHead && !AimsAtObject && GameDriver.IsSeen(_target, "Head");
            driver.AimAt(aimsAtHead ? GameDriver.PartOf(_target, "Head") : point, _side * miss);
        }
        if (GameDriver.WaitsForRelease && _aimed > Settling * 1.4f && _out > Settling)
            _out = Exposure + 1;                    // makes the bot lift its finger, which fires the weapon
    }

    bool AimsAtObject => _target.IsAlive && _target.Has<ecs.Shootable>();

    /// <summary>Whether the bot has noticed a yellow sign, which tells players to come out of cover.</summary>
    bool IsCalledOut => _yellow > Reaction;

    /// <summary>Whether the bot has noticed a red warning, which tells players to hide.</summary>
    bool IsAfraid => _red > Reaction || _ring > Reaction;

    static bool IsRing(WarningIndicator sign) => sign.Name.StartsWith("Cover", StringComparison.Ordinal);

    /// <summary>Returns the hostage behind which an enemy hides, or default if there is none.</summary>
    static Entity HeldBy(Entity enemy) => enemy.TryGet(out ecs.Kidnapper kidnapper) ? kidnapper.Hostage : default;

    bool IsHostageHeld => _targets.Exists(static enemy => HeldBy(enemy).IsAlive);

    /// <summary>Returns (1, 0) if the enemy's head is to the right of the hostage's head on the screen, or (-1, 0) if it is to the left.</summary>
    static Vector2 FreeSide(Entity enemy, Entity held)
    {
        var camera = CameraManager.Main;
        float aside = camera.WorldToScreen(GameDriver.PartOf(enemy, "Head")).X - camera.WorldToScreen(GameDriver.PartOf(held, "Head")).X;
        return new(MathF.Sign(aside), 0);
    }

    /// <summary>Whether the bot reacts and aims as slowly as most people.</summary>
    public bool IsSlow { get; init; }

    float Reaction => IsSlow ? 0.4f : 0.3f;

    float Rest => IsSlow ? 1.2f : 0.8f;

    /// <summary>Seconds until the crosshair has settled on the target.</summary>
    float Settling => IsSlow ? 0.85f : 0.5f;

    float MissAtFirst => IsSlow ? 70 : 40;

    /// <summary>Whether the bot changes between its two weapons.</summary>
    public bool Switches { get; init; }

    /// <summary>If false, the bot hides only to reload.</summary>
    public bool Hides { get; init; } = true;

    /// <summary>Whether the bot aims at the head after the crosshair has settled on the body.</summary>
    public bool ShootsAtHeads { get; init; }

    public bool UsesAbilities { get; init; }

    void UseAbility()
    {
        var unit = GameDriver.Unit;
        if (driver.IsDown || GameDriver.State(unit) != "cover" || !GameDriver.Sees("BoostersWindow"))
            return;                                 // the buttons are hidden while the player aims
        foreach (var ability in GameDriver.ReadyAbilities)
            if (ability.strid == "@abilities/medkit" ? unit.Get<ecs.Health>().Normalize < 0.67f : GameDriver.Enemies.Count(Noticed) > 1)
            {
                GameDriver.Use(ability);
                return;
            }
    }

    float _changed;

    /// <summary>Changes to the rifle while the player runs or an enemy holds a hostage, and otherwise to the other weapon during a reload.</summary>
    void ChangeWeapon(bool reloads)
    {
        _changed += driver.Pace;
        if (_changed < 1.2f || !GameDriver.Sees("PlayerWindow"))
            return;
        var unit = GameDriver.Unit;
        var active = unit.Get<ecs.ActiveWeapon>().Entity;
        if (!active.IsAlive || GameDriver.Find("PlayerWindow", "Weapons/Strip").GetComponentsInChildren<WeaponItemView>().Count < 2)
            return;                                 // there is no other weapon to change to, for example at a mounted machine gun
        foreach (var w in new FilterQuery().With<ecs.Weapon>().With<ecs.Owner>().With<ecs.WeaponClip>().In(GameDriver.Level))
        {
            if (w == active || w.Get<ecs.Owner>().Entity != unit)
                continue;
            var clip = w.Get<ecs.WeaponClip>();
            bool isRifle = w.Get<ecs.Weapon>().Slot == Korvel.Autogen.EnumUnitEquipmentSlot.WEAPON_2;
            bool needsRifle = GameDriver.State(unit) == "run" || IsHostageHeld;
            bool replacesEmpty = reloads && SeesAnybody && clip.Current > clip.Max * 0.4f;
            if (needsRifle ? isRifle : replacesEmpty)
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

    /// <summary>Chooses the nearest target that the bot has noticed. Prefers barrels and other objects to enemies.</summary>
    void Choose()
    {
        _target = _targets.Where(Noticed).OrderByDescending(static target => target.Has<ecs.Shootable>())
            .ThenBy(DistanceTo).FirstOrDefault();
        _aimed = 0;
        float angle = _random.NextSingle() * MathF.Tau;
        _side = new(MathF.Cos(angle), MathF.Sin(angle));
    }
}
