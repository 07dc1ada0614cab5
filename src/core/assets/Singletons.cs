namespace Korvel.Vosk.Core;

/// <summary>A service that is loaded with a scene and stays until the game ends. Instance is null until the service is loaded.</summary>
public abstract class Singleton<T> : Component where T : Singleton<T>
{
    sealed class Found
    {
        public T? Instance;
    }

    public static T? Instance
    {
        get
        {
            var found = Host.Current.Store<Found>();
            return found.Instance.IsAlive() ? found.Instance : Search(found);
        }
    }

    static T? Search(Found found)
    {
        found.Instance = Scenes.FindFirst<T>();
        if (found.Instance is { } instance)
            Persist(instance.Object);
        return found.Instance;
    }
}

/// <summary>A service that creates itself on first use and stays until the game ends.</summary>
public abstract class LazySingleton<T> : Component where T : LazySingleton<T>, new()
{
    sealed class Made
    {
        public readonly T Instance = CreateSingleton();
    }

    public static T Instance => Host.Current.Store<Made>().Instance;

    static T CreateSingleton()
    {
        var holder = new SceneObject(typeof(T).Name + " (singleton)");
        Persist(holder);
        return holder.AddComponent<T>();
    }
}
