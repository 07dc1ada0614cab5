// Builds a figure: all its rigid parts in one mesh, with the number of the bone in each vertex, so that it is one draw call.
// Weapons are meshes of their own, because they change hands.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public static class FigureMesh
{
    /// <summary>What is smaller cannot be seen on a coarse figure.</summary>
    public const float CoarseDetail = 0.13f;

    /// <summary>The coarseness of a shadow, and what is too small for it.</summary>
    public const int Shadow = 3;
    const float ShadowDetail = 0.25f;

    public static Mesh Build(string name, int coarse = 0)
    {
        var builder = new MeshBuilder { SmallestSolid = coarse < 2 ? 0 : coarse < Shadow ? CoarseDetail : ShadowDetail };
        builder.Brush.Coarse = coarse;
        new ShapeReader(builder).DrawFigure(Tables.Read("figures")[name]);
        var mesh = builder.Build(crease: 0.3f);

        // The body shades itself. This is baked in a pose with the arms away from it and serves all poses.
        var skeleton = new Skeleton();
        skeleton.Solve(Pose.Read("baking"));
        var posed = new Mesh([.. mesh.Vertices.Select(Posed)], mesh.Indices);
        LightBaking.BakeOcclusion(posed);
        for (int i = 0; i < posed.Vertices.Length; i++)
            mesh.Vertices[i].Light = posed.Vertices[i].Light;
        return mesh.InWorld();

        Vertex Posed(Vertex vertex)
        {
            var bone = skeleton.Bones[vertex.Material >> 24];
            return vertex with
            {
                Position = Vector3.Transform(vertex.Position, bone),
                Normal = Vector3.TransformNormal(vertex.Normal, bone),
            };
        }
    }
}
