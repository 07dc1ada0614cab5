using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>Base of tests that use the game's windows. A test fails if the game has logged an error.</summary>
public abstract class WindowTests : IDisposable
{
    protected readonly WindowStage _stage = new();

    public virtual void Dispose()
    {
        GC.SuppressFinalize(this);
        try
        {
            Assert.Empty(_stage.Host.Errors);
        }
        finally
        {
            _stage.Dispose();
        }
    }

    protected static string TextOf(Component window, string path) => window.Transform.Find(path)!.GetComponent<Label>()!.Text;

    protected static bool IsSeen(Component window, string path) => window.Transform.Find(path)!.Object.ActiveInScene;
}
