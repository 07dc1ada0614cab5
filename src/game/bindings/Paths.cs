using quill;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class Paths
{
    public static List<Entity> FindPaths()
    {
        var found = new List<Entity>();
        foreach (var path in new FilterQuery().With<ecs.DTPath>().In(Worlds.Level))
            found.Add(path);
        return found;
    }

    /// <summary>The spline that leads over and the one it leads to; nothing where no single one connects them.</summary>
    public static List<SplineComputer> Follower_BuildPath(Entity follower, Entity spline)
    {
        const float ahead = 0.05f;
        var rider = follower.Get<ecs.DTPathFollower>().Follower!;
        var (own, target) = (rider.spline!, spline.Get<ecs.DTPath>().Spline!);
        foreach (var (node, _) in own.NodesBetween((own.Project(rider.Transform.Position) + ahead) % 1, 1))
            foreach (var connection in node.Connections)
                if (!ReferenceEquals(connection.Spline, own)
                    && connection.Spline.NodesBetween(0, 1) is { Count: > 1 } nodes && nodes.Exists(other => other.Node.Find(target) != null))
                    return [connection.Spline, target];
        return [];
    }

    /// <summary>Until the follower has passed a junction with that spline; from there it rides on it.</summary>
    public static Coroutine Follower_MoveToPath(VM vm, Entity follower, SplineComputer spline) =>
        CoroutinePool.New<SwitchWait>(vm).For(follower.Get<ecs.DTPathFollower>().Follower!, spline);

    sealed class SwitchWait : Coroutine
    {
        SplineFollower? _follower;
        SplineComputer? _target;
        bool _isCompleted;

        public SwitchWait For(SplineFollower follower, SplineComputer target)
        {
            (_follower, _target) = (follower, target);
            follower.NodesPassed += OnNodes;
            return this;
        }

        public override void Tick(VM.Frame frame, VM.ExecState exec, ref BHS status)
        {
            if (!_isCompleted)
                status = BHS.RUNNING;
        }

        public override void Cleanup(VM.Frame frame, VM.ExecState exec)
        {
            if (_follower is { } follower)
                follower.NodesPassed -= OnNodes;
            (_follower, _target, _isCompleted) = (null, null, false);
        }

        /// <summary>What it has gone beyond the junction it also goes on the new spline.</summary>
        void OnNodes(List<(SplineNode Node, int Point)> passed)
        {
            var (node, point) = passed[0];
            if (_isCompleted || node.Find(_follower!.spline!) == null || node.Find(_target!) is not { } connection)
                return;
            float beyond = MathF.Abs(_follower.Percent - _follower.spline!.PercentOf(point)) * _follower.spline.Length;
            _follower.spline = _target;
            _follower.SetPercent(_target!.PercentOf(connection.Point) + beyond * _follower.Direction / _target.Length);
            _isCompleted = true;
        }
    }
}
