// Starts the game in its window.
using Korvel.Desktop;
using Korvel.Engine;

ComponentTypes.Add(typeof(Korvel.Vosk.Core.Window).Assembly);
ComponentTypes.Add(typeof(Korvel.Vosk.Bindings.Registration).Assembly);
using var host = new Host(new HostOptions { Content = FolderContent.OfGame(), Seed = Environment.TickCount });
Korvel.Vosk.Core.NetTime.IsMeasured = true;      // tests and pictures ask no server for the time
using var window = new GameWindow(host);
host.AddressOpened += page => System.Diagnostics.Process.Start(new System.Diagnostics.ProcessStartInfo(page.AbsoluteUri) { UseShellExecute = true });
Scenes.Load("loader");
window.Run();
return Korvel.Vosk.Core.StartFailure.Cause == null ? 0 : 1;
