using System.Globalization;

namespace Korvel.Vosk.Core;

/// <summary>Shows log messages and watched values on the screen, for developers.</summary>
public sealed class LogGUI : Graphic
{
    const float FontSize = 30, LineHeight = 36;

    readonly OrderedDictionary<string, ValueWrapper<int>> _trackedInt = [];
    readonly OrderedDictionary<string, ValueWrapper<float>> _trackedFloat = [];
    string _log = "";

    /// <summary>All lines from top to bottom: the log, then watched integers, then watched decimal numbers.</summary>
    public IEnumerable<string> Lines =>
    [
        .. _log.Split('\n'),
        .. _trackedInt.Select(static value => Text(value.Key, value.Value.Value)),
        .. _trackedFloat.Select(static value => Text(value.Key, value.Value.Value)),
    ];

    /// <summary>Appends a message to the log, without a line break.</summary>
    public void Log(object? message) => _log += message;

    public void Track(string label, ValueWrapper<int> value) => _trackedInt[label] = value;

    public void Track(string label, ValueWrapper<float> value) => _trackedFloat[label] = value;

    protected override void Draw(ICanvasPainter painter, Vector2 size)
    {
        float y = LineHeight / 2;
        foreach (string line in Lines)
        {
            painter.Text(line, 0, y, FontSize, Color);
            y += LineHeight;
        }
    }

    static string Text(string label, IFormattable value) => $"{label} {value.ToString(null, CultureInfo.InvariantCulture)}";
}
