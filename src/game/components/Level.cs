// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
namespace ecs;

public partial struct LevelConfig
{
    public ConfLevel? Conf;
}
