namespace Korvel.Vosk;

/// <summary>Shows the items that the player has just received, one by one.</summary>
public sealed class RewardOpenWindow : ParameterlessWindow, INews
{
    [Authored] Button? _closeButton, _nextButton;
    [Authored] Button _claimButton = null!;
    [Authored] SceneObject? _tipText;
    [Authored] Transform _container = null!, _bigItemView = null!;
    [Authored] RewardItemView _template = null!;

    /// <summary>Explains why the player gets these items. Hidden unless <see cref="SetReason"/> is called.</summary>
    [Authored] Localize _reason = null!;

    readonly List<Item> _items = [];
    RewardItemView? _currentShowItem;
    int _currentItemIndex;

    public override int ZOrder => -10;

    public void SetReason(string term)
    {
        _reason.Object.SetActive(true);
        _reason.Term = term;
    }

    /// <summary>Adds an item. Has to be called before the window is shown.</summary>
    public void AddItems(Item item)
    {
        _items.Add(item);
        ShowNextItem();
    }

    public void Next()
    {
        if (_currentItemIndex == -1)
        {
            Close();
            return;
        }
        if (++_currentItemIndex < _items.Count)
        {
            ShowNextItem();
            RewardItemView.Ring();
            return;
        }
        _currentItemIndex = -1;
        _currentShowItem.OrNull()?.Object.SetActive(false);
        ShowItems();
        _claimButton.Object.SetActive(true);
        _closeButton.OrNull()?.Object.SetActive(false);
        _tipText.OrNull()?.SetActive(false);
    }

    protected override void OnInit()
    {
        _claimButton.Clicked.Add(Close);
        _closeButton.OrNull()?.Clicked.Add(Close);
        _nextButton.OrNull()?.Clicked.Add(Next);
    }

    protected override void OnShowed()
    {
        _container.DestroyChilds();
        _currentItemIndex = 0;
        _claimButton.Object.SetActive(false);
        _closeButton.OrNull()?.Object.SetActive(true);
        _tipText.OrNull()?.SetActive(false);
        RewardItemView.Ring();
        if (_items.Count > 1)
            ShowNextItem();
        else
            Next();
    }

    /// <summary>Updates the currency counters after the window is closed, so that the player sees them count up.</summary>
    protected override void OnHidden() => UI.GetWindow<StockCountersWindow>()?.SyncCounters(false);

    void ShowNextItem()
    {
        if (_items.Count == 0)
            return;
        if (_currentShowItem.IsAlive())
            Destroy(_currentShowItem.Object);
        _tipText.OrNull()?.SetActive(true);
        _currentShowItem = CreateItemView(_items[Math.Max(_currentItemIndex, 0)], _bigItemView);
    }

    void ShowItems()
    {
        RewardItemView.FitRow(_container, _items.Count);
        foreach (var item in _items)
            CreateItemView(item, _container).PlayShowEffect();
    }

    RewardItemView CreateItemView(Item item, Transform parent)
    {
        var view = Assets.Create(_template, parent);
        view.SetReward(item);
        return view;
    }
}
