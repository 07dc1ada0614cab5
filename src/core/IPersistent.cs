using Korvel.Autogen;

namespace Korvel.Vosk.Core;

/// <summary>A section of the saved game. It reads and writes only its own fields of the saved data.</summary>
public interface IPersistent
{
    void Load(DataGame data);

    void Save(DataGame data);
}
