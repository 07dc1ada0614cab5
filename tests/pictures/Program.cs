// Draws images of scenes, places, windows and movements, and measures sounds:
//
//   tests/picture NAME [SECONDS..] [size=720x1280] [quality=0..3] [to=FOLDER]     quality 0 is the best
//   tests/picture WINDOW [SECONDS..] [language=de]  plays until the game can open this window, and draws it
//   tests/picture windows [WINDOW..] [language=de]  draws these windows, or all of them, on a phone, on a narrower phone and in landscape
//   tests/picture poses [MOVE..]                    draws these movements of bodies, or all of them, as strips
//   tests/picture NAME cost=yes                     prints how long a frame takes at each quality
//   tests/picture sounds [SOUND..] [to=FOLDER]      saves these sounds, or all of them, as files, and prints how loud they are
//   tests/picture hear LEVEL [seed=1]               measures the sounds of a whole fight; see Hearing.cs
//   tests/reel LEVEL ..                             plays a level, and draws strips of it; see Reel.cs
//
// NAME is a scene of the game or of tests/pictures/content, a place in content/places, or the template of a window. It is drawn
// after each of these SECONDS (or once, after 1 second), and the images are saved side by side in NAME.png. For a place
// without a camera, from=x,y,z and look=DOWN,RIGHT (in degrees) say where the camera is, or at=OBJECT/CHILD puts it at an object.
using System.Globalization;
using Korvel.Pictures;

CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
var options = args.Where(arg => arg.Contains('=')).ToDictionary(arg => arg.Split('=')[0], arg => arg.Split('=')[1]);
string[] words = [.. args.Where(arg => !arg.Contains('='))];
if (words.Length == 0)
{
    Console.Error.WriteLine("picture NAME [SECONDS..] [size=720x1280] [quality=0..3] [to=FOLDER]");
    return 2;
}
int[] size = [.. options.GetValueOrDefault("size", "720x1280").Split('x').Select(int.Parse)];

ComponentTypes.Add(typeof(Actor).Assembly);
Korvel.Vosk.G.AddComponentTypes();
if (words[0] == "reel")
    return Reel.Make(words[1..], options);
var game = FolderContent.OfGame();
if (words[0].Split('/')[0] is "Levels" or "Operations")
{
    Console.Error.WriteLine($"\"{words[0]}\" needs the running game: use \"tests/reel 1\" for a level, \"tests/reel LongWatch\" for an operation, "
        + "or \"tests/picture yard1\" for a place in content/places");
    return 2;
}
string root = Path.GetDirectoryName(Path.GetDirectoryName(game.PathOf("colors.txt")))!;
string folder = options.GetValueOrDefault("to", Path.Combine(root, "artifacts", "pictures"));
Directory.CreateDirectory(folder);
if (words[0] == "hear")
{
    int seed = int.Parse(options.GetValueOrDefault("seed", "1"));
    Hearing.Measure(new Reel(int.Parse(words[1]), seed, 180, new(360, 640)), Path.Combine(folder, $"fight-{words[1]}.wav"));
    return 0;
}
var content = Korvel.Vosk.Tests.SmallScene.Content;
HostOptions Options() => new()
{
    Content = content, ScreenSize = new(size[0], size[1]),
    Storage = GameWindows.Has(words[0]) || words[0] == "windows" ? new(Installation.Make()) : null,
};
using var host = new Host(Options());
string language = options.GetValueOrDefault("language", "en");
Localization.Current.Language = language;
if (words[0] == "sounds")
{
    WaveFiles.Write(words[1..], folder);
    return 0;
}

using var camera = new PictureCamera(size[0], size[1], int.Parse(options.GetValueOrDefault("quality", "0")));

if (words[0] == "windows")
{
    if (words[1..].Except(GameWindows.Names).FirstOrDefault() is { } unknown)
    {
        Console.Error.WriteLine($"There is no window \"{unknown}\". These exist: {string.Join(' ', GameWindows.Names.Order())}");
        return 2;
    }
    GameWindows.DrawAll(words[1..], Options, camera, folder, language);
    return 0;
}

if (words[0] == "poses")
{
    Strips.Draw(words[1..], Options, camera, folder);
    return 0;
}

float[] times = words.Length > 1 ? [.. words[1..].Select(float.Parse).Order()] : [1];
SceneLoad? loading = null;
if (GameWindows.Has(words[0]))
    new GameWindows(host).Show(words[0]);
else
    loading = Stage.Load(words[0], options);
if (options.ContainsKey("cost"))
{
    Costs.Print(host, camera);
    return 0;
}

var pictures = new List<byte[]>();
const float step = 1 / 60f;
for (float time = 0; pictures.Count < times.Length; time += step)
{
    host.Step(step);
    if (loading?.Failure is { } failure)
        throw failure;
    if (Camera.Main is null && Host.Current.Store<PlaceList>().Places.Count > 0)
        Stage.AddCamera(options);
    while (pictures.Count < times.Length && time + step >= times[pictures.Count] - 1e-4f)
        pictures.Add(camera.Take());
}

string file = Path.Combine(folder, words[0].Replace('/', '-') + ".png");
PictureCamera.Save(pictures, size[0], size[1], file);
Console.WriteLine(file);
return host.Errors.Count == 0 ? 0 : 1;
