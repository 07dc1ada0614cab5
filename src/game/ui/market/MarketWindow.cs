namespace Korvel.Vosk;

/// <summary>The market page: a tab for each section, a preview of the selected item, and its upgrades.</summary>
[ScriptType]
public sealed class MarketWindow : Component
{
    const float Edge = 0.02f;

    [Authored] Transform _sectionsParent = null!, _tabsParent = null!;
    [Authored] PointerListener _previewArea = null!;
    [Authored] RawImage _previewImage = null!;
    [Authored] MarketTabView _tabViewUITemplate = null!;
    [Authored] MarketUpgradeSectionView _upgradeSection = null!;

    /// <summary>Vertical position of the item's 3D preview while upgrades are shown below it, in canvas units.</summary>
    [Authored] float _previewImageHasUpgradesY;
    [Authored] ScrollView _tabsScroll = null!;

    /// <summary>Buttons that scroll to the first and to the last tab.</summary>
    [Authored] Button _leftArrow = null!, _rightArrow = null!;

    readonly List<MarketTabView> _tabs = [];
    readonly List<MarketSectionView> _sections = [];
    Market _market = null!;

    /// <summary>Index of the open section, or -1 while the market is closed.</summary>
    public int ActiveSection { get; private set; } = -1;

    [NotForScripts]
    public int SectionsCount => _sections.Count;

    /// <summary>Whether the player has an item from the market that he has not equipped yet.</summary>
    [NotForScripts]
    public bool HaveNewItem { get; private set; }

    [NotForScripts]
    public void Init()
    {
        _previewArea.Pressed += _ => OpenSection?.Previewer.StartDrag();
        _previewArea.Released += _ => OpenSection?.Previewer.StopDrag();
        _upgradeSection.Init();
        G.Character.Inventory.OnChange += OnInventoryChange;
        _leftArrow.Clicked.Add(() => _tabsScroll.GlideTo(0));
        _rightArrow.Clicked.Add(() => _tabsScroll.GlideTo(_tabsScroll.Longest));
    }

    [NotForScripts]
    public void SetMarket(Market market)
    {
        _market = market;
        foreach (var section in market.Sections)
        {
            int index = _tabs.Count;
            var tab = Assets.Create(_tabViewUITemplate, _tabsParent);
            tab.Object.Name = "Tab" + index;
            tab.Init();
            tab.SetClickAction(() => SetActiveSection(index));
            tab.SetSprite(section.Icon);
            tab.Header = section.Title;
            tab.SetLockedState(section.Locked);
            _tabs.Add(tab);
            var view = MarketSectionView.Create(section, _sectionsParent, market.ConfirmationForPurchase);
            view.Object.Name = "Section" + index;
            view.OnItemSelected += ShowItem;
            _sections.Add(view);
            HideSection(index);
        }
        _tabsParent.Object.SetActive(_tabs.Count > 1);
        CheckForNewItems();
    }

    [NotForScripts]
    public void Open() => SetActiveSection(0);

    [NotForScripts]
    public void Close()
    {
        for (int i = 0; i < _sections.Count; i++)
            HideSection(i);
        ActiveSection = -1;
    }

    [NotForScripts]
    public void Dispose()
    {
        G.Character.Inventory.OnChange -= OnInventoryChange;
        _sections.ForEach(section => section.Dispose());
    }

    [NotForScripts]
    public void UpdateLocalization() => _sections.ForEach(section => section.UpdateLocalization());

    [NotForScripts]
    public void SetActiveSection(int index)
    {
        if (index == ActiveSection || !_sections.HasIndex(index))
            return;
        if (ActiveSection >= 0)
        {
            G.Metrics.AddEvent("UI", "ARMORY", "tab_" + _tabs[index].Header);
            HideSection(ActiveSection);
        }
        ActiveSection = index;
        _tabs[index].SetActiveState(true);
        _previewImage.Source = _sections[index].Previewer.Picture;
        _sections[index].Open();
        _tabsScroll.Show((RectTransform)_tabs[index].Transform);
    }

    public Transform? GetTabTransform(int idx) => _tabs.GetOr(idx, null)?.GetButtonTransform();

    public int GetSectionIdxWithItem(uint item) => _market.Sections.ToList()
        .FindIndex(section => section.Items.Exists(entry => entry is MarketOffer offer && offer.Config.offer.proto_id == item));

    public Transform? GetItemTransform(int section, uint item) => _sections.GetOr(section, null)?.GetItemTransform(item);

    protected override void OnUpdate()
    {
        if (ActiveSection < 0)
            return;
        _leftArrow.Object.SetActive(_tabsScroll.Offset > _tabsScroll.Longest * Edge);
        _rightArrow.Object.SetActive(_tabsScroll.Offset < _tabsScroll.Longest * (1 - Edge));
    }

    /// <summary>Updates the offers, because the player may have received or spent coins.</summary>
    void OnInventoryChange(Inventory inventory, InventoryEvent change) => OpenSection?.SyncShopItemsView();

    MarketSectionView? OpenSection => _sections.GetOr(ActiveSection, null);

    void HideSection(int index)
    {
        _tabs[index].SetActiveState(false);
        _sections[index].Hide();
        _sections[index].Previewer.StopDrag();
    }

    void ShowItem(MarketOffer offer)
    {
        _upgradeSection.SetItem(offer);
        ((RectTransform)_previewImage.Transform).AnchoredPosition = new(0, _upgradeSection.HasUpgrade() ? _previewImageHasUpgradesY : 0);
        CheckForNewItems();
    }

    void CheckForNewItems()
    {
        HaveNewItem = false;
        for (int i = 0; i < _sections.Count; i++)
        {
            bool hasNew = _sections[i].CheckForNewItem();
            _tabs[i].SetAvailableState(hasNew);
            HaveNewItem |= hasNew;
        }
    }
}

public sealed class MarketTabView : Component
{
    [Authored] Button _button = null!;
    [Authored] Image _icon = null!;
    [Authored] SceneObject _activeBackground = null!, _inactiveBackground = null!, _lockedIcon = null!, _availableDot = null!;

    /// <summary>Null in tabs that show an icon instead of a text.</summary>
    [Authored] Label? _text;

    Action? _clickAction;
    bool _locked;

    /// <summary>Untranslated title of the section, for the statistics.</summary>
    public string Header { get; set; } = "";

    public void Init()
    {
        SetLockedState(false);
        SetAvailableState(false);
        _button.Clicked.Add(() =>
        {
            if (!_locked)
                _clickAction?.Invoke();
        });
    }

    public void SetClickAction(Action action) => _clickAction = action;

    public void SetSprite(Sprite sprite) => _icon.Sprite = sprite;

    public void SetText(string text)
    {
        if (_text.IsAlive())
            _text.Text = Localization.Translate(text);
    }

    public void SetActiveState(bool isActive)
    {
        _activeBackground.SetActive(isActive);
        _inactiveBackground.SetActive(!isActive);
    }

    public void SetLockedState(bool isLocked)
    {
        _locked = isLocked;
        _lockedIcon.SetActive(isLocked);
        _icon.Object.SetActive(!isLocked && !_text.IsAlive());
    }

    public void SetAvailableState(bool isOn) => _availableDot.SetActive(isOn);

    public Transform GetButtonTransform() => _button.Transform;
}
