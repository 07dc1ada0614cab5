using Korvel.Vosk.Bindings;

namespace Korvel.Vosk;

/// <summary>A weapon as it is seen and heard.</summary>
[ScriptType]
public sealed partial class WeaponModelController : Component;
