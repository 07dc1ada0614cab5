namespace Korvel.Vosk
{
    /// <summary>A red laser that warns of a shot. It fades in while the shooter aims.</summary>
    [ScriptType]
    public sealed class GunLaser : Component
    {
        static readonly Color Red = new(1, 0, 0, 1), Glow = new(1, 0.19f, 0.09f, 0.45f);

        [Authored] LineView _lineRenderer = null!;
        [Authored] LineView? _glow;             // wider and softer, because the line alone is too thin from afar

        public Transform transform => Transform;

        public void Init(Vector3 pos1, Vector3 pos2, float time)
        {
            SetPositions(pos1, pos2);
            Tweens.Float(0, 1, time, part =>
            {
                _lineRenderer.StartColor = _lineRenderer.EndColor = Color.Lerp(Color.Clear, Red, part);
                if (_glow is not null)
                    _glow.StartColor = _glow.EndColor = Color.Lerp(Color.Clear, Glow, part);
            }).Eased(Ease.InQuad).OwnedBy(this);
        }

        public void SetPositions(Vector3 pos1, Vector3 pos2)
        {
            Draw(_lineRenderer);
            if (_glow != null)
                Draw(_glow);

            void Draw(LineView line)
            {
                line.Count = 2;
                (line[0], line[1]) = (pos1, pos2);
            }
        }
    }
}

namespace ecs
{
    public struct GunLaserComponent
    {
        public GunLaser? GunLaser;

        /// <summary>Does not destroy the previous laser.</summary>
        public void Create(string path) => GunLaser = Assets.Create<GunLaser>(path);
    }
}
