using Korvel.Vosk.Bindings;

namespace Korvel.Vosk;

/// <summary>What somebody wears, slot by slot.</summary>
[ScriptType]
public sealed partial class Equipment;
