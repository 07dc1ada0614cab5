namespace Korvel.Vosk;

public sealed class ProfileLevelInfo : Component
{
    [Authored] Slider? _slider;
    [Authored] Label _currentLevel = null!;
    [Authored] Label? _expInfo;

    Character? _character;

    public void Init()
    {
        if (_character == null)
        {
            _character = G.Character;
            _character.OnProfileLevelUp += OnProfileLevelUp;
        }
        UpdateInfo();
    }

    public void UpdateInfo()
    {
        var rows = EnergyHelper.GetStats().scale_info;
        ulong before = _character!.ProfileLevel == 0 ? 0 : rows.AtLevel(_character.ProfileLevel - 1)!.exp_required;
        ulong span = _character.GetRequiredExpForLevel() - before, gained = _character.GetLevelExpCount();
        _currentLevel.Text = Localization.Translate("ItemView/Lvl", new Dictionary<string, string> { ["VALUE"] = $"{_character.GetUIProfileLevel()}" });
        if (_slider.IsAlive())
            _slider.Value = span == 0 ? 1 : (float)gained / span;
        if (_expInfo.IsAlive())
            _expInfo.Text = $"{gained}/{span}";
    }

    protected override void OnDestroyed()
    {
        if (_character != null)
            _character.OnProfileLevelUp -= OnProfileLevelUp;
    }

    void OnProfileLevelUp(int level) => UpdateInfo();
}
