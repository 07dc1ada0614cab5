// The scope of a rifle. It shows the image of a second camera.
namespace Korvel.Vosk;

public sealed partial class PointAimWindow
{
    /// <summary>A warning sign under the scope moves to the nearest free place. Places above the sign count as this many times farther away.</summary>
    const float UpwardFactor = 3;

    /// <summary>Width and height of the scope after SetZoomSize(1), in canvas units.</summary>
    const float ZoomSide = 300;

    /// <summary>Thickness of the black ring around a small scope, in canvas units.</summary>
    const float RingThickness = 110;

    /// <summary>Outer radius of the black ring around a large scope, divided by the width of the scope.</summary>
    const float LargeRingRadius = 0.7115f;

    /// <summary>The image in the scope. All fights share it, because the memory of such an image is never released.</summary>
    static readonly RenderTexture ZoomPicture = new(512, 512);

    [Authored] Camera _zoomCameraTemplate = null!;
    [Authored] RawImage _zoomImage = null!;
    [Authored] RectTransform _zoomBlock = null!;
    [Authored] SceneObject _zoomBack = null!;

    Camera? _zoomCamera;
    Transform? _body;

    /// <param name="zoom">Magnification, compared with the main camera.</param>
    public void EnableZoom(float zoom)
    {
        if (!_zoomCamera.IsAlive())
        {
            _zoomCamera = Assets.Create(_zoomCameraTemplate);
            _zoomImage.Source = _zoomCamera.Target = ZoomPicture;
        }
        _zoomCamera.Unseen = _body;
        _zoomCamera.FieldOfView = CameraManager.Main.FieldOfView * (_zoomImage.Rect.Height / UI.Canvas.Size.Y) / zoom;
        LookAlongAim();
        SetZoomVisible(true);
    }

    public void DisableZoom() => SetZoomVisible(false);

    public void SetZoomSize(float size) => _zoomBlock.Size = new(size * ZoomSide);

    /// <summary>Returns how far an area has to move so that the scope does not cover it. Zero if there is no free place.</summary>
    /// <param name="area">The area in canvas units.</param>
    /// <param name="isFree">Receives a possible move, and returns whether the area has enough room at its new place.</param>
    [NotForScripts]
    public Vector2 FindWayBesideSight(Rect area, Func<Vector2, bool> isFree)
    {
        if (!_zoomBack.ActiveInScene)
            return default;
        float ring = MathF.Max(_zoomBlock.Size.X / 2 + RingThickness, _zoomBlock.Size.X * LargeRingRadius);
        var middle = _target.AnchoredPosition;
        float aside = MathF.Max(0, MathF.Max(area.X - middle.X, middle.X - area.Right));
        float up = MathF.Max(0, MathF.Max(area.Y - middle.Y, middle.Y - area.Top));
        if (aside * aside + up * up >= ring * ring)
            return default;
        float wide = MathF.Sqrt(ring * ring - up * up), high = MathF.Sqrt(ring * ring - aside * aside);
        var toBottom = new Vector2(0, middle.Y - high - area.Top);
        var toRight = new Vector2(middle.X + wide - area.X, 0);
        var toLeft = new Vector2(middle.X - wide - area.Right, 0);
        var toTop = new Vector2(0, middle.Y + high - area.Y);
        Vector2[] moves = [toBottom, toRight, toLeft, toTop];
        return moves.Where(isFree).DefaultIfEmpty().MinBy(static move => move.Y > 0 ? move.Y * UpwardFactor : move.Length());
    }

    void WakeZoomCamera() => SetZoomWorks(_zoomBlock.Object.ActiveSelf);

    /// <summary>Switches off the scope's camera until the window appears again.</summary>
    void RestZoomCamera() => SetZoomWorks(false);

    void SetZoomVisible(bool isVisible)
    {
        SetZoomWorks(isVisible && IsVisible());
        _zoomBlock.Object.SetActive(isVisible);
    }

    void SetZoomWorks(bool works)
    {
        _zoomCamera.OrNull()?.Object.SetActive(works);
        _zoomBack.SetActive(works);
    }

    void LookAlongAim()
    {
        if (!_zoomCamera.IsAlive())
            return;
        var aim = GetScreenAimPos();
        var ray = CameraManager.Main.ScreenRay(new(aim.X, aim.Y));
        _zoomCamera.Transform.Position = ray.Origin;
        _zoomCamera.Transform.Rotation = Maths.LookRotation(ray.Direction);
    }
}
