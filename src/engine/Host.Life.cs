namespace Korvel.Engine;

public sealed partial class Host
{
    public void Dispose() => _current = null;
}
