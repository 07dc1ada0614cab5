using Korvel.Desktop;
using Korvel.Logs;
using Korvel.Vosk;
using Korvel.Vosk.Core;

using var log = new LogFile(Korvel.Storage.Current);
AppDomain.CurrentDomain.UnhandledException += static (_, end) => Log.InfoSafe(end.ExceptionObject);
G.AddComponentTypes();
using var host = new Host(new HostOptions { Content = FolderContent.OfGame(), Seed = Environment.TickCount, AskTime = NetTime.GetTimeAsync });
G.Prepare();
SystemLanguage.Use();        // until GameSettings reads what the player has chosen
using var window = new GameWindow(host);
host.AddressOpened += page => System.Diagnostics.Process.Start(new System.Diagnostics.ProcessStartInfo(page.AbsoluteUri) { UseShellExecute = true });
Scenes.Load("loader");
window.Run();
return StartFailure.Cause == null ? 0 : 1;
