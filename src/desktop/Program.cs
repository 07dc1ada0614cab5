// Starts the game in its window.
using Korvel.Desktop;
using Korvel.Engine;

using var host = new Host(new HostOptions { Content = FolderContent.OfGame(), Seed = Environment.TickCount });
using var window = new GameWindow(host);
Scenes.Load("loader");
window.Run();
