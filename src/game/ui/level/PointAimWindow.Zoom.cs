// The sight of a rifle: a camera of its own looks along the aim.
namespace Korvel.Vosk;

public sealed partial class PointAimWindow
{
    /// <summary>Side of the sight at size 1.</summary>
    const float ZoomSide = 300;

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
