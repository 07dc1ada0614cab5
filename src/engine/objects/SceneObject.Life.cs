/*
 * Gives SceneObject a private EnterScene method that does nothing.
 */
namespace Korvel.Engine;

public sealed partial class SceneObject
{
    void EnterScene() { }
}
