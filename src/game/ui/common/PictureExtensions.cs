namespace Korvel.Vosk;

public static partial class Extensions
{
    /// <summary>Rotation in degrees that turns the side of a model to the camera.</summary>
    static readonly Vector3 FromTheSide = new(0, 90, 0);

    public static void LoadByPath(this Image image, string path) => image.Sprite = Assets.Load<Sprite>(path);

    public static void LoadByPath(this RawImage image, string path) => (image.Source, image.Sprite) = (null, Assets.Load<Sprite>(path));

    /// <summary>Shows a currency as a 3D model, or as an icon if it has no model.</summary>
    public static void LoadStockIcon(this RawImage image, ProtoStock stock)
    {
        if (stock.prefab.Length > 0)
        {
            if (!RenderObjectCamera.TryGetExists(stock.prefab, out var camera))
            {
                camera = Assets.Create<RenderObjectCamera>("UI/RenderObjectCamera");
                camera.Init(stock.prefab);
                camera.SetStartRotation(FromTheSide);
                camera.SetupAnimation();
            }
            image.Source = camera.RenderTexture;
        }
        else if (stock.icon.Length > 0)
            image.LoadByPath(stock.icon);
    }
}
