namespace Korvel.Vosk.Core;

/// <summary>For whoever films the game: the space bar hides all windows and brings them back. It is switched off, and removes itself at once.</summary>
public sealed class CreativeHotkeys : Component
{
    readonly List<Window> _windows = new(10);

    protected override void OnCreated() => DestroyNow(this);

    protected override void OnUpdate()
    {
        if (!Keyboard.Current.WentDown(' '))
            return;
        bool wereHidden = _windows.Count > 0;
        if (UI.VisibleCount() > 0)
            _windows.Clear();                   // the game has gone on and shows others
        if (wereHidden)
        {
            _windows.ForEach(static window => window.Show());
            _windows.Clear();
            return;
        }
        _windows.AddRange(UI.GetVisibleStack());
        _windows.ForEach(static window => window.Hide());
    }
}
