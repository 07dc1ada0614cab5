/*
 * Plays random touches and keys on copies of saved games to provoke exceptions and lost progress.
 * Run gives each game a Hand, whose Play mixes random acts with stretches of proper fighting, goes
 * home, quits, and then starts the game again to compare the saved state with the last one seen.
 * On the way, Kill copies the data folder as after a crash, and Play checks these copies once the
 * game has quit. An exception counts as a fault and makes the exit code 1; notes about windows,
 * coins and copies are only counted and printed.
 */
using System.Numerics;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Finds faults by random touches and keys.</summary>
static class Fingers
{
    /// <param name="saves">A folder with saved games from the command "life". Each test begins with one of them.</param>
    public static int Run(string saves, int games, int first)
    {
        // Takes the folders two levels below saves, sorted so that a seed finds the same one
        // again. There must be at least one, since seed % 0 throws.
        string[] moments = [.. Directory.GetDirectories(saves).SelectMany(Directory.GetDirectories).Order(StringComparer.Ordinal)];
        var notes = new SortedDictionary<string, (int Count, string Example)>(StringComparer.Ordinal);
        bool[] isSound = Games.Play(games, (folder, seed) =>
        {
            string moment = moments[seed % moments.Length], name = $"game {seed}, of {Path.GetRelativePath(saves, moment)}";
            Life.Copy(moment, folder);
            var hand = new Hand(seed, (what, example) =>
            {
                // Games may report at the same time, hence the lock. The first example of a note
                // is kept, and later ones only raise its count.
                lock (notes)
                    notes[what] = notes.TryGetValue(what, out var known) ? known with { Count = known.Count + 1 } : (1, $"{name}: {example}");
            });
            try
            {
                hand.Play(folder);
                return true;
            }
            catch (Exception failure)
            {
                Console.WriteLine($"{name}: {failure.GetType().Name} {failure.Message}\n    after {hand.Last}");
                return false;
            }
        }, first);
        foreach (var (what, (count, example)) in notes)
            Console.WriteLine($"{count,6} {what}   ({example})");
        int bad = isSound.Count(static sound => !sound);
        Console.WriteLine($"{games} games, {bad} of them with a fault");
        return bad == 0 ? 0 : 1;
    }

    sealed class Hand(int seed, Action<string, string> note)
    {
        /// <summary>Seconds after which each game ends.</summary>
        const float Longest = 180;

        /// <summary>Windows that are nearly always open, and therefore not worth reporting.</summary>
        static readonly string[] Usual =
        [
            "AimPanel", "BoostersWindow", "FloatTextWindow", "GoalsWindow", "HeroViewWindow", "InfoBubbleWindow", "KillFeedWindow",
            "LevelPauseWindow", "PlayerWindow", "PointAimWindow", "StockCountersWindow", "MainWindow",
        ];

        static readonly char[] Keys = [Keyboard.Escape, Keyboard.Escape, Keyboard.Escape, Keyboard.Enter, Keyboard.Space, .. "1234RADPQEWSM"];

        /// <summary>
        /// GoHome tries these from the top and stops at the first that can be touched, so the order
        /// matters: Map comes before Pause, to leave through an open pause panel instead of
        /// touching Pause again.
        /// </summary>
        static readonly (string Window, string Path)[] Out =
        [
            ("EnergyAddWindow", "Card/Close"), ("SimpleConfirmationWindow", "Card/Answers/Yes"), ("LevelPauseWindow", "Panel/Card/Map"), ("LevelPauseWindow", "Pause"),
            ("ReviveWindow", "No"),
            ("RewardOpenWindow", "Claim"), ("RewardOpenWindow", "Next"), ("LevelInfoWindow", "Card/Close"), ("SettingsWindow", "Card/Close"),
            ("ChestInfoWindow", "Card/Close"), ("ItemInfoWindow", "Card/Close"), ("ScreenTouchWindow", "Touch"),
        ];

        readonly Random _dice = new(seed);
        readonly Queue<string> _last = new();
        GameDriver _driver = null!;
        readonly List<(string Folder, string Windows, string Had)> _kills = [];
        string _windows = "",       // the visible windows, without the usual ones
            _killed = "";           // the same at the last imitated crash
        long _coins;

        public string Last => string.Join(" | ", _last);

        public void Play(string folder)
        {
            string left;
            using (_driver = Journey.Begin(folder, seed))
            {
                _driver.Pace = 1f / _dice.GetItems([20, 60, 60, 100], 1)[0];
                if (_dice.Next(2) == 0)
                {
                    Journey.BeginSeason();
                    G.Season.AddExp(_dice.Next(700));
                    G.SaveGameState();
                    if (!GameDriver.HasLevel && UI.GetWindow<MainWindow>() is { } menu)
                        menu.SetActiveScreen(4);
                }
                _coins = Purse.Coins;
                // Once it has run out, a new stretch of 0 to 59 seconds begins after about two
                // seconds on average.
                float sense = 0;        // seconds for which the bot still fights seriously
                var person = new HumanBot(_driver, seed);
                for (float time = 0; time < Longest; time += _driver.Pace)
                {
                    // Now and then, the bot fights seriously. Otherwise, it would never win a level.
                    if (sense > 0)
                        sense -= _driver.Pace;
                    else if (_dice.NextSingle() < _driver.Pace / 2)
                        sense = _dice.Next(60);
                    // Comes before the touches of this frame, so _windows still describes the
                    // state that is copied.
                    if (IsKilled())
                        Kill(folder);
                    bool canFight = GameDriver.HasLevel && GameDriver.IsInLevel() && GameDriver.Unit.IsAlive;
                    if (sense > 0 && canFight)
                    {
                        Mend();
                        try
                        {
                            person.Fight();
                        }
                        catch (KeyNotFoundException) when (!GameDriver.HasLevel)
                        {
                            // Not a fault: a random touch has ended the level while the bot was fighting.
                        }
                        // Serious fighting is disturbed about once in four seconds. Otherwise,
                        // about five bursts of one to three acts come per second: at 60 frames per
                        // second, a chance of 1/12 per frame.
                        if (_dice.NextSingle() < _driver.Pace / 4)
                            Act();
                    }
                    else if (_dice.NextSingle() < _driver.Pace * 5)
                        for (int i = _dice.Next(1, 4); i > 0; i--)
                            Act();
                    Step();
                }
                // Act may have left the pointer pressed, so it is let go, and the game gets one
                // frame to react, before the way home.
                Pointer.Current.Release(default);
                Step();
                GoHome();
                // Whatever the touches did, the menu must still be able to start a level. The
                // energy is added so that the start does not fail for want of it.
                EnergyHelper.AddCurrentEnergy(20);
                Journey.BeginLevel(_driver, 1);
                _driver.Wait(3);
                GoHome();
                // Must be read before Quit, from the running game; the last block compares it with
                // what a new start loads.
                left = Everything();
                _driver.Quit();
            }
            foreach (var (copy, windows, had) in _kills)
            {
                using (_driver = new(copy, seed))
                {
                    _driver.Until("the saved game is loaded", 20, static () => G.ECS != null);
                    string found = Everything();
                    if (found != had)
                        note($"different saved game after a kill in {windows}", Differences(had, found));
                }
                // Deleted only after the driver has been disposed. An exception on the way leaves
                // this copy and the remaining ones in place.
                Directory.Delete(copy, recursive: true);
            }
            using (_driver = Journey.Begin(folder, seed))
            {
                string found = Everything();
                if (found != left)
                    throw new InvalidOperationException($"The next start finds a different saved game: {Differences(left, found)}");
            }
        }

        /// <summary>Whether to imitate a crash now.</summary>
        bool IsKilled()
        {
            // Crashes come in two ways: at any moment, about one a minute, while there are fewer
            // than three; and, up to six in all, at windows that differ from those of the last
            // crash, with a chance of 1/30 per frame.
            if (_kills.Count < 3 && _dice.NextSingle() < _driver.Pace / 60)
                return true;
            return _windows != _killed && _dice.Next(30) == 0 && _kills.Count < 6;
        }

        /// <summary>
        /// Compares the lines as sets, so their order does not matter and a repeated line is listed
        /// once. A minus marks what was lost, a plus what is new.
        /// </summary>
        static string Differences(string had, string found)
        {
            string[] before = had.Split('\n'), after = found.Split('\n');
            var missing = before.Except(after).Select(static line => "- " + line);
            var added = after.Except(before).Select(static line => "+ " + line);
            return string.Join("; ", missing.Concat(added));
        }

        /// <summary>Copies the data folder as a crash would leave it. A later check loads the copy.</summary>
        void Kill(string folder)
        {
            string copy = folder + $"-{_kills.Count}";
            Life.Copy(folder, copy);
            Journey.DelaySeason(copy);              // a new season would change the saved game
            _killed = _windows;
            _kills.Add((copy, _windows, Everything()));
        }

        /// <summary>
        /// Runs one frame and then updates _windows and _coins, which IsKilled, Kill and the notes
        /// rely on. Calling _driver.Step or _driver.Wait directly skips this until the next Step.
        /// </summary>
        void Step()
        {
            _driver.Step();
            string windows = string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name).Except(Usual).Order());
            string inLevel = GameDriver.Sees("PlayerWindow") ? "fight: " : "level: ";
            windows = (GameDriver.HasLevel ? inLevel : "menu: ") + windows;
            if (windows != _windows)
            {
                if (!windows.Contains("LoadLevel"))
                    note($"seen {windows}", Last);
                Say($"[{windows}]");
                _windows = windows;
            }
            long coins = Purse.Coins;
            if (coins != _coins)
            {
                // The amount goes into the example and not into the note, so that changes in the
                // same windows are counted together.
                note($"{(coins > _coins ? "more" : "fewer")} coins in {windows}", $"{coins - _coins}, {Last}");
                _coins = coins;
            }
        }

        /// <summary>
        /// With a maximum of 100, health below 30 is raised to 40. A dead player stays dead, so a
        /// fight can still be lost.
        /// </summary>
        static void Mend()
        {
            if (GameDriver.Unit.Get<ecs.Health>() is { IsAlive: true } health && health.Current < health.Max * 0.3f)
                GameDriver.Unit.Get<ecs.Health>().Current = health.Max * 0.4f;
        }

        /// <summary>
        /// Only feeds input; the caller has to run Step afterwards. Of 20 equal chances, 9 are a
        /// tap, 2 a release, 3 a drag, 3 a key, and one each a turn, another button and a change of
        /// window, which in three of four cases does nothing.
        /// </summary>
        void Act()
        {
            var pointer = Pointer.Current;
            switch (_dice.Next(20))
            {
                case < 9:
                    var pixel = Choose();
                    Say($"tap {What(pixel)}");
                    pointer.Press(pixel);
                    // One tap in three stays pressed at first, so that a later act can drag it or
                    // release it elsewhere.
                    if (_dice.Next(3) > 0)
                        pointer.Release(pixel);
                    if (_dice.Next(6) == 0)
                    {
                        pointer.Press(pixel);
                        pointer.Release(pixel);
                    }
                    break;
                case < 11:
                    Say("up");
                    pointer.Release(Choose());
                    break;
                case < 14:
                    var to = Choose();
                    Say("drag");
                    if (_dice.Next(2) == 0)
                        pointer.Press(Choose());
                    pointer.Move(to);
                    if (_dice.Next(2) == 0)
                        pointer.Release(to);
                    break;
                case < 17:
                    char key = _dice.GetItems(Keys, 1)[0];
                    Say($"key {(int)key}");
                    Keyboard.Current.Press(key);
                    break;
                case 17:
                    pointer.Turn(_dice.Next(-5, 6));
                    break;
                case 18:
                    pointer.PressOther(_dice.Next(1, 3));
                    break;
                default:
                    if (_dice.Next(4) > 0)
                        break;
                    Say("other window");
                    pointer.Release(new(pointer.Position.X, pointer.Position.Y));
                    _driver.Focus(false);
                    _driver.Focus(true);
                    break;
            }
        }

        /// <summary>Returns a random place on the screen, usually a button.</summary>
        Vector2 Choose()
        {
            var screen = Host.Current.ScreenSize;
            var buttons = UI.GetVisibleStack().SelectMany(static window => window.GetComponentsInChildren<Button>()).ToList();
            if (buttons.Count == 0 || _dice.Next(4) == 0)
                return new(_dice.NextSingle() * screen.X, _dice.NextSingle() * screen.Y);
            // Aims at the middle of the button. The clamp moves a point outside the screen to its
            // edge: at 658 by 1170, the largest pixel is (657, 1169).
            var rect = (RectTransform)buttons[_dice.Next(buttons.Count)].Transform;
            return Vector2.Clamp(UI.Canvas.ToScreen(rect.ToWorldPoint(new(rect.Rect.Center, 0))), Vector2.Zero, screen - Vector2.One);
        }

        static string What(Vector2 pixel)
        {
            string path = "";
            // Climbs from the touched object towards the root and puts each name in front, giving
            // "/Card/Close" for example. It stops once there are 60 characters or more; a place
            // without an object gives an empty text.
            for (var at = Pointer.Find(pixel)?.Transform; at is not null && path.Length < 60; at = at.Parent)
                path = $"/{at.Name}{path}";
            return path;
        }

        void Say(string what)
        {
            _last.Enqueue(what);
            if (_last.Count > 25)
                _last.Dequeue();
        }

        /// <summary>Taps buttons that lead to the menu, until the menu is open and no more windows appear.</summary>
        void GoHome()
        {
            // Counts the seconds without anything to touch or wait for; a touch, a level or a
            // loader sets it back to 0. Twelve quiet passes of 0.25 seconds in a row are needed,
            // within 150 seconds in all, as windows may appear late.
            float quiet = 0;
            for (float left = 150; quiet < 3; left -= 0.25f)
            {
                if (left <= 0)
                    throw new TimeoutException($"The menu cannot be reached from {string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name))}");
                bool isInMenu = GameDriver.Sees("MainWindow") && !GameDriver.Sees("LoadLevelWindow");
                bool isBusy = GameDriver.HasLevel || G.MainLoaderIsVisible || !isInMenu;
                bool hasTouched = Out.Concat(Journey.Ways).Any(way => Journey.TryTouch(_driver, way.Window, way.Path));
                quiet = hasTouched || isBusy ? 0 : quiet + 0.25f;
                _driver.Wait(0.25f);
            }
        }

        /// <summary>
        /// Describes the player's progress as sorted lines, so that two states can be compared as
        /// text whatever the order of the items. Energy is left out, because it regenerates over
        /// time and would differ without a fault.
        /// </summary>
        static string Everything()
        {
            var lines = new List<string>();
            foreach (var item in G.Character.Inventory.GetAllItems().Concat(G.Character.Equipment.Slots.Select(static slot => slot.Item)))
                if (!item.IsEmpty() && item.ProtoId != (uint)EnumStock.ENERGY)
                    lines.Add($"{item.Amount} of {item.Conf!.strid} {item.Grade} {item.CraftLevel} {string.Join(',', item.Affixes.ToArray())}");
            foreach (uint kind in G.Configs.Get<ConfGameUpgrades>("@game_upgrades").all)
                lines.Add($"market upgrade {kind}: {Save.Upgrades.GetLevel(kind)}");
            var season = Save.BattlePass;
            lines.Add($"season {season.GetBattlePassId()} has {season.CurrentExp()}, taken "
                + string.Join(' ', Enumerable.Range(1, G.Season.Level).Select(tier => $"{season.IsFreeRewardCollected(tier)}/{season.IsPassRewardCollected(tier)}")));
            foreach (var location in Save.Progress.Locations)
                lines.Add($"{location.Conf.strid}: {location.GetCompletedLevels()} levels, {location.GetStars()} stars");
            return string.Join('\n', lines.Order(StringComparer.Ordinal));
        }
    }
}
