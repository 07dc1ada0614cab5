namespace Korvel.Vosk;

/// <summary>Shows the player's energy, and offers more for coins or a video.</summary>
[ScriptType]
public sealed class EnergyAddWindow : ParameterlessWindow
{
    [Authored] Label _currentEnergyText = null!, _nextSupplyText = null!;
    [Authored] Label? _amountText, _priceText;
    [Authored] Button _closeButton = null!, _addByHardButton = null!;
    [Authored] RewardButton _addByAdsButton = null!;
    [Authored] RectTransform _card = null!;

    ConfAddEnergy _conf = null!;
    Routine? _updateRoutine;

    /// <summary>In front of the victory window, because the player can open this window from there.</summary>
    public override int ZOrder => UI.IsShowed<WinWindow>() ? -5 : -3;

    /// <summary>The time at which the wait for the next energy began.</summary>
    [NotForScripts]
    public static DateTime TimerStartTime => G.Character.EnergyRegeneration.TimerStartTime;

    [NotForScripts]
    public void AddEnergy(uint amount)
    {
        EnergyHelper.AddCurrentEnergy(amount);
        G.SaveGameState();
        if (UI.IsShowed<StockCountersWindow>())         // hidden if a level has started during the video
            UI.GetWindow<StockCountersWindow>()!.ShowScreenEnergy((int)amount);
        UpdateInfo();
    }

    [NotForScripts]
    public void UpdateInfo()
    {
        if (_priceText.IsAlive())
        {
            bool canPay = G.Character.Inventory.GetTotalAmount(_conf.hard_price.proto_id) >= _conf.hard_price.amount;
            _priceText.Text = UiText.Colored(canPay ? "on-amber" : "red-low", _conf.hard_price.amount) + " <sprite=coin>";
        }
        uint current = EnergyHelper.GetCurrentEnergy(), most = EnergyHelper.GetMaxEnergy();
        _currentEnergyText.Text = $"{current} / {most}";
        if (current >= most)
        {
            _nextSupplyText.Text = Localization.Translate("EnergyAddWindow/EnergyIsMax", new Dictionary<string, string> { ["VALUE"] = $"{most}" });
            return;
        }
        var left = TimeSpan.FromSeconds(EnergyHelper.GetEnergyRegenInterval()) - G.Character.EnergyRegeneration.PassedTime;
        _nextSupplyText.Text = $"+{EnergyHelper.GetEnergyRegenAmount()} {Localization.Translate("EnergyAddWindow/In")} {left.Minutes:00}:{left.Seconds:00}";
    }

    protected override void OnInit()
    {
        _conf = G.Configs.Get<ConfAddEnergy>("@add_energy_parameters");
        _closeButton.Clicked.Add(Close);
        _addByHardButton.Clicked.Add(AddEnergyByHard);
        if (!Advertising.Ads.CanShow())     // makes the window smaller, because the button for a video is missing
        {
            float unused = ((RectTransform)_addByAdsButton.Transform).Height;
            _card.Size = _card.Size with { Y = _card.Height - unused };
            var buy = (RectTransform)_addByHardButton.Transform;
            buy.AnchoredPosition = buy.AnchoredPosition with { Y = buy.AnchoredPosition.Y - unused };
        }
        _addByAdsButton.SetPlacement("Add_Energy");
        _addByAdsButton.SetHandler(received =>
        {
            if (!received)
                return;
            AddEnergy(_conf.energy_for_ads_amount);
            _addByAdsButton.Begin();                    // offers the next video
        });
        _addByAdsButton.SetText($"{Localization.Translate("Claim")} {_conf.energy_for_ads_amount} <sprite=energy>");
        if (_amountText.IsAlive())
            _amountText.Text = $"+{_conf.energy_for_hard_amount} <sprite=energy>";
    }

    protected override void OnShowed()
    {
        _updateRoutine = StartRoutine(Refresh());
        _addByAdsButton.Begin();
    }

    protected override void OnHidden()
    {
        if (_updateRoutine != null)
            StopRoutine(_updateRoutine);
    }

    IEnumerator Refresh()
    {
        while (true)
        {
            UpdateInfo();
            yield return new WaitSeconds(0.5f);
        }
    }

    void AddEnergyByHard()
    {
        if (_conf.hard_price.proto_id != 0 && !G.Character.Inventory.ConsumeItem(_conf.hard_price.proto_id, (uint)_conf.hard_price.amount))
        {
            WindowsHelper.ShowConfirmationWindow("not enough money");
            return;
        }
        UI.GetWindow<StockCountersWindow>()?.SyncCoinsCounter(false);
        AddEnergy(_conf.energy_for_hard_amount);
    }
}
