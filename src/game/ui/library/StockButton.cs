namespace Korvel.Vosk;

/// <summary>A button that shows its price, and how much of the price's currency the player has.</summary>
public sealed class StockButton : Component
{
    [Authored] Label _costText = null!;

    Button _button = null!;
    ProtoStock _stock = null!;
    int _cost;

    /// <summary>Raised with true if the player has paid, and with false if he cannot afford the price.</summary>
    public event Action<bool>? OnClicked;

    public void SetCost((uint Stock, int Amount) cost) => SetCost(cost.Stock, cost.Amount);

    public void SetCost(uint stock, int amount)
    {
        (_stock, _cost) = (G.Configs.Get<ProtoStock>(stock), amount);
        _costText.Sprites = [_stock.tmp_icon];
        UpdateCounter();
    }

    public void SetText(string text) => _costText.Text = text;

    public void SetDisabled(bool state) => _button.Interactable = !state;

    public void UpdateCounter()
    {
        long owned = G.Character.Inventory.GetTotalAmount(_stock.id);
        _costText.Text = $"<sprite=0> {UiText.Colored(owned < _cost ? "red" : "green", $"{_cost}")}/{owned}";
    }

    protected override void OnCreated()
    {
        _button = GetComponent<Button>()!;
        _button.Clicked.Add(Pay);
    }

    void Pay()
    {
        bool isPaid = G.Character.Inventory.ConsumeItem(_stock.id, (uint)_cost);
        if (isPaid)
        {
            UI.GetOrCreate<StockCountersWindow>().SyncCounters(skip_animation: false);
            UpdateCounter();
        }
        OnClicked?.Invoke(isPaid);
    }
}
