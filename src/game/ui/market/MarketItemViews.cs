namespace Korvel.Vosk;

/// <summary>A title or an offer in a section of the market.</summary>
public abstract class MarketItemView : Component
{
    public abstract void SyncView();

    /// <summary>Whether the player owns this item, but has not equipped it.</summary>
    public virtual bool IsNewItem() => false;

    public virtual void UpdateLocalization() { }
}

public sealed class MarketTitleView : MarketItemView
{
    const string TITLE_ITEM_PATH = "Market/ShopItems/SectionTitleItem";

    [Authored] Label _title = null!;

    string _titleText = "";

    public static MarketTitleView CreateItem(Transform parent) => Assets.Create<MarketTitleView>(TITLE_ITEM_PATH, parent);

    public void SetTitle(string title)
    {
        _titleText = title;
        UpdateLocalization();
    }

    public override void UpdateLocalization() => _title.Text = Localization.Translate(_titleText);

    public override void SyncView() { }
}

/// <summary>An offer. A tap on the offer selects it, and a tap on its button buys the item.</summary>
public sealed class MarketOfferView : MarketItemView
{
    const string COMMON_ITEM_PATH = "Market/ShopItems/CommonItem", LEGENDARY_ITEM_PATH = "Market/ShopItems/LegendaryItem";

    [Authored] SceneObject _equipmentIcon = null!, _lockIcon = null!, _dot = null!, _chevron = null!, _selection = null!;
    [Authored] Image _itemIcon = null!;
    [Authored] Button _button = null!, _buyButton = null!;
    [Authored] Label _priceText = null!, _nameText = null!;

    Tween? _shake;

    public event Action<MarketOfferView>? OnClick, OnBuyClick;

    public MarketOffer Offer { get; private set; } = null!;

    public bool IsSelected { get; private set; }

    public static MarketOfferView CreateItem(Transform parent, EnumGrade grade) =>
        Assets.Create<MarketOfferView>(grade == EnumGrade.LEGENDARY ? LEGENDARY_ITEM_PATH : COMMON_ITEM_PATH, parent);

    public void Init()
    {
        _button.Clicked.Add(() => OnClick?.Invoke(this));
        _buyButton.Clicked.Add(() => OnBuyClick?.Invoke(this));
    }

    public void SetItemConf(MarketOffer offer)
    {
        Offer = offer;
        _itemIcon.Sprite = Assets.Load<Sprite>(offer.Proto.icon);
        UpdateLocalization();
        if (offer.Config.type == EnumMarketItemType.DEFAULT && offer.Config.price.proto_id != 0)
            _priceText.Sprites = [G.Configs.Get<ProtoStock>(offer.Config.price.proto_id).tmp_icon];
        SetChevron(offer.Proto is ProtoWeapon { upgrades_delta.Count: > 0 });
        SyncView();
    }

    public override void SyncView()
    {
        var state = Offer.GetState();
        bool isMissing = state is MarketItemState.NOT_PURCHASED or MarketItemState.NO_MONEY or MarketItemState.CANT_BUY;
        string price = UiText.Number(Offer.Config.price.amount);
        _buyButton.Object.SetActive(isMissing && state != MarketItemState.CANT_BUY);
        _priceText.Text = Offer.Config.type switch
        {
            EnumMarketItemType.BATTLE_PASS => Localization.Translate("ClaimInQuests"),
            EnumMarketItemType.IN_APP => Localization.Translate("ClaimInMarket"),
            EnumMarketItemType.CAMPAIGN => Localization.Translate("ClaimInMap"),
            _ => $"<sprite=0> {(state == MarketItemState.NO_MONEY ? UiText.Colored("red-low", price) : price)}",
        };
        _itemIcon.Color = Color.White with { A = isMissing ? 0.5f : 1 };
        _equipmentIcon.SetActive(state == MarketItemState.EQUIPMENT);
        _lockIcon.SetActive(isMissing);
    }

    public override void UpdateLocalization() => _nameText.Text = Localization.Translate(Offer.Proto.name);

    public void Select() => SetSelected(true);

    public void Unselect() => SetSelected(false);

    public override bool IsNewItem()
    {
        bool isInBag = G.Character.Inventory.GetTotalAmount(Offer.Config.offer.proto_id) > 0;
        SetDot(isInBag);
        return isInBag;
    }

    /// <summary>Shows the dot if the player owns this item, but has not equipped it.</summary>
    public void SyncDot() => IsNewItem();

    public void SetDot(bool isOn) => _dot.SetActive(isOn);

    public void SetChevron(bool isOn) => _chevron.SetActive(isOn);

    public void OnItemCantBuy()
    {
        _shake?.Kill(complete: true);
        var rect = (RectTransform)Transform;
        var home = rect.AnchoredPosition;
        _shake = Tweens.Float(0, 1, 0.5f, part => rect.AnchoredPosition = home + new Vector2(20 * (1 - part) * MathF.Sin(part * 15 * MathF.PI), 0))
            .Eased(Ease.Linear).OwnedBy(this);
    }

    public Transform GetButtonTransform() => _button.Transform;

    void SetSelected(bool isSelected)
    {
        if (isSelected == IsSelected)
            return;
        IsSelected = isSelected;
        _selection.SetActive(isSelected);
        SyncView();
    }
}
