namespace Korvel.Vosk;

/// <summary>Shows the items from a chest one by one. The player owns them already.</summary>
[ScriptType]
public sealed class ChestsOpenWindow : ParameterlessWindow, INews
{
    [Authored] Image _chestImage = null!;
    [Authored] ChestOpenAnimationEvents _chestOpenAnimationEvents = null!;
    [Authored] Button _closeButton = null!, _claimButton = null!, _nextButton = null!;
    [Authored] SceneObject _tipText = null!;
    [Authored] Transform _container = null!, _bigItemView = null!;
    [Authored] RewardItemView _template = null!;

    List<Item> _items = [];

    ConfLootChest _chestConf = null!;
    RewardItemView? _currentShowItem;
    int _currentItemIndex;
    bool _isViewClosed;

    public override int ZOrder => -10;

    public void InitChest(ConfLootChest conf, List<Item> items)
    {
        _chestConf = conf;
        _items = [.. items];
        _isViewClosed = true;
        _chestImage.Sprite = Resources.Load<Sprite>(conf.closed_icon);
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
            _chestOpenAnimationEvents.OpenNext();
            return;
        }
        _currentItemIndex = -1;
        if (_currentShowItem.IsAlive())
            Destroy(_currentShowItem.Object);
        _chestOpenAnimationEvents.ChestDisappear();
        ShowItems();
        _nextButton.Object.SetActive(false);
        _claimButton.Object.SetActive(true);
        _closeButton.Object.SetActive(false);
        _tipText.SetActive(false);
    }

    protected override void OnInit()
    {
        _closeButton.Clicked.Add(Close);
        _claimButton.Clicked.Add(Close);
        _nextButton.Clicked.Add(Next);
        _chestOpenAnimationEvents.OnShowNextItemEvent += ShowNextItem;
    }

    protected override void OnShowed()
    {
        _container.DestroyChilds();
        _currentItemIndex = 0;
        _chestImage.Object.SetActive(true);
        _claimButton.Object.SetActive(false);
        _closeButton.Object.SetActive(true);
        _nextButton.Object.SetActive(true);
        _tipText.SetActive(false);
        G.SaveGameState();
        _chestOpenAnimationEvents.OpenNext();
    }

    void ShowNextItem()
    {
        if (_items.Count == 0 || _currentItemIndex == -1)
            return;
        if (_currentShowItem.IsAlive())
            Destroy(_currentShowItem.Object);
        _tipText.SetActive(true);
        if (_isViewClosed)
        {
            _isViewClosed = false;
            _chestImage.Sprite = Resources.Load<Sprite>(_chestConf.opened_icon);
        }
        _currentShowItem = CreateItemView(_items[_currentItemIndex], _bigItemView, 0.25f);
        RewardItemView.Ring();
    }

    void ShowItems()
    {
        RewardItemView.FitRow(_container, _items.Count);
        foreach (var item in _items)
            CreateItemView(item, _container, 0.5f);
    }

    RewardItemView CreateItemView(Item item, Transform parent, float seconds)
    {
        var view = Assets.Create(_template, parent);
        view.SetReward(item);
        view.PlayShowEffect(seconds);
        return view;
    }
}

/// <summary>Shows what a chest may contain, before the player opens it.</summary>
public sealed class ChestInfoWindow : ParameterWindow<ConfLootChest>
{
    [Authored] RewardsInfo _rewardsInfo = null!;
    [Authored] Label _chestName = null!, _chestDesc = null!;
    [Authored] Button _closeButton = null!;

    public override int ZOrder => -4;

    protected override void OnInit() => _closeButton.Clicked.Add(Close);

    protected override void OnShow(ConfLootChest chest)
    {
        _chestName.Text = Localization.Translate(chest.name).InCapitals();
        _chestDesc.Text = Localization.Translate(chest.decs);
        _rewardsInfo.Clear();
        _rewardsInfo.AddPossible(LootHelper.GetPossibleLoot(G.Configs.Get<ConfLootSheet>(chest.loot_sheet)).OrderBy(static possible => possible.Most.Priority));
    }
}
