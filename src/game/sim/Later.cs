// Classes that component records refer to and that nothing of the present levels uses.
using Korvel.Vosk.Bindings;

namespace Korvel.Vosk;

[ScriptType]
public sealed partial class GunLaser : Component;

[ScriptType]
public sealed partial class ScriptableAction;

[ScriptType]
public sealed partial class SplineComputer : Component;

[ScriptType]
public sealed partial class SplineFollower : Component;
