namespace Korvel.Engine;

public abstract partial class EngineObject
{
    /// <summary>Copies an object and all its children. If the template is a component, its whole object is copied.</summary>
    /// <param name="parent">The copy keeps its local position below this parent. Without a parent, it joins the active scene.</param>
    public static T Instantiate<T>(T template, Transform? parent = null) where T : EngineObject
    {
        if (!template.IsAlive())
            throw new ArgumentNullException(nameof(template), "The template is missing or destroyed");
        return (T)Cloning.Copy(template, parent);
    }

    /// <summary>Destroys an object at the end of the frame, or after a delay in seconds.</summary>
    public static void Destroy(EngineObject? subject, float delay = 0)
    {
        if (subject.IsAlive())
            Host.Current.Lifecycle.DestroyLater(subject, delay);
    }

    /// <summary>Destroys an object and all its children immediately.</summary>
    public static void DestroyNow(EngineObject? subject)
    {
        if (subject.IsAlive())
            Host.Current.Lifecycle.Remove(subject);
    }

    /// <summary>Moves the root of an object to the scene that is never unloaded.</summary>
    public static void Persist(SceneObject subject) => Host.Current.Scenes.Persistent.Take(subject.Transform.Root.Object);
}
