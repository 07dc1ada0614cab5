// The sight of a rifle: a camera of its own looks along the aim.
namespace Korvel.Vosk;

public sealed partial class PointAimWindow
{
    /// <summary>How much further than another way the one up over the sight seems: beside the player is where signs are looked for.</summary>
    const float Unlikely = 3;

    /// <summary>Side of the sight at size 1.</summary>
    const float ZoomSide = 300;

    /// <summary>The black tube round the sight, as its template draws it: its wall, and its radius as a part of the side of a large sight.</summary>
    const float TubeWall = 110, TubePart = 0.7115f;

    /// <summary>The same for all levels: a picture that was drawn once stays in the memory of the graphics card.</summary>
    static readonly RenderTexture ZoomPicture = new(512, 512);

    [Authored] Camera _zoomCameraTemplate = null!;
    [Authored] RawImage _zoomImage = null!;
    [Authored] RectTransform _zoomBlock = null!;
    [Authored] SceneObject _zoomBack = null!;

    Camera? _zoomCamera;
    Transform? _body;

    /// <param name="zoom">How much larger things are than beside the sight.</param>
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

    /// <summary>The shortest way out of the dark tube for what has to be seen while he looks through it.</summary>
    /// <param name="area">On the canvas.</param>
    /// <param name="isFree">Whether there is room where it would go.</param>
    [NotForScripts]
    public Vector2 FindWayBesideSight(Rect area, Func<Vector2, bool> isFree)
    {
        if (!_zoomBack.ActiveInScene)
            return default;
        float tube = MathF.Max(_zoomBlock.Size.X / 2 + TubeWall, _zoomBlock.Size.X * TubePart);
        var middle = _target.AnchoredPosition;
        float aside = MathF.Max(0, MathF.Max(area.X - middle.X, middle.X - area.Right)), up = MathF.Max(0, MathF.Max(area.Y - middle.Y, middle.Y - area.Top));
        if (aside * aside + up * up >= tube * tube)
            return default;
        float wide = MathF.Sqrt(tube * tube - up * up), high = MathF.Sqrt(tube * tube - aside * aside);
        Vector2[] ways = [new(0, middle.Y - high - area.Top), new(middle.X + wide - area.X, 0), new(middle.X - wide - area.Right, 0), new(0, middle.Y + high - area.Y)];
        return ways.Where(isFree).DefaultIfEmpty().MinBy(static way => way.Y > 0 ? way.Y * Unlikely : way.Length());
    }

    void WakeZoomCamera() => SetZoomWorks(_zoomBlock.Object.ActiveSelf);

    /// <summary>Switches the camera of the sight off, and the dark around it: nobody sees its picture while the window is hidden.</summary>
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
        (_zoomCamera.Transform.Position, _zoomCamera.Transform.Rotation) = (ray.Origin, Maths.LookRotation(ray.Direction));
    }
}
