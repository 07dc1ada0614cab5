using quill;

namespace Korvel.Vosk;

/// <summary>The cards of all operations (fights outside of the campaign), sorted by the level that unlocks them.</summary>
public sealed class OperationsSection : Component
{
    [Authored] Operation[] _operations = [];

    public event Action<ConfSpecialOperation>? OnOperationStarted;

    [AuthoredRecord]
    public sealed class Operation
    {
        [Authored] string _config = "";
        [Authored] OperationView _view = null!;

        public ConfSpecialOperation Config => G.Configs.Get<ConfSpecialOperation>(_config);

        public void Init(Action<ConfSpecialOperation> callBack)
        {
            var config = Config;
            _view.Init(config, () => callBack(config));
        }

        public void Refresh() => _view.Refresh(GetRequireLevel());

        public uint GetRequireLevel()
        {
            var fiber = Config.require_level.Execute();
            try
            {
                return (uint)fiber.result.PopRelease().num;
            }
            finally
            {
                fiber.Release();
            }
        }

        public void SetSiblingIndex(int index) => _view.SetSiblingIndex(index);
    }

    public void Init()
    {
        foreach (var operation in _operations)
            operation.Init(config => OnOperationStarted?.Invoke(config));
        Refresh();
    }

    /// <summary>Starts to draw the images for the loading screens of all operations in unlocked locations.</summary>
    public void PreparePictures()
    {
        foreach (var operation in _operations)
            if (WorldNavigator.IsLocationUnlocked(operation.Config.location))
                LocationPicture.Prepare(operation.Config.scene);
    }

    public void Refresh()
    {
        foreach (var operation in _operations)
            operation.Refresh();
        _operations = [.. _operations.OrderBy(static operation => operation.GetRequireLevel())];
        for (int i = 0; i < _operations.Length; i++)
            _operations[i].SetSiblingIndex(i + 1);
    }
}

/// <summary>The card of an operation, with a button that starts it.</summary>
public sealed class OperationView : Component
{
    const float Faint = 0.35f;

    /// <summary>Width of the lock icon on the button, in canvas units.</summary>
    const float LockWidth = 76;

    /// <summary>Sum of the margins to the left and right of the button's text, in canvas units.</summary>
    const float TextMargin = 40;

    [Authored] Button _button = null!;
    [Authored] Label _description = null!;
    [Authored] string _availableText = "START", _unavailableText = "Required lvl";
    [Authored] Color _availableTextColor = Color.Black, _unavailableTextColor = Color.White;
    [Authored] Image _world = null!;
    [Authored] SceneObject _glow = null!, _lock = null!, _recordPlate = null!, _price = null!;
    [Authored] Label _record = null!, _coins = null!, _tokens = null!, _energy = null!;

    ConfSpecialOperation? _config;

    public void Init(ConfSpecialOperation config, Action onClick)
    {
        _config = config;
        _button.Clicked.RemoveAll();
        _button.Clicked.Add(onClick);
    }

    public void Refresh(uint requireLevel)
    {
        var config = _config!;
        bool isLocked = (long)Save.Progress.GetCompletedLevels() + 1 < requireLevel;
        _button.Interactable = !isLocked;
        if (_button.GetComponentInChildren<Gleam>() is { } shine)
            shine.Enabled = !isLocked;
        _description.Text = isLocked ? $"{Localization.Translate(_unavailableText)}: {requireLevel}" : Localization.Translate(_availableText);
        _description.Color = isLocked ? _unavailableTextColor : _availableTextColor;
        _world.Color = _world.Color.WithAlpha(isLocked ? Faint : 1);
        _glow.SetActive(!isLocked);
        _lock.SetActive(isLocked);
        _price.SetActive(!isLocked);
        float iconWidth = isLocked ? LockWidth : ((RectTransform)_price.Transform).Width;
        float shift = isLocked ? iconWidth / 2 : -iconWidth / 2;           // the lock is on the left of the text, the price on the right
        _description.Rect.AnchoredPosition = _description.Rect.AnchoredPosition with { X = shift };
        _description.Rect.SizeDelta = _description.Rect.SizeDelta with { X = -iconWidth - TextMargin };
        ShowPrice();
        bool isPaid = G.LMemory.GetOrBool(new VarName("Paid" + config.strid), false);      // the full reward is given once, later only a quarter
        _coins.Text = $"<sprite=coin> {(isPaid ? config.coins / 4 : config.coins)}";
        _tokens.Text = $"<sprite=token> {(isPaid ? 1 : config.tokens)}";
        long best = G.LMemory.GetOrInt(new VarName($"Operation{config.name.Split('/')[^1]}"), 0);
        _recordPlate.SetActive(best > 0);
        _record.Text = $"{Localization.Translate("Operations/Best")} {best}";
    }

    public void SetSiblingIndex(int index)
    {
        _button.Object.Name = $"PlayOperationButton_{index}";
        Transform.SiblingIndex = index;
    }

    protected override void OnEnabled() => G.Character.Inventory.OnChange += OnInventoryChange;

    protected override void OnDisabled() => G.Character.Inventory.OnChange -= OnInventoryChange;

    void OnInventoryChange(Inventory inventory, InventoryEvent change)
    {
        if (change.Item.ProtoId == (uint)EnumStock.ENERGY)
            ShowPrice();
    }

    void ShowPrice() => _energy.Text = _config is { } operation ? LevelInfoWindow.EnergyText(operation.energy_cost) : "";
}
