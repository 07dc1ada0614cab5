// The counters for coins, energy and upgrade tokens (a currency).
namespace Korvel.Vosk;

[ScriptType]
public sealed class StockCountersWindow : ParameterlessWindow, IAside
{
    const int MostIcons = 15;

    [Authored] StockCounter _energyCounter = null!, _soulsCounter = null!, _tokenCounter = null!;        // _soulsCounter shows the coins

    public override int ZOrder => -4;

    /// <summary>True to keep the shown numbers while the amounts change. After setting it to false, call <see cref="SyncCounters"/>.</summary>
    public bool LockSyncCounters { get; set; }

    public Transform MoneyFlyTarget => _soulsCounter.Transform;

    public Transform TokenFlyTarget => _tokenCounter.Transform;

    public Transform EnergyFlyTarget => _energyCounter.Transform;

    /// <summary>Updates all counters to the amounts in the inventory.</summary>
    public void SyncCounters(bool skip_animation)
    {
        SyncCounter(_soulsCounter, skip_animation);
        SyncCounter(_energyCounter, skip_animation);
        if (_tokenCounter.IsActiveAndEnabled)
            SyncCounter(_tokenCounter, skip_animation);
    }

    public void SyncCoinsCounter(bool skipAnimation) => SyncCounter(_soulsCounter, skipAnimation);

    /// <summary>Leaves these coins out of the counter until they have flown there, although the player already owns them.</summary>
    [NotForScripts]
    public void HoldBackCoins(long amount)
    {
        long owned = G.Character.Inventory.GetTotalAmount(_soulsCounter.Stock.id);
        _soulsCounter.SetCounter((uint)Math.Max(0, owned - amount), skipAnimation: true);
    }

    public void SyncEnergyCounter(bool skipAnimation) => SyncCounter(_energyCounter, skipAnimation);

    public void SyncCounter(StockCounter counter, bool skipAnimation)
    {
        if (!LockSyncCounters)
            counter.UpdateFromSave(!IsVisible() || skipAnimation);
    }

    public void SetTokenCounterActive(bool value)
    {
        _tokenCounter.Object.SetActive(value);
        if (value)
            _tokenCounter.UpdateFromSave(true);
    }

    /// <summary>Makes coins fly to their counter. The routine ends when most of them have arrived.</summary>
    [NotForScripts]
    public Routine FlyCoins() =>
        Fly(MostIcons, G.Configs.Get<ProtoStock>("@stocks/money"), _soulsCounter, () => SyncCounter(_soulsCounter, false));

    public void ShowScreenCoins() => FlyCoins();

    public Routine ShowScreenEnergy(int count) =>
        Fly(Math.Min(count, MostIcons), EnergyHelper.GetEnergyConf(), _energyCounter, () => SyncCounter(_energyCounter, false));

    public Routine ShowScreenStocksImmediate(ProtoStock conf) => Fly(MostIcons, conf, _soulsCounter, () => SyncCounters(skip_animation: true));

    protected override void OnInit()
    {
        _energyCounter.OnAddPressed += () =>
        {
            G.Metrics.AddEvent("UI", "energy_add_clicked");
            UI.Show<EnergyAddWindow>();
        };
        _soulsCounter.EnableAddButton(false);
        _tokenCounter.EnableAddButton(false);
        _soulsCounter.SetOnSyncAction(() => Sound.PlayOneShot("coins_fly"));
    }

    protected override void OnShowed() => SyncCounters(true);

    Routine Fly(int count, ProtoStock stock, StockCounter target, Action arrived) =>
        StartRoutine(Object.GetOrCreate<FlyStockScreen>().Fly(count, stock, target.Transform, arrived));
}

/// <summary>Shows how much of one currency the player has.</summary>
public class StockCounter : Component
{
    const float Seconds = 0.4f;

    [Authored, SheafConfig(typeof(ProtoStock))] string _confAlias = "";
    [Authored] Label _counter = null!;

    /// <summary>True to show an icon, false to show a 3D model.</summary>
    [Authored] bool _useIcon = true;
    [Authored] Image? _icon;
    [Authored] RawImage? _rawIcon;
    [Authored] Button? _addButton;

    ProtoStock? _stock;
    Action? _onSyncAction;
    RenderObjectCamera? _renderCamera;
    Tween? _counting, _punch;
    uint? _amount;
    uint _shown;
    string _postfix = "";

    public event Action? OnAddPressed;

    public ProtoStock Stock => _stock ??= G.Configs.Get<ProtoStock>(_confAlias);

    public void SetOnSyncAction(Action action) => _onSyncAction = action;

    public void EnableAddButton(bool enabled) => _addButton.OrNull()?.Object.SetActive(enabled);

    public void SetCounter(uint count, bool skipAnimation) => UpdateCounter(count, skipAnimation, "");

    public void UpdateFromSave(bool skipAnimation) => SetCounter((uint)G.Character.Inventory.GetTotalAmount(Stock.id), skipAnimation);

    public void SyncIcon(ProtoStock stock)
    {
        if (_useIcon)
        {
            if (_icon.IsAlive() && stock.icon.Length > 0)
                _icon.Sprite = Resources.Load<Sprite>(stock.icon);
        }
        else if (stock.prefab.Length == 0)
        {
            Log.Info("Can't load stock view");
        }
        else
        {
            _rawIcon!.LoadStockIcon(stock);
            RenderObjectCamera.TryGetExists(stock.prefab, out _renderCamera);
        }
    }

    public virtual void UpdateCounter(uint count, bool skipAnimation, string postfix)
    {
        if ((count, postfix) == (_amount, _postfix))
            return;
        _renderCamera.OrNull()?.RotateView();
        if (!skipAnimation)
        {
            UpdateCounterWithAnimation(count, postfix);
            return;
        }
        StartUpdate(count, postfix);
        Write(count, postfix);
    }

    /// <summary>Counts from the number on the screen to another one.</summary>
    public void UpdateCounterWithAnimation(uint endValue, string postfix)
    {
        StartUpdate(endValue, postfix);
        _onSyncAction?.Invoke();
        _punch = Tweens.PunchScale(_counter.Transform, 0.1f, Seconds).OwnedBy(this);
        uint from = _shown;
        _counting = Tweens.Float(0, 1, Seconds, part => Write((uint)(from + ((long)endValue - from) * (double)part), postfix)).OwnedBy(this);
    }

    protected override void OnCreated() => _addButton.OrNull()?.Clicked.Add(() => OnAddPressed?.Invoke());

    protected override void OnFirstRun() => SyncIcon(Stock);

    /// <summary>Finishes the counting, so that the counter has the right number when it appears again.</summary>
    protected override void OnDisabled() => _counting?.Kill(complete: true);

    /// <summary>Remembers the new number, and ends the animation of the old one.</summary>
    void StartUpdate(uint count, string postfix)
    {
        (_amount, _postfix) = (count, postfix);
        _counting?.Kill();
        _punch?.Kill();
        _counter.Transform.LocalScale = Vector3.One;
    }

    void Write(uint number, string postfix)
    {
        _shown = number;
        _counter.Text = UiText.Number(number) + postfix;
    }
}

/// <summary>Shows the player's energy and its upper limit. Updates by itself, because energy comes back with time.</summary>
public sealed class EnergyStockCounter : StockCounter
{
    public override void UpdateCounter(uint count, bool skipAnimation, string postfix) =>
        base.UpdateCounter(count, skipAnimation, UiText.Colored("quiet", $"/{EnergyHelper.GetMaxEnergy()}"));

    protected override void OnCreated()
    {
        base.OnCreated();
        G.Character.Inventory.OnChange += OnInventoryChange;
    }

    protected override void OnDestroyed() => G.Character.Inventory.OnChange -= OnInventoryChange;

    void OnInventoryChange(Inventory inventory, InventoryEvent change)
    {
        if (change.Item.ProtoId == Stock.id)
            UpdateFromSave(true);
    }
}
