using Korvel.Autogen;

namespace Korvel.Vosk.Core;

/// <summary>An object whose state is part of the saved game, such as the player's quests.</summary>
public interface IPersistent
{
    void Load(DataGame data);

    void Save(DataGame data);
}
