namespace Korvel.Vosk;

/// <summary>The menu between levels.</summary>
public sealed partial class MainWindow : ParameterlessWindow;
