namespace Korvel.Vosk.Progress;

/// <summary>The player's progress in one level.</summary>
public sealed class Level
{
    bool _starOne, _starTwo, _starThree;

    /// <summary>Raised when the number of stars has changed. Passes the former number.</summary>
    public event Action<Level, int>? OnChangeStarsAmount;

    public ConfLevel Conf { get; set; } = null!;

    public uint ProtoID => Conf.id;

    public bool IsCompleted { get; set; }

    public bool StarOne { get => _starOne; set => Set(ref _starOne, value); }

    public bool StarTwo { get => _starTwo; set => Set(ref _starTwo, value); }

    public bool StarThree { get => _starThree; set => Set(ref _starThree, value); }

    public int GetStars() => (_starOne ? 1 : 0) + (_starTwo ? 1 : 0) + (_starThree ? 1 : 0);

    public void SetCompleted(bool isCompleted) => IsCompleted = isCompleted;

    public void Load(DataLocationLevel data)
    {
        Conf = WorldNavigator.GetConf<ConfLevel>(data.id);
        IsCompleted = data.is_completed;
        _starOne = data.star_1;
        _starTwo = data.star_2;
        _starThree = data.star_3;
    }

    public DataLocationLevel Save() =>
        new() { id = ProtoID, is_completed = IsCompleted, star_1 = _starOne, star_2 = _starTwo, star_3 = _starThree };

    void Set(ref bool star, bool value)
    {
        if (star == value)
            return;
        int before = GetStars();
        star = value;
        OnChangeStarsAmount?.Invoke(this, before);
    }
}
