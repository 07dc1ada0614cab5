namespace Korvel.Vosk.Core;

/// <summary>Hides and shows all windows with the space bar, for recording videos. Not in use: OnCreated removes the component.</summary>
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
            _windows.Clear();                   // the game has opened other windows, so the hidden ones are not shown again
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
