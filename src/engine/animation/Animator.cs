namespace Korvel.Engine.Animation;

/// <summary>Stores named values, with which the game controls animations.</summary>
public sealed class Animator : Component
{
    readonly Dictionary<int, float> _values = [];
    readonly List<int> _triggers = [];
    readonly Dictionary<int, float> _weights = [];

    public float Speed { get; set; } = 1;

    public bool IsInitialized => WasCreated;

    /// <summary>The figure of a unit. Null if the animator belongs to a window or a weapon.</summary>
    public FigureBody? Body
    {
        get;
        set
        {
            field = value;
            if (value is not null)
                value.Animator = this;
        }
    }

    public bool IsInTransition => Body is { IsBlending: true };

    public static int HashOf(string name) => (int)Korvel.Hash.CRC32(name);

    /// <summary>Raised when a trigger is set, with the hash of its name.</summary>
    public event Action<int>? Triggered;

    public void SetFloat(int name, float value) => _values[name] = value;

    public void SetFloat(string name, float value) => SetFloat(HashOf(name), value);

    public void SetInteger(int name, int value) => _values[name] = value;

    public void SetInteger(string name, int value) => SetInteger(HashOf(name), value);

    public void SetBool(int name, bool value) => _values[name] = value ? 1 : 0;

    public void SetBool(string name, bool value) => SetBool(HashOf(name), value);

    public void SetTrigger(int name)
    {
        if (!_triggers.Contains(name))
            _triggers.Add(name);
        Triggered?.Invoke(name);
    }

    public void SetTrigger(string name) => SetTrigger(HashOf(name));

    public void ResetTrigger(string name) => _triggers.Remove(HashOf(name));

    /// <summary>Returns whether the trigger is set, and resets it.</summary>
    public bool TakeTrigger(string name) => _triggers.Remove(HashOf(name));

    public float GetFloat(string name) => _values.GetValueOrDefault(HashOf(name));

    public bool GetBool(string name) => GetFloat(name) != 0;

    public void SetLayerWeight(int layer, float weight) => _weights[layer] = weight;
}
