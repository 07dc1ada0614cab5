namespace Korvel.Vosk;

/// <summary>Emits objects that drift forward, such as leaves.</summary>
public sealed class ClusterEmitter : Component
{
    [Authored] public List<SceneObject> Clusters = [];
    [Authored] public int MaxClusters;

    /// <summary>Speed of the objects in metres per second, despite the name.</summary>
    [Authored] public float ClusterAcceleration;

    /// <summary>Seconds until the next object appears.</summary>
    [Authored] public float SpawnRate = 1;

    /// <summary>Seconds until an object disappears.</summary>
    [Authored] public float LifeTime = 1;

    /// <summary>Smallest and largest scale of an object.</summary>
    [Authored] public Vector2 Size = Vector2.One;

    /// <summary>Each object appears inside a circle around the emitter. The radius of the circle is a random number from X to Y, in metres.</summary>
    [Authored] public Vector2 Shape;

    readonly List<SceneObject> _clusters = [];
    readonly List<float> _clustersLifetime = [];

    protected override void OnFirstRun()
    {
        for (int i = 0; i < MaxClusters; i++)
        {
            var cluster = Instantiate(Clusters.RandomValue());
            cluster.SetActive(false);
            Put(cluster, Transform.Position);
            _clusters.Add(cluster);
            _clustersLifetime.Add(0);
        }
        StartRoutine(Spawn());
    }

    protected override void OnUpdate()
    {
        for (int i = 0; i < _clusters.Count; i++)
        {
            if (!_clusters[i].ActiveSelf)
                continue;
            _clusters[i].Transform.Position += Transform.Forward * ClusterAcceleration * Clock.DeltaTime;
            if (_clustersLifetime[i] >= LifeTime)
                _clusters[i].SetActive(false);
            else
                _clustersLifetime[i] += Clock.DeltaTime;
        }
    }

    protected override void OnDestroyed()
    {
        if (Host.Exists)
            _clusters.ForEach(static cluster => Destroy(cluster));      // they are not children of the emitter, and can be in another scene
    }

    IEnumerator Spawn()
    {
        while (true)
        {
            int free = _clusters.FindIndex(cluster => !cluster.ActiveSelf);
            if (free >= 0)
            {
                var aside = Maths.ProjectOnPlane(Dice.InSphere(), Transform.Forward) * Dice.Float(Shape.X, Shape.Y);
                Put(_clusters[free], Transform.Position + aside);
                _clusters[free].SetActive(true);
                _clustersLifetime[free] = 0;
            }
            yield return new WaitSeconds(SpawnRate);
        }
    }

    void Put(SceneObject cluster, Vector3 position)
    {
        cluster.Transform.Position = position;
        cluster.Transform.Rotation = Dice.Rotation();
        cluster.Transform.LocalScale = new(Dice.Float(Size.X, Size.Y));
    }
}
