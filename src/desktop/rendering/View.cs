namespace Korvel.Desktop;

/// <summary>Position and directions of a camera. ToScreen converts positions in the world into positions on the screen.</summary>
readonly struct View
{
    // Converts depths: System.Numerics returns them from 0 to 1, but OpenGL needs -1 to 1.
    static readonly Matrix4x4 ToOpenGlDepth = new(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 2, 0, 0, 0, -1, 1);

    /// <param name="half">Half the width and height that the camera sees at a distance of 1.</param>
    public View(Vector3 eye, Quaternion turn, Vector2 half, float near, float far, bool isOrthographic = false)
    {
        Eye = eye;
        Right = Vector3.Transform(Vector3.UnitX, turn);
        Up = Vector3.Transform(Vector3.UnitY, turn);
        Ahead = Vector3.Transform(Vector3.UnitZ, turn);
        var toEye = Matrix4x4.CreateTranslation(-eye) * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(turn));
        ToScreen = toEye * (isOrthographic
            ? Matrix4x4.CreateOrthographicLeftHanded(2 * half.X, 2 * half.Y, near, far)
            : Matrix4x4.CreatePerspectiveLeftHanded(2 * half.X * near, 2 * half.Y * near, near, far)) * ToOpenGlDepth;
    }

    public static View Of(Camera camera) => new(camera.Transform.Position, camera.Transform.Rotation, camera.HalfSize,
        camera.Near, camera.Far, camera.IsOrthographic);

    public Vector3 Eye { get; }
    public Vector3 Right { get; }
    public Vector3 Up { get; }
    public Vector3 Ahead { get; }
    public Matrix4x4 ToScreen { get; }

    /// <summary>Returns the matrix for drawing shadows. It shows the ground around a point, as seen from the sun.</summary>
    public static Matrix4x4 Sunward(Vector3 sun, Vector3 middle, float radius) =>
        Matrix4x4.CreateLookAtLeftHanded(middle + sun * 60, middle, Vector3.UnitY)
        * Matrix4x4.CreateOrthographicLeftHanded(2 * radius, 2 * radius, 1, 120) * ToOpenGlDepth;
}
