// Lets equipment and scripts change numbers of a unit, such as its speed, and undo the changes later.
namespace Korvel
{
    public enum ModVarApplyDirection
    {
        FORWARD,
        BACKWARD,
    }

    /// <summary>A value with limits. Its changes can be undone in any order.</summary>
    public sealed class ModVar(float val, float min, float max)
    {
        sealed class Shared
        {
            public bool UsesOnlyPersistent;
        }

        const double Epsilon = 0.001;

        public readonly float base_value = val, min_value = min, max_value = max;
        double total_tweak, persistent_tweak;
        Action<float>? on_change;

        public int applies { get; private set; }

        /// <summary>True to ignore temporary changes to numbers such as a unit's speed. Nothing sets this property yet.</summary>
        public static bool use_only_persistent
        {
            get => Host.Current.Store<Shared>().UsesOnlyPersistent;
            set => Host.Current.Store<Shared>().UsesOnlyPersistent = value;
        }

        public float Get(bool persistent = false) =>
            Math.Clamp(base_value + (float)(persistent || use_only_persistent ? persistent_tweak : total_tweak), min_value, max_value);

        /// <summary>Returns true at random. The result of Get is the probability.</summary>
        public bool Dice(bool persistent = false)
        {
            float chance = Get(persistent);
            return chance > 0 && chance >= Engine.Dice.Float();
        }

        public void SetOnChange(Action<float>? callback) => on_change = callback;

        public void Apply(float rel_tweak, ModVarApplyDirection dir, bool persistent = false)
        {
            if (dir == ModVarApplyDirection.FORWARD)
                Tweak(rel_tweak, persistent);
            else
                UnTweak(rel_tweak, persistent);
        }

        public void Tweak(float rel_tweak, bool persistent = false)
        {
            total_tweak += rel_tweak;
            if (persistent)
                persistent_tweak += rel_tweak;
            applies++;
            on_change?.Invoke(Get());
        }

        /// <summary>Undoes a call of Tweak. Both calls need the same arguments.</summary>
        public void UnTweak(float rel_tweak, bool persistent = false)
        {
            if (applies == 0)
                return;
            total_tweak -= rel_tweak;
            if (persistent)
                persistent_tweak -= rel_tweak;
            applies--;
            if (Math.Abs(total_tweak) <= Epsilon)
                total_tweak = 0;
            if (total_tweak > Epsilon && applies < 1)
            {
                Log.Error($"Applies {applies}, total_tweak {total_tweak} (eps {Epsilon}, rel {rel_tweak}) {GetHashCode()}");
                total_tweak = 0;
            }
            on_change?.Invoke(Get());
        }

        public void Reset()
        {
            total_tweak = persistent_tweak = 0;
            applies = 0;
            on_change?.Invoke(Get());
        }
    }
}

namespace ecs
{
    using Korvel;

    /// <param name="ttl_sec">Not in use, because no modifier ends by itself.</param>
    public readonly record struct ActiveModifier(ulong id, ConfModifier conf, int tag, float ttl_sec = 0);

    public struct Modifiers
    {
        const int Count = (int)EnumModifier.MULTIPLIER_DAMAGE + 1;

        ModVar[]? _values;
        List<ActiveModifier>? _active;
        ulong id_increment;

        public readonly IReadOnlyList<ActiveModifier> active => _active ?? [];

        public void Init()
        {
            _values = new ModVar[Count];
            for (int i = 1; i < Count; i++)
                _values[i] = (EnumModifier)i switch
                {
                    EnumModifier.APS_MULT => new(1, 0.2f, float.PositiveInfinity),
                    EnumModifier.MOVE_SPEED_MULT => new(1, 0, float.PositiveInfinity),
                    _ => new(0, 0, float.PositiveInfinity),
                };
            _active = [];
            id_increment = 0;
        }

        public void Add(ConfModifier conf) => Add(conf, 0);

        [NotForScripts]
        public ulong Add(ConfModifier conf, int tag) => Add(new ActiveModifier(0, conf, tag));

        /// <summary>Adds a modifier under a new id, and returns this id.</summary>
        [NotForScripts]
        public ulong Add(ActiveModifier modifier)
        {
            Apply(modifier.conf, ModVarApplyDirection.FORWARD);
            id_increment++;
            _active!.Add(modifier with { id = id_increment });
            return id_increment;
        }

        public void Apply(ConfModifier conf, ModVarApplyDirection dir) => Find(conf.type)?.Apply(conf.value, dir);

        /// <summary>Removes the latest modifier with the values of "conf". Returns whether there was one.</summary>
        public bool Remove(ConfModifier conf)
        {
            _active ??= [];
            int known = _active.FindLastIndex(HasSameValues);
            if (known < 0)
                return false;
            RemoveAt(known);
            return true;

            bool HasSameValues(ActiveModifier other) =>
                other.conf.type == conf.type && IsAbout(other.conf.value, conf.value) && IsAbout(other.conf.ttl_sec, conf.ttl_sec);

            static bool IsAbout(float a, float b) => MathF.Abs(a - b) <= 0.001f;
        }

        public void RemoveAt(int index)
        {
            Apply(_active![index].conf, ModVarApplyDirection.BACKWARD);
            _active.RemoveAt(index);
        }

        public float GetValue(EnumModifier type) => Find(type)?.Get() ?? 0;

        /// <summary>Appends to "list" the value that modifiers of this type change.</summary>
        [NotForScripts]
        public void GetModVars(EnumModifier type, List<ModVar> list)
        {
            if (Find(type) is { } value)
                list.Add(value);
        }

        /// <summary>Does nothing, because no modifier ends by itself.</summary>
        [NotForScripts]
        public readonly void Tick() { }

        /// <summary>Does nothing. Modifiers stay until <see cref="Remove"/> removes them one by one.</summary>
        [NotForScripts]
        public readonly void RemoveAll() { }

        ModVar? Find(EnumModifier type)
        {
            if (_values == null)
                Init();
            return (int)type is > 0 and < Count ? _values![(int)type] : null;
        }
    }

    /// <summary>Empty, because no modifier ends by itself. If one ever does, this system has to remove it.</summary>
    public sealed class ModifiersSystem : EntitySystem;
}
