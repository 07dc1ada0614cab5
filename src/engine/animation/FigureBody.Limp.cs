// Lets a figure get up from where physics has left its limp body.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public sealed partial class FigureBody
{
    /// <summary>Seconds in which a body that was limp changes into its next pose or movement.</summary>
    const float AfterLimp = 0.35f;

    /// <summary>The bones of the limp body at the end of its fall.</summary>
    readonly BonePlace[] _lying = new BonePlace[(int)Bone.Count];

    /// <summary>Seconds until the body has changed completely into its next pose.</summary>
    float _limpLeft;

    readonly record struct BonePlace(Vector3 Position, Quaternion Rotation)
    {
        public static BonePlace Of(Transform bone) => new(bone.LocalPosition, bone.LocalRotation);

        public BonePlace Blend(BonePlace other, float part) => new(Vector3.Lerp(Position, other.Position, part), Maths.Slerp(Rotation, other.Rotation, part));

        /// <summary>Returns this place relative to another one. <see cref="On"/> is the opposite.</summary>
        public BonePlace From(BonePlace origin)
        {
            var back = Quaternion.Conjugate(origin.Rotation);
            return new((Position - origin.Position).Turned(back), back * Rotation);
        }

        public BonePlace On(BonePlace origin) => new(origin.Position + Position.Turned(origin.Rotation), origin.Rotation * Rotation);
    }

    /// <summary>Whether physics moves the bones: see <see cref="LimpBody"/>.</summary>
    internal bool IsLimp { get; set; }

    /// <summary>Lets the figure take poses again, and moves its scene object. At first, the bones stay where they are.</summary>
    internal void EndLimp(Vector3 position, Vector3 ahead)
    {
        var bones = Array.ConvertAll(_bones, static bone => (bone.Position, bone.Rotation));
        (Transform.Position, Transform.Rotation) = (position, Maths.LookRotation(ahead));
        for (int i = 0; i < _bones.Length; i++)
        {
            (_bones[i].Position, _bones[i].Rotation) = bones[i];
            _lying[i] = BonePlace.Of(_bones[i]);
        }
        (IsLimp, _limpLeft) = (false, AfterLimp);
    }

    /// <summary>Moves the bones from where they lay to the current pose. The body turns as a whole, so that it rolls over if it lay on its face.</summary>
    void GetUp(float time)
    {
        if (_limpLeft <= 0)
            return;
        _limpLeft -= time;
        float part = 1 - Noise.Step(0, AfterLimp, _limpLeft);
        var (lying, moving) = (_lying[0], BonePlace.Of(_bones[0]));
        var hips = lying.Blend(moving, part);
        for (int i = 0; i < _bones.Length; i++)
        {
            var now = BonePlace.Of(_bones[i]);
            now = i == (int)Bone.Weapon ? _lying[i].Blend(now, part) : _lying[i].From(lying).Blend(now.From(moving), part).On(hips);
            (_bones[i].LocalPosition, _bones[i].LocalRotation) = (now.Position, now.Rotation);
        }
    }
}
