// Builds meshes from shapes (content/shapes) and places (content/places). A shape is a list of solids. All words are
// explained at the beginning of content/shapes/props.txt. A line that begins with the name of another shape draws that
// shape. The lines that are indented below it are placed relative to that shape:
//
//   crate  1.75 0.14 -9.7  8  size=1.05,0.74,1.05  wood=86663d       # x y z, yaw (pitch and roll can follow), size, colors
//     ball  0 1.1 0  0.1 0.1 0.1
//
// Inside the shape "crate", the name "wood" means the color that is given here.
namespace Korvel.Engine.Shapes;

/// <summary>Draws words, stripes and stains on walls and ground. They are not a part of the mesh.</summary>
public interface IMarkings
{
    void Add(TableLine line, Matrix4x4 frame, Vector3 color);
}

public sealed partial class ShapeReader(MeshBuilder mesh, IMarkings? markings = null)
{
    sealed class Cache
    {
        public readonly Dictionary<string, TableLine> Shapes = !Tables.Has("shapes") ? []
            : Tables.Read("shapes").Below.DistinctBy(line => line.Word).ToDictionary(line => line.Word);
    }

    public static bool Has(string shape) => Shapes.ContainsKey(shape);

    static Dictionary<string, TableLine> Shapes => Host.Current.Store<Cache>().Shapes;

    /// <summary>How strongly scratches and stains show.</summary>
    public float Grain { get; init; } = 1;

    /// <summary>Called after each shape that is not part of another shape. The matrix moves the box to its place in the mesh.</summary>
    public Action<TableLine, Matrix4x4, Box>? Drawn { get; init; }

    int depth;
    readonly Random random = new(5);
    readonly Stack<Dictionary<string, Vector3>> given = [];
    readonly HashSet<string> open = [];     // names of the shapes that are being drawn, to find shapes that contain themselves
    readonly List<Box> floors = [];         // ground that is already drawn

    /// <summary>Returns the box around a shape in the coordinates of scenes, where forward is +z. In content/shapes, forward is −z.</summary>
    /// <param name="line">Name and colors of the shape, written as in content/shapes.</param>
    public static Box BoxOf(string line)
    {
        var mesh = new MeshBuilder();
        mesh.Brush.Coarse = 2;
        new ShapeReader(mesh).Draw([TableLine.Read("a renderer", line)]);
        var box = mesh.BoundsSince(0, Matrix4x4.Identity);
        return new(box.Min with { Z = -box.Max.Z }, box.Max with { Z = -box.Min.Z });
    }

    public void Draw(IEnumerable<TableLine> lines)
    {
        foreach (var line in lines)
            try
            {
                Draw(line);
            }
            catch (Exception failure) when (failure is not ContentException { HasSource: true })
            {
                throw line.Wrong(failure.Message);
            }
    }

    /// <summary>Draws a single shape again, from the line and the frame that the callback <see cref="Drawn"/> received.</summary>
    public void Draw(TableLine line, Matrix4x4 frame)
    {
        mesh.Brush.Frame = frame;
        given.Push(ColorsGivenBy(line));
        depth++;
        Draw(Shapes[line.Word].Below);
        depth--;
        given.Pop();
    }

    void Draw(TableLine line)
    {
        switch (line.Word)
        {
            case "paint": Paint(line); break;
            case "cells": mesh.Brush.Cell = line.Number(0); break;
            case "coarse": mesh.Brush.Coarse = mesh.Brush.GivenCoarse = line.Count(0); break;
            case "edges": mesh.Brush.EdgeLight = line.Number(0); break;

            case "box": mesh.Box(line.Vector(0), line.Vector(3), line.Number(6, 0.02f)); break;
            case "beam": mesh.Beam(line.Vector(0), line.Vector(3), line.Number(6), line.Number(7, line.Number(6))); break;
            case "rod": Rod(line); break;
            case "cylinder": Cylinder(line); break;
            case "ball": Ball(line); break;
            case "loft": Loft(line); break;
            case "extrude": Extrude(line); break;
            case "floor": Floor(line); break;
            case "corrugated": Corrugated(line); break;
            case "leaf": Leaf(line); break;
            case "road": Road(line); break;
            case "marking": markings?.Add(line, mesh.Brush.Frame, Find(line.Text(1))); break;

            case "at": Inside(FrameOf(line), line.Below); break;
            case "mirror": Mirror(line); break;
            case "repeat": Repeat(line); break;
            case "near": Near(line); break;
            case "patches": Patches(line); break;
            case "bone": OnBone(line.Text(0), Matrix4x4.Identity, line.Below); break;
            case "limb": OnLimb(line); break;

            default: Shape(line); break;
        }
        if (depth > 0)
            return;
        if (line.Word is "box" or "beam" or "cylinder" or "ball")
            mesh.EndGroup(Vector3.Transform(line.Vector(0), mesh.Brush.Frame));
        else if (line.Word == "floor")
            mesh.EndGroup(Vector3.Transform(new(line.Number(0), 0, line.Number(1)), mesh.Brush.Frame));
        else if (line.Word is "rod" or "loft" or "extrude" or "corrugated" or "leaf" or "road")
            mesh.EndGroup(mesh.Brush.Frame.Translation);
    }

    /// <summary>Draws details that are left out if the mesh is only seen from far away.</summary>
    void Near(TableLine line)
    {
        if (mesh.Brush.Coarse >= 2)
            return;
        bool wasMuted = mesh.IsMuted;
        mesh.IsMuted |= mesh.LeastCoarse >= 2;
        Inside(Matrix4x4.Identity, line.Below);
        mesh.IsMuted = wasMuted;
    }

    void Shape(TableLine line)
    {
        var shape = Shapes.GetValueOrDefault(line.Word) ?? throw line.Wrong("there is no such shape");
        if (!open.Add(line.Word))
            throw line.Wrong("this shape is drawn inside itself, which has no end");
        var colors = ColorsGivenBy(line);
        var frame = FrameOf(line);
        int first = mesh.Corners;
        given.Push(colors);
        bool isOutermost = depth++ == 0;
        try
        {
            Inside(frame, shape.Below);
        }
        catch (ContentException failure) when (isOutermost)
        {
            // If this line has an unknown color, as in wood=blakc, the caught exception complains about "wood". The new one complains about "blakc".
            string? unknown = line.Options.FirstOrDefault(option => !colors.ContainsKey(option.Name) && IsMissing(option.Name)).Text;
            throw line.Wrong(unknown != null ? $"'{unknown}' is no color" : failure.Message, failure);

            bool IsMissing(string color) =>
                failure.Message.EndsWith($"'{color}' is no color", StringComparison.Ordinal) || failure.Message.Contains($"'{color}*", StringComparison.Ordinal);
        }
        depth--;
        given.Pop();
        open.Remove(line.Word);
        if (depth == 0)
        {
            var whole = frame * mesh.Brush.Frame;
            mesh.EndGroup(whole.Translation);
            Drawn?.Invoke(line, whole, mesh.BoundsSince(first, whole));
        }
        Inside(frame, line.Below);
    }

    Dictionary<string, Vector3> ColorsGivenBy(TableLine line)
    {
        var colors = new Dictionary<string, Vector3>();
        foreach (var (name, text) in line.Options)
            if (TryFind(text) is { } color)
                colors[name] = color;
        return colors;
    }

    /// <summary>Draws what table lines describe, relative to a frame (position, rotation and size). Restores the brush afterwards.</summary>
    void Inside(Matrix4x4 frame, IEnumerable<TableLine> lines)
    {
        var before = mesh.Brush;
        mesh.Move(frame);
        Draw(lines);
        mesh.Brush = before;
    }

    Matrix4x4 FrameOf(TableLine line)
    {
        var size = line.Vector("size", Vector3.One) * new Vector3(1, Vary(line), 1);
        return Matrix4x4.CreateScale(size)
            * Angles.Turn(line.Number(3, 0), line.Number(4, 0), line.Number(5, 0))
            * Matrix4x4.CreateTranslation(line.Vector(0));
    }

    void Mirror(TableLine line)
    {
        bool alongZ = line.Length > 0;
        Inside(Matrix4x4.Identity, line.Below);
        Inside(Matrix4x4.CreateScale(alongZ ? 1 : -1, 1, alongZ ? -1 : 1), line.Below);
    }

    void Repeat(TableLine line)
    {
        for (int i = 0; i < line.Count(0); i++)
        {
            var step = Matrix4x4.CreateTranslation(line.Vector(1, Vector3.Zero) * i);
            Inside(Angles.Turn(line.Number("turn", 0) * i) * step, line.Below);
        }
    }

    /// <summary>Draws shapes with light and dark patches, for example a large area of ground.</summary>
    void Patches(TableLine line)
    {
        float size = line.Number(0);
        float dark = line.Number(1);
        float range = line.Number(2);
        mesh.Brush.Patches = point => dark + range * Noise.Layers(point.X * size + 50, point.Z * size + 50, 3, 4);
        Inside(Matrix4x4.Identity, line.Below);
        mesh.Brush.Patches = null;
    }

    void Paint(TableLine line)
    {
        mesh.Brush.Color = Find(line.Text(0)) * Vary(line);
        mesh.Brush.Gloss = line.Number("gloss", 0.1f);
        mesh.Brush.Glow = line.Number("glow", 0);
        mesh.Brush.Detail = line.Number("detail", 0.5f) * Grain;
    }

    /// <summary>Returns a random factor close to 1, or exactly 1 if the line does not have the option "vary".</summary>
    float Vary(TableLine line) => 1 + line.Number("vary", 0) * (random.NextSingle() * 2 - 1);

    Vector3 Find(string text) => TryFind(text) ?? Palette.Find(text);

    /// <summary>Returns a color that was given to the shape, or else a color from content/colors.txt or content/colors/.</summary>
    Vector3? TryFind(string text)
    {
        var (name, light) = Palette.Split(text, '*');
        foreach (var colors in given)
        {
            if (colors.TryGetValue(name, out var color))
                return color * light;
        }
        return Palette.TryFind(text, random);
    }

    Vector3? Optional(TableLine line, string name) => line.TryGet(name, out var text) ? Find(text) : null;
}
