namespace Korvel.Engine;

public abstract partial class EngineObject
{
    /// <summary>
    /// A copy of a whole object, with everything below it; for a component, a copy of its object, of which the copied
    /// component is returned. Under a parent it keeps the template's local place, otherwise it joins the active scene.
    /// </summary>
    public static T Instantiate<T>(T template, Transform? parent = null) where T : EngineObject
    {
        if (!template.IsAlive())
            throw new ArgumentNullException(nameof(template), "There is no template to copy, or it has been destroyed");
        return (T)Cloning.Copy(template, parent);
    }

    /// <summary>Goes at the end of the frame, or after scaled seconds. Until then it is fully alive.</summary>
    public static void Destroy(EngineObject? subject, float delay = 0)
    {
        if (subject.IsAlive())
            Host.Current.Lifecycle.DestroyLater(subject, delay);
    }

    /// <summary>Goes at once, with everything below it.</summary>
    public static void DestroyNow(EngineObject? subject)
    {
        if (subject.IsAlive())
            Host.Current.Lifecycle.Remove(subject);
    }

    /// <summary>Keeps an object when its scene is unloaded.</summary>
    public static void Persist(SceneObject subject) => Host.Current.Scenes.Persistent.Take(subject.Transform.Root.Object);
}
