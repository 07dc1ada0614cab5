namespace Korvel.Vosk;

/// <summary>Lets developers test paths. The key A makes the object take another path at the next junction.</summary>
public sealed class CubeMover : Component
{
    SplineFollower _follower = null!;
    bool _needChangedSpline;

    protected override void OnFirstRun()
    {
        _follower = Object.AsComponent<SplineFollower>();
        _follower.NodesPassed += OnNode;
    }

    protected override void OnUpdate() => _needChangedSpline |= Settings.BuildSettings.CHEATS_ENABLE && Keyboard.Current.WentDown('A');

    public void OnNode(List<(SplineNode Node, int Point)> passed)
    {
        if (!_needChangedSpline)
            return;
        _needChangedSpline = false;
        var (node, point) = passed[0];
        Log.Info($"Reached node {node.Name} connected at point {point}  {passed.Count}");
        var connections = node.Connections;
        if (connections.Count < 2)
            return;
        int current = GetCurrentConnectionFrom(connections, point), next = Dice.Int(0, connections.Count);
        if (next == current)
            next = connections.GetNextLoopedIndex(current);
        SwitchSpline(connections[current], connections[next]);
    }

    public void SwitchSpline(SplineNode.Connection from, SplineNode.Connection to) => _follower.ChangeOver(from.Point, to, turns: true);

    public int GetCurrentConnectionFrom(List<SplineNode.Connection> connections, int pointIndex) =>
        Math.Max(0, connections.FindIndex(connection => ReferenceEquals(connection.Spline, _follower.spline) && connection.Point == pointIndex));
}
