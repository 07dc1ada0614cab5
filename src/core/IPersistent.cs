using Korvel.Autogen;

namespace Korvel.Vosk.Core;

/// <summary>A part of the saved game: it copies its state from the record and back, and touches only its own fields.</summary>
public interface IPersistent
{
    void Load(DataGame data);

    void Save(DataGame data);
}
