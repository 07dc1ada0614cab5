using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public class ImageAndRectTests
{
    [Fact]
    public void Rectangles_report_how_much_of_them_is_visible()
    {
        using var stage = new WindowStage(540, 960);
        var box = EngineObject.Instantiate(Resources.Load<SceneObject>("UI/Elements/WideRewardCell")!);
        box.SetParent(UI.Canvas.Transform);
        var rect = (RectTransform)box.Transform;
        (rect.AnchoredPosition, rect.Size) = (Vector2.Zero, new(100));
        var camera = CameraManager.Main;
        Assert.True(rect.IsFullyVisibleFrom(camera));
        rect.AnchoredPosition = new(-540, 0);
        Assert.Equal((2, true, false), (rect.CountCornersVisibleFrom(camera), rect.IsVisibleFrom(camera), rect.IsFullyVisibleFrom(camera)));
        Assert.True(rect.IsCornerVisibleFrom(camera, Corner.TOP_RIGHT));
        Assert.False(rect.IsCornerVisibleFrom(camera, Corner.TOP_LEFT));
        rect.AnchoredPosition = new(-700, 0);
        Assert.False(rect.IsVisibleFrom(camera));

        (rect.AnchorMin, rect.AnchorMax) = (Vector2.Zero, Vector2.One);
        rect.Left(10);
        rect.Right(20);
        rect.Top(30);
        rect.Bottom(40);
        Assert.Equal((new(10, 40), new(-20, -30)), (rect.OffsetMin, rect.OffsetMax));
    }

    [Fact]
    public void A_label_can_count_up_and_an_object_can_appear_at_a_certain_value()
    {
        G.AddComponentTypes();
        using var host = new Host(new() { Content = new MemoryContent { ["templates/Part.yaml"] =
            "{components: [ValueActivator: {_requireValue: 1, _comparison: EQUAL}, ValueEvaluator: {_curve: [[0, 0], [2, 10]]}]}" } });
        var label = new SceneObject("Text").AddComponent<Label>();
        label.DoTMPCounter(0, 100, 1, "%");
        Assert.Equal("0%", label.Text);
        Step(0.5f);
        Assert.InRange(int.Parse(label.Text.TrimEnd('%')), 1, 99);
        Step(0.7f);
        Assert.Equal("100%", label.Text);

        var part = EngineObject.Instantiate(Resources.Load<SceneObject>("Part")!);
        float heard = 0;
        part.GetComponent<ValueEvaluator>()!.OnValueChange.Add(value => heard = value);
        part.GetComponent<ValueEvaluator>()!.SetValue(1);
        part.GetComponent<ValueActivator>()!.SetValue(1.01f);
        Assert.Equal((5, false), (heard, part.ActiveSelf));
        part.GetComponent<ValueActivator>()!.SetValue(1);
        Assert.True(part.ActiveSelf);

        // The movement ends at its target, even if the target moves meanwhile.
        var (goal, mover) = (new SceneObject("Goal").Transform, new SceneObject("Mover").Transform);
        mover.DOMoveInTargetLocalSpace(goal, Vector3.UnitY, 1);
        goal.Position = new(5, 0, 0);
        Step(1.1f);
        Assert.Equal(new(5, 1, 0), mover.Position);

        void Step(float seconds)
        {
            for (float time = 0; time < seconds; time += 0.1f)
                host.Step(0.1f);
            Assert.Empty(host.Errors);
        }
    }

    [Fact]
    public void Items_with_a_model_share_one_image_of_it_and_others_show_their_icon()
    {
        using var stage = new WindowStage();
        RawImage Shown(ProtoStock stock)
        {
            var image = new SceneObject("Icon").AddComponent<RawImage>();
            image.LoadStockIcon(stock);
            return image;
        }
        var rifle = G.Configs.Get<ProtoWeapon>("@weapons/rifle/tier_1");
        var picture = Shown(rifle).Source;
        Assert.NotNull(picture);
        Assert.Same(picture, Shown(rifle).Source);
        Assert.Single(Scenes.FindAll<RenderObjectCamera>()).RotateView();
        stage.Run(0.5f);
        var money = Shown(G.Configs.Get<ProtoStock>("@stocks/money"));
        Assert.True(money.Source == null && money.Sprite != null);
        Assert.Empty(stage.Host.Errors);
    }
}
