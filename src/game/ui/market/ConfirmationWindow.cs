namespace Korvel.Vosk;

/// <summary>Asks before something is bought. Its answer is PURCHASED or NONE.</summary>
public sealed class ConfirmationWindow : ParameterlessWindow
{
    [Authored] Button closeButton = null!, backButton = null!, buyButton = null!;
    [Authored] Image image = null!;
    [Authored] Label nameText = null!, priceText = null!, worthText = null!;
    [Authored] RectTransform card = null!;

    /// <summary>Under its health stands what a piece of clothing lets the player do.</summary>
    [Authored] AbilityDescriptionView ability = null!;

    /// <summary>Says that he will soon have a better one for nothing.</summary>
    [Authored] Localize nearText = null!;

    MarketOfferView _offerToBuy = null!;

    /// <summary>Of the card without what it does not always show.</summary>
    float _height;

    public event Action<MarketOfferView, MarketItemState>? OnHaveResult;

    public override int ZOrder => -6;

    public void SetItemForBuy(MarketOfferView item)
    {
        (_offerToBuy, OnHaveResult) = (item, null);          // who was not answered, as when the price was touched twice, must not pay as well
        var price = item.Offer.Config.price;
        priceText.Sprites = [G.Configs.Get<ProtoStock>(price.proto_id).tmp_icon];
        priceText.Text = $"<sprite=0> {UiText.Number(price.amount)}";
        image.Sprite = Assets.Load<Sprite>(item.Offer.Proto.icon);
        nameText.Text = Localization.Translate(item.Offer.Proto.name);
        var offered = item.Offer.Sold;
        ShowRows(offered.Equipment!.ability, item.Offer.NearGift);
        worthText.Text = UiText.Benefit(offered);
        if (G.Character.Equipment.FindSlotsFor(offered).Find(static slot => slot.Occupied) is { } worn)
        {
            worthText.Text += Compare(offered, worn.Item);
            if (offered.Weapon != null && worn.Item.Equipment!.name != offered.Equipment.name)      // he may want it beside his own
                worthText.Text += "\n" + Localization.Translate("Market/Instead", new Dictionary<string, string> { ["NAME"] = Localization.Translate(worn.Item.Equipment.name) });
        }
    }

    /// <summary>Clothes do more than give health: which of them are better says their power, here as in the arsenal.</summary>
    static string Compare(Item offered, Item own)
    {
        bool isWeapon = offered.Weapon != null;
        var (worth, mine) = isWeapon ? (StatsHelper.GetBenefit(offered), StatsHelper.GetBenefit(own)) : (offered.CalculatePower(), own.CalculatePower());
        string power = isWeapon ? "" : "   " + Localization.Translate("ItemView/Pwr", new Dictionary<string, string> { ["VALUE"] = UiText.Number(worth) });
        return $"{power}   {UiText.Colored(mine >= worth ? "amber" : "quiet", $"{Localization.Translate("Market/Yours")}  {UiText.Number(mine)}")}";
    }

    /// <summary>The card is higher by them.</summary>
    void ShowRows(uint abilityId, string? near)
    {
        ability.Object.SetActive(abilityId != 0);
        if (abilityId != 0)
            ability.Init(G.Configs.Get<ProtoAbility>(abilityId));
        nearText.Object.SetActive(near != null);
        nearText.Term = near ?? "";
        _height = _height == 0 ? card.SizeDelta.Y : _height;
        float more = (abilityId != 0 ? ((RectTransform)ability.Transform).Height : 0) + (near != null ? ((RectTransform)nearText.Transform).Height : 0);
        card.SizeDelta = card.SizeDelta with { Y = _height + more };
    }

    protected override void OnInit()
    {
        buyButton.Clicked.Add(() => Answer(MarketItemState.PURCHASED));
        closeButton.Clicked.Add(() => Answer(MarketItemState.NONE));
        backButton.Clicked.Add(() => Answer(MarketItemState.NONE));
    }

    void Answer(MarketItemState result)
    {
        OnHaveResult?.Invoke(_offerToBuy, result);
        Close();
    }
}

/// <summary>A sentence, and perhaps something to do about it.</summary>
public sealed class SimpleConfirmationWindow : ParameterlessWindow
{
    [Authored] Button _closeButton = null!, _yesButton = null!, _noButton = null!;
    [Authored] Label _priceText = null!;

    Action? _yesCallback;

    /// <summary>The pause of a fight asks as well, and lies over all else.</summary>
    public override int ZOrder => UI.IsShowed<LevelPauseWindow>() ? -11 : -6;

    public void SetText(string term) => _priceText.Text = Localization.Translate(term);

    public void SetYesCallback(Action? action)
    {
        _yesCallback = action;
        _noButton.Object.SetActive(action != null);
    }

    protected override void OnInit()
    {
        _closeButton.Clicked.Add(Close);
        _noButton.Clicked.Add(Close);
        _yesButton.Clicked.Add(() =>
        {
            Close();                        // first: the answer may bring the next question
            _yesCallback?.Invoke();
        });
    }
}

public static class WindowsHelper
{
    /// <summary>Asked again before it is answered, the player sees the last question.</summary>
    public static void ShowConfirmationWindow(string text, Action? callback = null)
    {
        var window = UI.Prepare<SimpleConfirmationWindow>();
        window.SetText(text);
        window.SetYesCallback(callback);
        window.Show();
    }
}
