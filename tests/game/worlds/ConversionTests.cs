using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.EntityConversion;

namespace Korvel.Vosk.Tests;

public class ConversionTests
{
    const string Crate = """
        name: Crate
        components:
        - ConvertToEntity
        - PartyAuthoringComponent: {data: {type: PLAYER}}
        - AimPointAC: {_stage: 3}
        - PersonViewPointsAuthoringComponent: {data: {AimPoint: $Wheel}}
        - WheelsAC: {_wheels: [$Wheel, $Wheel]}
        - ScriptableActionsAC: {_actions: [{Type: MOVE, Target: $Wheel, Number: 2}]}
        - CollisionAuthoringComponent: {data: {width: 2}}
        - Korvel.Vosk.CollisionAreaSyncPosWithTRSTagAuthoringComponent
        - ViewLimitsAC: {_maxHorizontalAngle: [-30, 40]}
        children:
        - name: Wheel
        """;

    [Fact]
    public void Objects_of_a_scene_become_entities_with_their_values_and_areas_list_the_entities_inside()
    {
        G.AddComponentTypes();
        using var host = new Host(new() { Content = new MemoryContent { ["templates/Crate.yaml"] = Crate } });
        G.ECS = new EcsUniverse();
        var world = G.ECS.StartupWorld(EnumWorld.LEVEL, new());
        var crate = EngineObject.Instantiate(Resources.Load<SceneObject>("Crate")!);
        var area = new SceneObject("area");
        area.AddComponent<BoxCollider>().IsTrigger = true;
        area.AddComponent<ConvertToEntity>();
        area.AddComponent<EntitiesInTriggerAC>();
        area.Transform.Position = new(10, 0, 0);
        host.Step(0.02f);
        Assert.Empty(host.Errors);

        var entity = crate.GetComponent<EntityProvider>()!.Entity;
        var wheel = crate.Transform.Find("Wheel")!;
        Assert.Equal((EnumParty.PLAYER, 3), (entity.Get<ecs.Party>().type, entity.Get<ecs.AimPoint>().ID));
        Assert.Equal([wheel, wheel], entity.Get<ecs.Wheels>().Transforms);
        Assert.Same(wheel, entity.Get<ecs.PersonViewPoints>().AimPoint);
        Assert.Equal((wheel, 2f), Assert.Single(entity.Get<ecs.ScriptableActions>().Actions!) is var action ? (action.Target, action.Number) : default);
        Assert.Equal((2, true), (entity.Get<ecs.CollisionRect>().width, entity.Has<ecs.CollisionAreaSyncPosWithTRSTag>()));
        Assert.Equal(40, entity.Get<ecs.ViewLimits>().MaxHorizontalAngle.Y);

        // The collider of a child object is enough for the area to notice that the entity enters or leaves.
        var inside = area.GetComponent<EntityProvider>()!.Entity.Get<ecs.EntitiesInTrigger>().Entities!;
        wheel.Object.AddComponent<SphereCollider>();
        crate.AddComponent<RigidBody>().IsKinematic = true;
        Put(10);
        Assert.Equal([entity], inside);
        Put(0);
        Assert.Empty(inside);
        Put(10);
        entity.Destroy();
        host.Step(0.04f);
        Assert.Empty(inside);

        void Put(float x)
        {
            crate.Transform.Position = new(x, 0, 0);
            for (int i = 0; i < 3; i++)
                host.Step(0.04f);
            Assert.Empty(host.Errors);
        }
    }
}
