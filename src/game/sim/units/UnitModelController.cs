using Korvel.Vosk.Bindings;

namespace Korvel.Vosk;

/// <summary>The body of a unit: how it stands, aims, is hit and dies.</summary>
[ScriptType]
public sealed partial class UnitModelController : Component;
