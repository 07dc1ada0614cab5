using Korvel.Autogen;

namespace Korvel.Vosk.Core;

/// <summary>A section of the saved game.</summary>
public interface IPersistent
{
    void Load(DataGame data);

    void Save(DataGame data);
}
