// Builds one mesh for the whole body of a figure. Each vertex contains the number of its bone.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public static class FigureMesh
{
    /// <summary>Size in metres below which parts are left out of figures with little detail.</summary>
    public const float CoarseDetail = 0.13f;

    /// <summary>Level of detail for shadows.</summary>
    public const int Shadow = 3;

    /// <summary>Size in metres below which parts are left out of shadows.</summary>
    const float ShadowDetail = 0.25f;

    public static Mesh Build(string name, int coarse = 0)
    {
        var builder = new MeshBuilder { SmallestSolid = coarse < 2 ? 0 : coarse < Shadow ? CoarseDetail : ShadowDetail };
        builder.Brush.Coarse = coarse;
        new ShapeReader(builder).DrawFigure(Tables.Read("figures")[name]);
        var mesh = builder.Build(crease: 0.3f);

        // Shadows on the body are calculated in one pose, and used in all poses.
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
