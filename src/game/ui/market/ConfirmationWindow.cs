namespace Korvel.Vosk;

/// <summary>Asks the player to confirm a purchase. The result is PURCHASED for yes and NONE for no.</summary>
public sealed class ConfirmationWindow : Window
{
    [Authored] Button closeButton = null!, backButton = null!, buyButton = null!;
    [Authored] Image image = null!;
    [Authored] Label nameText = null!, priceText = null!;

    MarketOfferView _offerToBuy = null!;
    Action<MarketItemState>? _callback;

    /// <summary>The last argument is the callback from <see cref="SetCallback"/>. The listener has to call it.</summary>
    public event Action<MarketOfferView, MarketItemState, Action<MarketItemState>?>? OnHaveResult;

    public override int ZOrder => -6;

    public void SetItemForBuy(MarketOfferView item)
    {
        _offerToBuy = item;
        (OnHaveResult, _callback) = (null, null);               // an old listener would buy the item a second time
        UpdateView();
    }

    /// <summary>Must be called after <see cref="SetItemForBuy"/>, which removes the callback.</summary>
    public void SetCallback(Action<MarketItemState>? callback) => _callback = callback;

    /// <summary>Shows the price, the image and the name of the item.</summary>
    public void UpdateView()
    {
        var offer = _offerToBuy.Offer;
        priceText.Sprites = [G.Configs.Get<ProtoStock>(offer.Config.price.proto_id).tmp_icon];
        priceText.Text = $"<sprite=0> {UiText.Number(offer.Config.price.amount)}";
        image.Sprite = Assets.Load<Sprite>(offer.Proto.icon);
        nameText.Text = Localization.Translate(offer.Proto.name);
    }

    protected override void OnInit()
    {
        buyButton.Clicked.Add(() => Answer(MarketItemState.PURCHASED));
        closeButton.Clicked.Add(() => Answer(MarketItemState.NONE));
        backButton.Clicked.Add(() => Answer(MarketItemState.NONE));
    }

    void Answer(MarketItemState result)
    {
        OnHaveResult?.Invoke(_offerToBuy, result, _callback);
        Close();
    }
}

/// <summary>Shows a message, or a question that the player answers with yes or no.</summary>
public sealed class SimpleConfirmationWindow : Window
{
    [Authored] Button _closeButton = null!, _yesButton = null!, _noButton = null!;
    [Authored] Label _priceText = null!;

    Action? _yesCallback;

    /// <summary>In front of the pause window, because the exit buttons there open this window.</summary>
    public override int ZOrder => UI.IsShowed<LevelPauseWindow>() ? -11 : -6;

    public void SetText(string term) => _priceText.Text = LocalizationHelper.GetTranslationOrTerm(term);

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
            Close();                        // before the callback, because the callback can open this window again
            _yesCallback?.Invoke();
        });
    }
}

public static class WindowsHelper
{
    /// <summary>Shows a message or a question. If another one is still open, the new text replaces it.</summary>
    /// <param name="callback">Called if the player answers yes. Null for a message.</param>
    public static void ShowConfirmationWindow(string text, Action? callback = null)
    {
        var window = UI.Prepare<SimpleConfirmationWindow>();
        window.SetText(text);
        window.SetYesCallback(callback);
        window.Show();
    }

    /// <summary>Makes the button that leaves a fight show where it leads: to the map, or to the operations.</summary>
    public static void ShowDestination(Button mapButton, bool isOperation)
    {
        mapButton.GetComponentInChildren<Localize>(inactive: true)!.Term = isOperation ? "Menu/Operations" : "Win/Map";
        mapButton.Transform.Find("Icon")!.GetComponent<Image>()!.Sprite = Assets.Load<Sprite>(isOperation ? "UI/Icons/operations" : "UI/Icons/map");
    }
}
