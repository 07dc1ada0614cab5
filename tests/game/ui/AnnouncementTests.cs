using Korvel.Autogen;
using Korvel.Content.Quill;
using Korvel.Engine;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Windows that only scripts fill.</summary>
public sealed class AnnouncementTests : IDisposable
{
    readonly WindowStage _stage = new();

    public void Dispose()
    {
        Assert.Empty(_stage.Host.Errors);
        _stage.Dispose();
    }

    static void Run(string text, params object[] arguments)
    {
        var (types, _) = Registration.Register();
        var (modules, problems) = Compiler.Compile(types, [("m.quill", text)]);
        Assert.Empty(problems);
        G.VM = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        var values = arguments.Select(argument =>
        {
            var value = Val.New(G.VM);
            value.SetObj(argument, types.ResolveNamedByPath(argument.GetType().Name) as IType);
            return value;
        });
        new ConfQuill { module = "m", fn = "m.Run" }.Execute([.. values]).Release();
    }

    static string TextOf(Transform at, string path) => at.Find(path)!.GetComponent<Label>()!.Text;

    [Fact]
    public void A_goal_is_announced_and_its_line_is_ticked_off()
    {
        WindowStage.BeginCampaign();
        Run("""
            func Run(goal: ConfScriptLevelGoal) {
              var window = GetGoalsWindow()
              window.AddGoal(goal)
              window.Clear()
              var first = window.AddGoal(goal)
              var second = window.AddGoal(goal)
              first.Big.SetText("0/3")
              first.Small.SetDone()
              second.Small.SetText("2/3")
              window.Show()
              window.ShowSmall()
            }
            """, new ConfScriptLevelGoal { icon = "skull", desc = "Clear the docks" });
        _stage.Run(0.1f);
        var window = UI.GetOrCreate<GoalsWindow>().Transform;
        Transform cards = window.Find("Announced")!, lines = window.Find("Lines")!;
        Assert.Equal((2, 2), (cards.ChildCount, lines.ChildCount));
        Assert.Equal(("MISSION 1", "Clear the docks", "0/3"),
            (TextOf(cards.GetChild(0), "Header"), TextOf(cards.GetChild(0), "Text"), TextOf(cards.GetChild(0), "Progress")));
        Assert.Equal((true, false), (lines.GetChild(0).Find("Done")!.Object.ActiveInScene, lines.GetChild(0).Find("Progress")!.Object.ActiveInScene));
        Assert.Equal((false, "2/3"), (lines.GetChild(1).Find("Done")!.Object.ActiveInScene, TextOf(lines.GetChild(1), "Progress/Text")));
        Assert.False(cards.Object.ActiveInScene);
    }

    [Fact]
    public void A_booster_says_which_one_was_tapped_and_fades_until_it_is_ready()
    {
        Run("""
            func Run(one: ProtoAbility, other: ProtoAbility) {
              var window = GetBoostersWindow()
              window.AddBoosterView(one).SetCanActive(false)
              var view = window.AddBoosterView(other)
              view.SetCount(3)
              view.ShowCooldown()
              view.SetCooldown(0.25)
              window.Show()
            }
            """, new ProtoAbility { id = 7, name = "heal", icon_button = "medkit" }, new ProtoAbility { id = 8, name = "blast", icon_button = "grenade" });
        _stage.Run(0.1f);
        var window = UI.GetOrCreate<BoostersWindow>();
        Assert.True(_stage.Tap(window, "Boosters/BoosterView_heal"));
        Assert.True(_stage.Tap(window, "Boosters/BoosterView_blast"));
        Assert.Equal(["BoosterActivated 8"], _stage.TakeEvents());

        var view = window.Transform.Find("Boosters/BoosterView_blast")!.GetComponent<BoosterView>()!;
        var back = view.Transform.Find("Back")!.GetComponent<Graphic>()!;
        Assert.Equal((0.2f, 0.25f), (back.Colour.A, view.Transform.Find("Cooldown")!.GetComponent<Slider>()!.Value));
        view.HideCooldown();
        Assert.Equal(1, back.Colour.A);
    }
}
