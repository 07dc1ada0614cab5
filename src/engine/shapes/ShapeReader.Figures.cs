// What a figure wears, drawn part by part onto its bones. content/figures.txt says who wears what in which colors.
using Korvel.Engine.Animation;

namespace Korvel.Engine.Shapes;

public sealed partial class ShapeReader
{
    float width = 1;    // how broad the figure is that is being drawn
    Dictionary<string, Vector3> headColors = [];

    /// <param name="head">Whose colors the head has, if they are another figure's.</param>
    public void DrawFigure(TableLine look, TableLine? head = null)
    {
        width = look.Number("width", 1);
        headColors = head == null ? [] : ColorsOf(head);
        given.Push(ColorsOf(look));
        foreach (string part in look["wears"].Words)
            Draw((Shapes.GetValueOrDefault(part) ?? throw look["wears"].Wrong($"there is no shape \"{part}\"")).Below);
        given.Pop();

        static Dictionary<string, Vector3> ColorsOf(TableLine figure) =>
            figure["colors"].Options.ToDictionary(color => color.Name, color => Palette.Find(color.Text));
    }

    /// <summary>Parts of both arms or both legs, written for the right one.</summary>
    void OnLimb(TableLine line)
    {
        OnBone("right-" + line.Text(0), Matrix4x4.Identity, line.Below);
        OnBone("left-" + line.Text(0), Matrix4x4.CreateScale(-1, 1, 1), line.Below);
    }

    /// <summary>Parts of one bone, in its own frame. Broad figures have no broader heads and hands.</summary>
    void OnBone(string name, Matrix4x4 side, IEnumerable<TableLine> parts)
    {
        int before = mesh.Brush.Bone;
        mesh.Brush.Bone = (int)Enum.Parse<Bone>(name.Replace("-", ""), ignoreCase: true);
        bool broad = name is not ("head" or "neck" or "weapon" or "right-hand" or "left-hand");
        given.Push(name == "head" ? headColors : []);
        Inside(broad ? side * Matrix4x4.CreateScale(width, 1, width) : side, parts);
        given.Pop();
        mesh.Brush.Bone = before;
    }
}
