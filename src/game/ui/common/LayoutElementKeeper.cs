namespace Korvel.Vosk;

/// <summary>A list with one view for each piece of data. While the list is empty, it can show a placeholder.</summary>
public abstract class LayoutElementKeeper<TView, TData> : Component where TView : Component
{
    [Authored] protected Transform _container = null!;
    [Authored] protected TView _spawnElement = null!;
    [Authored] protected SceneObject? _empty;

    public bool IsEmpty => _container.ChildCount == 0;

    public virtual void AddElements(IEnumerable<TData> elements)
    {
        foreach (var element in elements)
            AddElement(element);
        _empty.OrNull()?.SetActive(IsEmpty);
    }

    public abstract TView AddElement(TData data);

    public void Clear()
    {
        _container.DestroyChilds();
        _empty.OrNull()?.SetActive(true);
    }

    /// <summary>Adds a view without data.</summary>
    public TView AddElement()
    {
        var view = Assets.Create(_spawnElement, _container);
        view.Object.SetActive(true);
        return view;
    }
}
