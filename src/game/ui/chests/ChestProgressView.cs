namespace Korvel.Vosk;

/// <summary>Shows how full a chest is, and counts up when the chest gets more points.</summary>
public sealed class ChestProgressView : Component
{
    const float Full = 0.99f;

    [Authored] SceneObject _view = null!;
    [Authored] Slider _filler = null!;
    [Authored] Image _icon = null!;
    [Authored] Label _text = null!;
    [Authored] float _changeTime = 0.8f;
    [Authored] EnumChestPlacement _placement = EnumChestPlacement.SAGA_PROGRESS;
    [Authored] Button? _chestInfoButton;

    uint _location, _currentProgress;
    Chest? _chest;
    Tween? _changing;

    /// <summary>Raised when the bar has finished counting up, or when a full chest is shown without counting.</summary>
    public event Action? OnProgressEnd;

    public bool IsFull => _filler.Normalized >= Full;

    /// <param name="gained">Points that the chest has just received. Null to show the bar without an animation.</param>
    public void Init(uint location, uint? gained = null)
    {
        _location = location;
        var chest = Save.Chests.GetChest(_placement, location);
        _view.SetActive(chest != null);
        if (chest != null)
            Init(chest, gained);
    }

    public void Init(Chest chest, uint? gained = null)
    {
        (_chest, _location) = (chest, chest.LocationId);
        SetIcon(G.Configs.Get<ConfLootChest>(chest.ProtoId).closed_icon);
        if (gained is not { } points)
        {
            SetProgress(chest.Progress);
            return;
        }
        SetProgress((uint)Math.Max(0, (long)chest.Progress - points));
        DoProgress(chest.Progress, _changeTime);
    }

    public void SetIcon(string path) => _icon.Sprite = Resources.Load<Sprite>(path);

    public void SetProgress(uint progress)
    {
        _changing?.Kill();
        _currentProgress = progress;
        Show(progress);
        if (IsFull)
            OnProgressEnd?.Invoke();
    }

    public void DoProgress(uint progress, float time)
    {
        _changing?.Kill();
        float from = _currentProgress;
        _currentProgress = progress;
        _changing = Tweens.Float(from, progress, time, Show).OnCompleted(() => OnProgressEnd?.Invoke()).OwnedBy(this);
    }

    protected override void OnCreated()
    {
        Save.Chests.OnDataChanged += OnDataChanged;
        Save.Chests.OnDataRemoved += OnDataRemoved;
        _chestInfoButton.OrNull()?.Clicked.Add(() =>
        {
            G.Metrics.AddEvent("UI", "open_chest_progression_info", $"{_chest!.LocationId}");
            UI.Show<ChestInfoWindow, ConfLootChest>(G.Configs.Get<ConfLootChest>(_chest.ProtoId));
        });
    }

    protected override void OnDestroyed()
    {
        Save.Chests.OnDataChanged -= OnDataChanged;
        Save.Chests.OnDataRemoved -= OnDataRemoved;
    }

    void Show(float progress)
    {
        _filler.Normalized = _chest!.MaxProgress == 0 ? 1 : progress / _chest.MaxProgress;
        _text.Text = $"{(uint)progress} / {_chest.MaxProgress}";
    }

    bool IsShown(Chest chest) => chest.Placement == _placement && chest.LocationId == _location;

    void OnDataChanged(Chest chest)
    {
        if (!IsShown(chest))
            return;
        _view.SetActive(true);
        if (chest != _chest)
            Init(chest);
        else if (_currentProgress < chest.Progress)
            DoProgress(chest.Progress, _changeTime);
        else
            SetProgress(chest.Progress);
    }

    void OnDataRemoved(Chest chest)
    {
        if (IsShown(chest))
            _view.SetActive(false);
    }
}
