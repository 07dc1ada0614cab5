namespace Korvel.Vosk;

public sealed class MarketSectionView : Component
{
    const string SECTION_PREFAB = "Market/Templates/DefaultSection";

    [Authored] Label _title = null!;
    [Authored] MarketSectionPageView _page = null!;

    readonly List<MarketItemView> _items = [];
    bool _needPurchaseConfirmation;

    public event Action<MarketOffer>? OnItemSelected;

    public MarketSection Section { get; private set; } = null!;

    public PreviewContainer Previewer { get; private set; } = null!;

    IEnumerable<MarketOfferView> Offers => _items.OfType<MarketOfferView>();

    public static MarketSectionView Create(MarketSection section, Transform parent, bool needPurchaseConfirmation)
    {
        var view = Assets.Create<MarketSectionView>(SECTION_PREFAB, parent);
        view.Init(section, needPurchaseConfirmation);
        return view;
    }

    public void Init(MarketSection section, bool needPurchaseConfirmation)
    {
        (Section, _needPurchaseConfirmation) = (section, needPurchaseConfirmation);
        Previewer = Assets.Reuse(Assets.Load<PreviewContainer>(section.Previewer));
        foreach (var item in section.Items)
        {
            bool isOffer = item is MarketOffer;
            if (!isOffer)
                _page.CreateNewSlotsContainer();
            var view = item.CreateView(isOffer ? _page.GetOrCreateContainerForNextSlot() : _page.Transform);
            if (view is MarketOfferView offer)
            {
                offer.OnClick += OnItemClick;
                offer.OnBuyClick += OnItemBuy;
            }
            _items.Add(view);
        }
        UpdateLocalization();
    }

    public void Open()
    {
        Object.SetActive(true);
        Previewer.Object.SetActive(true);
        var equipped = Offers.FirstOrDefault(static view => view.Offer.GetState() == MarketItemState.EQUIPMENT);
        var first = equipped ?? Offers.FirstOrDefault();
        if (first != null)
            ChangeSelectedItem(first);
        SyncShopItemsView();
    }

    public void Hide()
    {
        Object.SetActive(false);
        Previewer.Object.SetActive(false);
    }

    public void Dispose()
    {
        if (this.IsAlive() && Previewer.IsAlive())
            Assets.Release(Previewer.Object);
    }

    public void UpdateLocalization()
    {
        _title.Text = Localization.Translate(Section.Title);
        _items.ForEach(item => item.UpdateLocalization());
    }

    /// <summary>Whether the player has an unequipped item of this section. Checks every item, because IsNewItem also shows or hides the item's dot.</summary>
    public bool CheckForNewItem() => _items.Count(static item => item.IsNewItem()) > 0;

    public Transform? GetItemTransform(uint itemId) => Offers.FirstOrDefault(view => view.Offer.Config.offer.proto_id == itemId)?.Transform;

    public void SyncShopItemsView() => _items.ForEach(item => item.SyncView());

    void OnItemClick(MarketOfferView clicked)
    {
        SyncShopItemsView();
        if (!clicked.IsSelected)
            ChangeSelectedItem(clicked);
    }

    void ChangeSelectedItem(MarketOfferView selected)
    {
        foreach (var view in Offers)
            if (view == selected)
                view.Select();
            else
                view.Unselect();
        Show(selected.Offer);
    }

    void Show(MarketOffer offer)
    {
        Previewer.Previewer.ChangeItem(LootSpawn.Create(offer.Config.offer.proto_id, offer.Config.offer.amount));
        Previewer.ResetRotation();
        OnItemSelected?.Invoke(offer);
    }

    void OnItemBuy(MarketOfferView view)
    {
        switch (view.Offer.Config.type)
        {
            case EnumMarketItemType.DEFAULT:
                TryBuyItem(view);
                break;
            case EnumMarketItemType.BATTLE_PASS:
                UI.GetWindow<MainWindow>()?.SetScreen<MainWindowBattlePassScreen>();
                break;
            case EnumMarketItemType.CAMPAIGN:
                UI.GetWindow<MainWindow>()?.SetScreen<MainWindowMapScreen>();
                break;
        }
    }

    void TryBuyItem(MarketOfferView view)
    {
        if (view.Offer.IsOwned)
            return;
        if (!view.Offer.CanBuy)
        {
            WindowsHelper.ShowConfirmationWindow("DontHaveEnoughResources");
            view.OnItemCantBuy();
        }
        else if (_needPurchaseConfirmation)
        {
            var window = UI.Prepare<ConfirmationWindow>();
            window.SetItemForBuy(view);
            window.OnHaveResult += Confirm;
            window.Show();
        }
        else
        {
            Purchase(view);
        }
    }

    void Confirm(MarketOfferView view, MarketItemState result, Action<MarketItemState>? callback)
    {
        UI.GetWindow<ConfirmationWindow>()!.OnHaveResult -= Confirm;
        if (result == MarketItemState.PURCHASED)
            Purchase(view);
        ChangeSelectedItem(view);
        callback?.Invoke(result);
    }

    void Purchase(MarketOfferView view)
    {
        view.Offer.Buy();
        Sound.PlayOneShot("rewards_window");
        UI.GetWindow<StockCountersWindow>()?.SyncCounters(false);
    }
}

/// <summary>Arranges offers in lines. A title starts a new line.</summary>
public sealed class MarketSectionPageView : Component
{
    [Authored] SceneObject _itemsLineTemplate = null!;

    readonly List<SceneObject> _containers = [];
    int _containerIndex;

    public Transform GetOrCreateContainerForNextSlot() => (_containers.GetOr(_containerIndex, null) ?? CreateContainer()).Transform;

    public void CreateNewSlotsContainer() => _containerIndex++;

    SceneObject CreateContainer()
    {
        var line = Assets.Create(_itemsLineTemplate, Transform);
        line.SetActive(true);
        _containers.Add(line);
        return line;
    }
}
