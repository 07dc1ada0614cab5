using Korvel.Engine.Animation;

namespace ecs;

public readonly struct AnimName(string name)
{
    public readonly int hash = Animator.HashOf(name);
    public readonly string name = name;

    AnimName(int hash) : this("") => this.hash = hash;

    public static implicit operator AnimName(int hash) => new(hash);

    public static implicit operator AnimName(string name) => new(name);

    public override string ToString() => $"{hash}({name})";
}
