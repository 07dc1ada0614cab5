namespace Korvel.Vosk.Core;

public static partial class Extensions
{
    sealed class ComponentsLists
    {
        public readonly List<(bool Busy, IList List)> All = [];
    }

    /// <summary>Returns an empty list. Give it back with ReleaseComponentsList, so that other code can reuse it.</summary>
    public static List<T> RequestComponentsList<T>()
    {
        var comp_lists = Host.Current.Store<ComponentsLists>().All;
        for (int i = 0; i < comp_lists.Count; i++)
            if (comp_lists[i] is { Busy: false, List: List<T> free })
            {
                comp_lists[i] = (true, free);
                return free;
            }
        var made = new List<T>();
        comp_lists.Add((true, made));
        return made;
    }

    public static void ReleaseComponentsList<T>(List<T> lst)
    {
        var comp_lists = Host.Current.Store<ComponentsLists>().All;
        for (int i = 0; i < comp_lists.Count; i++)
            if (ReferenceEquals(comp_lists[i].List, lst))
            {
                lst.Clear();
                comp_lists[i] = (false, lst);
                return;
            }
    }
}
