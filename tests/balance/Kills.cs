using Korvel.Autogen;
using Korvel.Vosk.Bindings;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Counts the enemies that fall in a fight, and how many of them fall to an ability.</summary>
sealed class Kills
{
    static readonly ConfQuill FallsByAbility = new() { module = "abilities", fn = "abilities.FallsByAbility" };

    int _fallen;

    public Kills() => GameEventsService.OnEventSent += (type, amount, _) => _fallen += type == EnumGoalsType.KILL_ENEMY ? (int)amount : 0;

    public int All { get; private set; }

    public int ByAbilities { get; private set; }

    /// <summary>Counts the enemies that were defeated in the last frame. Must be called after each frame.</summary>
    public void Look()
    {
        if (_fallen == 0)
            return;
        All += _fallen;
        if (ScriptNatives.ExecuteConfQuill(G.VM, FallsByAbility, ValList.New(G.VM), has_return: true).bval)
            ByAbilities += _fallen;
        _fallen = 0;
    }
}
