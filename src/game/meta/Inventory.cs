using Korvel.Vosk.Bindings;

namespace Korvel.Vosk;

/// <summary>What the player owns: items in slots, and stocks such as money.</summary>
[ScriptType]
public sealed partial class Inventory;
