namespace Korvel.Vosk;

/// <summary>Announces a new profile level and its rewards.</summary>
[ScriptType]
public sealed class ProfileUpWindow : ParameterWindow<Character, int>, INews
{
    [Authored] RewardsInfo _rewards = null!;
    [Authored] Label _currentLevel = null!;
    [Authored] Button _closeButton = null!;
    [Authored] Localize _energyInfo = null!;

    public override int ZOrder => -4;

    protected override void OnInit() => _closeButton.Clicked.Add(Close);

    /// <summary>Gives the rewards of all profile levels that the player has gained, and shows them.</summary>
    protected override void OnShow(Character character, int count)
    {
        var rows = EnergyHelper.GetStats().scale_info;
        _currentLevel.Text = $"{character.GetUIProfileLevel()}";
        _energyInfo.SetParameter("VALUE", $"{rows.AtLevel(character.ProfileLevel)!.energy_limit}");
        var loot = new List<Item>();
        for (int level = Math.Max(0, character.ProfileLevel - count); level < character.ProfileLevel; level++)
            loot.AddRange(LootHelper.GenerateAndAddLootToCharacter(G.Configs.Get<ConfLootSheet>(rows[level].loot_sheet)));
        character.RememberRewardedLevel();
        _rewards.Clear();
        Item.StackItems(loot).ForEach(item => _rewards.AddElement(item));
        RewardItemView.Ring();
        G.SaveGameState();
    }

    /// <summary>Updates the counters only after this window has closed, so that the player sees them count up.</summary>
    protected override void OnHidden() => UI.GetWindow<StockCountersWindow>()?.SyncCounters(false);
}
