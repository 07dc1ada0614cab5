// Draws people with their clothes. content/figures.txt and the files in content/figures/ describe each person.
using Korvel.Engine.Animation;

namespace Korvel.Engine.Shapes;

public sealed partial class ShapeReader
{
    float width = 1;    // width of the current figure, relative to a normal one

    public void DrawFigure(TableLine look)
    {
        width = look.Number("width", 1);
        given.Push(look["colors"].Options.ToDictionary(color => color.Name, color => Palette.Find(color.Text)));
        foreach (string part in look["wears"].Words)
            Draw((Shapes.GetValueOrDefault(part) ?? throw look["wears"].Wrong($"there is no shape \"{part}\"")).Below);
        given.Pop();
    }

    /// <summary>Draws the solids on both arms or both legs. The table describes the right side, and the left one is its mirror image.</summary>
    void OnLimb(TableLine line)
    {
        OnBone("right-" + line.Text(0), Matrix4x4.Identity, line.Below);
        OnBone("left-" + line.Text(0), Matrix4x4.CreateScale(-1, 1, 1), line.Below);
    }

    /// <summary>Draws solids that move with one bone.</summary>
    void OnBone(string name, Matrix4x4 side, IEnumerable<TableLine> parts)
    {
        int before = mesh.Brush.Bone;
        mesh.Brush.Bone = (int)Enum.Parse<Bone>(name.Replace("-", ""), ignoreCase: true);
        bool broad = name is not ("head" or "neck" or "weapon" or "right-hand" or "left-hand");
        Inside(broad ? side * Matrix4x4.CreateScale(width, 1, width) : side, parts);
        mesh.Brush.Bone = before;
    }
}
