/*
 * Checks positions, directions, hierarchy and lifetime of Transform with small trees whose
 * expected values can be worked out by hand. New builds the trees, and Near compares vectors with
 * a tolerance. No frame is stepped, so each change has to be visible as soon as it is made.
 */
namespace Korvel.Engine.Tests;

public class TransformTests
{
    /// <summary>
    /// xUnit creates the class anew for each test, so each test has its own host, which exists
    /// before the first object is made.
    /// </summary>
    readonly Host _host = new();

    static Transform New(string name, Transform? parent = null)
    {
        var made = new SceneObject(name).Transform;
        // With keepWorldPose off, a new child keeps its untouched local pose and therefore starts
        // at the origin of its parent. A null parent leaves it at the root.
        made.SetParent(parent, keepWorldPose: false);
        return made;
    }

    /// <summary>
    /// Rotations leave rounding errors, so exact equality would fail. A distance of NaN is not
    /// below the limit either, so broken values fail too.
    /// </summary>
    static void Near(Vector3 wanted, Vector3 found) => Assert.True(Vector3.Distance(wanted, found) < 1e-4f, $"Expected {wanted}, but found {found}");

    [Fact]
    public void Children_move_with_their_parent_and_can_keep_their_place_under_a_new_one()
    {
        var parent = New("parent");
        var child = New("child", parent);
        child.LocalPosition = new(0, 0, 1);
        Near(new(0, 0, 1), child.Position);
        parent.Position = new(10, 0, 0);
        parent.LocalEuler = new(0, 90, 0);                  // the parent now faces along the x axis
        parent.LocalScale = new(2);
        // (0, 0, 1) is scaled to (0, 0, 2), turned to (2, 0, 0) and moved to (12, 0, 0).
        Near(new(12, 0, 0), child.Position);
        Near(Vector3.UnitX, child.Forward);
        // Directions ignore scale and keep length 1, whereas the point in the next check is scaled
        // by 2.
        Near(new(12, 1, 0), child.ToWorldDirection(Vector3.UnitY) + child.Position);
        Near(new(12, 2, 0), child.ToWorldPoint(Vector3.UnitY));
        Near(Vector3.UnitY, child.ToLocalPoint(new(12, 2, 0)));

        // By default the world pose is kept, so the scale of the lost parent moves into the child.
        // Going back under the parent restores the local values.
        child.SetParent(null);
        Near(new(12, 0, 0), child.Position);
        Near(new(2), child.LocalScale);
        child.SetParent(parent);
        Near(new(0, 0, 1), child.LocalPosition);
        // Now the local values are kept instead, and (0, 0, 1) becomes the world position.
        child.SetParent(null, keepWorldPose: false);
        Near(new(0, 0, 1), child.Position);
        // parent would end up below its own grandchild, and such a loop is refused.
        Assert.Throws<ArgumentException>(() => parent.SetParent(New("below", New("middle", parent))));
    }

    [Fact]
    public void Children_of_an_object_with_scale_0_keep_finite_positions()
    {
        var flat = New("flat");
        flat.LocalScale = Vector3.Zero;
        var child = New("child");
        child.Position = new(1, 2, 3);
        // Keeping the world pose means dividing by the scale of the parent, here 0. The local
        // position and scale become 0 instead of infinite or NaN, which shows once the parent has
        // scale 1 again.
        child.SetParent(flat);
        child.Position = new(4, 5, 6);
        flat.LocalScale = Vector3.One;
        Near(Vector3.Zero, child.Position);
        Near(Vector3.Zero, child.LocalScale);
    }

    [Fact]
    public void The_transform_of_a_destroyed_object_cannot_be_used()
    {
        var parent = New("parent");
        var child = New("child", parent);
        child.Position = Vector3.One;
        parent.Object.Destroying += _ => Near(Vector3.One, child.Position);     // during this event, the children still exist
        EngineObject.DestroyNow(parent.Object);
        // Destroying the parent has destroyed the child too. Reading, writing and calling methods
        // all have to throw.
        Assert.Throws<NullReferenceException>(() => child.Position);
        Assert.Throws<NullReferenceException>(() => child.LocalPosition = Vector3.Zero);
        Assert.Throws<NullReferenceException>(() => parent.LookAt(Vector3.One));
        Assert.Empty(_host.Errors);
    }

    [Fact]
    public void Children_can_be_found_by_path_and_reordered()
    {
        var root = New("root");
        Transform a = New("a", root), b = New("b", root), c = New("c", root), twin = New("a", root), leaf = New("leaf", a);
        a.Object.SetActive(false);
        // Both a and twin have this name. The first in sibling order is found, even though it is
        // inactive.
        Assert.Same(a, root.Find("a"));
        Assert.Same(leaf, root.Find("a/leaf"));
        // A plain name is looked up among direct children, so deeper objects need the full path.
        Assert.Null(root.Find("leaf"));
        Assert.Null(root.Find("b/leaf"));
        c.SiblingIndex = 0;
        Assert.Equal([c, a, b, twin], root);
        // An index beyond the end is taken as the last place, and the siblings behind the old
        // place move up by one.
        a.SiblingIndex = 99;
        Assert.Equal([c, b, twin, a], root);
        Assert.Equal(2, twin.SiblingIndex);
    }

    [Fact]
    public void Setting_a_direction_removes_the_previous_roll()
    {
        var subject = New("subject");
        subject.LocalEuler = new(0, 0, 50);
        subject.Forward = new(3, 0, 0);
        Near(Vector3.UnitX, subject.Forward);
        Near(Vector3.UnitY, subject.Up);
        // Facing +X with +Y up, the right side is -Z, as the axes are left-handed.
        Near(-Vector3.UnitZ, subject.Right);
        subject.Up = Vector3.UnitZ;
        Near(Vector3.UnitZ, subject.Up);
        subject.Position = new(0, 0, 5);
        subject.LookAt(Vector3.Zero);
        Near(-Vector3.UnitZ, subject.Forward);
        subject.LocalEuler = new(0, -90, 0);
        // Angles are read back in the range from 0 to 360, so -90 returns as 270.
        Near(new(0, 270, 0), subject.LocalEuler);
        subject.Rotation = default;                         // a new rotation in a script contains only zeros, and has to mean "not rotated"
        Near(new(1, 2, 3), subject.ToWorldDirection(new(1, 2, 3)));
        Assert.Empty(_host.Errors);
    }
}
