// Joins the collected triangles into a mesh. Where faces meet, their normals are averaged, so that narrow bevels look round.
namespace Korvel.Engine.Shapes;

public sealed partial class MeshBuilder
{
    /// <param name="crease">Cosine of the largest angle between faces that are smoothed together: 0.45 is 63 degrees.</param>
    public Mesh Build(float crease = 0.45f)
    {
        if (SmallestSolid > 0)
            DropSmall();
        var meeting = corners.ToLookup(Meeting, corner => corner.Face);
        var vertices = new List<Vertex>();
        var known = new Dictionary<Vertex, uint>();
        var indices = new uint[corners.Count];
        for (int i = 0; i < indices.Length; i++)
        {
            var corner = corners[i];
            var flat = Vector3.Normalize(corner.Face);
            var normal = Vector3.Zero;
            foreach (var face in meeting[Meeting(corner)])
            {
                if (Vector3.Dot(Vector3.Normalize(face), flat) > crease)
                    normal += face;     // its length is twice the area of the face, so large faces count more
            }
            var vertex = new Vertex
            {
                Position = corner.Position,
                Normal = Rounded(Vector3.Normalize(normal), 500),
                Texture = corner.Texture,
                Color = corner.Color,
                Material = corner.Material,
                Light = uint.MaxValue,
            };
            if (!known.TryGetValue(vertex, out indices[i]))
            {
                known[vertex] = indices[i] = (uint)vertices.Count;
                vertices.Add(vertex);
            }
        }
        return new Mesh([.. vertices], indices);

        void DropSmall()
        {
            var boxes = new Dictionary<int, Engine.Box>();
            foreach (var corner in corners)
                boxes[corner.Solid] = boxes.GetValueOrDefault(corner.Solid, Engine.Box.Empty).Including(corner.Position);
            corners.RemoveAll(corner => boxes[corner.Solid].Size.Length() < SmallestSolid && (corner.Material >> 8 & 0xff) == 0);
        }

        // Corners of one solid meet if their positions are equal after rounding to half a millimetre.
        static (int, Vector3) Meeting(Corner corner) => (corner.Solid, Rounded(corner.Position, 2000));
        static Vector3 Rounded(Vector3 value, float steps) => Vector3.Round(value * steps) / steps;
    }
}
