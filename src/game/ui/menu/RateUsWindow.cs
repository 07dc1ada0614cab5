using System.Globalization;
using Korvel.Settings;
using Korvel.Vosk.Outside;

namespace Korvel.Vosk;

/// <summary>Asks the player to rate the game. If he does not give all stars, asks him what is missing.</summary>
[ScriptType]
public sealed class RateUsWindow : ParameterlessWindow
{
    const string FeedbackFile = "feedback.txt";

    [Authored] RateUsStars _stars = null!;
    [Authored] SceneObject _ratingSection = null!, _feedbackSection = null!, _closingSection = null!;
    [Authored] Button _rateButton = null!, _feedbackSendButton = null!, _endCloseButton = null!, _topCloseButton = null!;
    [Authored] TextField _feedbackField = null!;

    /// <summary>Tells the player whether his feedback is sent or only saved in a file.</summary>
    [Authored] Localize _whereItGoes = null!;
    int _ratedStars;

    public override int ZOrder => -15;

    protected override void OnInit()
    {
        _rateButton.Clicked.Add(Rate);
        _feedbackSendButton.Clicked.Add(SendFeedback);
        _endCloseButton.Clicked.Add(Close);
        _topCloseButton.Clicked.Add(Close);
        _stars.OnChanged += () => _rateButton.Interactable = _stars.CurrentStars > 0;
        _ratingSection.SetActive(true);
        _feedbackSection.SetActive(false);
        _closingSection.SetActive(false);
    }

    protected override void OnShowed() => _stars.Set(0);

    void Rate()
    {
        _ratingSection.SetActive(false);
        _ratedStars = _stars.CurrentStars;
        if (_ratedStars == _stars.Count)
        {
            _closingSection.SetActive(true);
            SendRate(_ratedStars);
            return;
        }
        _feedbackField.Text = "";
        bool isSent = OutsideServices.Current.AppMetrics is { HandsDataOn: true } service && OutsideServices.MayStart(service);
        _whereItGoes.Term = isSent ? "Rate/Sent" : "Rate/Kept";
        _whereItGoes.SetParameter("FILE", FeedbackFile);
        _feedbackSection.SetActive(true);
        _feedbackField.TakeKeyboard();
    }

    void SendFeedback()
    {
        _feedbackSection.SetActive(false);
        _closingSection.SetActive(true);
        SendRate(_ratedStars, _feedbackField.Text.Trim());
    }

    static void SendRate(int stars, string comment = "")
    {
        Save.Tech.WasAskedToReview = true;
        G.Metrics.AddEvent($"rated_on_{stars}");
        if (comment.Length > 0)
        {
            G.Metrics.AddEvent("Feedback", $"rated_on_{stars}", comment);
            Keep(stars, comment);
        }
        if (BuildSettings.STORE_ADDRESS.Length > 0)
            Host.Current.OpenAddress(BuildSettings.STORE_ADDRESS);
    }

    /// <summary>Adds the player's comment to the feedback file, with the date and the number of stars.</summary>
    static void Keep(int stars, string comment)
    {
        if (Storage.Current.IsTaken)
            return;
        string day = DateTime.Now.ToString("yyyy-MM-dd", CultureInfo.InvariantCulture);
        string file = Path.Combine(Storage.Current.Root, FeedbackFile);
        try
        {
            Files.MakeRoom(file);
            File.AppendAllText(file, $"{day}  {stars}/5  {comment}\n");
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            Log.Error($"{FeedbackFile} cannot be written: {failure.Message}");
        }
    }
}

/// <summary>A tap on a star selects it and all stars before it.</summary>
public sealed class RateUsStars : Component
{
    [Authored] Button[] _stars = [];

    public event Action? OnChanged;

    public int Count => _stars.Length;

    public int CurrentStars { get; private set; }

    public void Set(int count)
    {
        CurrentStars = count;
        for (int i = 0; i < _stars.Length; i++)
            _stars[i].GetComponent<Graphic>()!.Color = i < count ? Color.White : Color.Clear;
        OnChanged?.Invoke();
    }

    protected override void OnCreated()
    {
        for (int i = 0; i < _stars.Length; i++)
        {
            int star = i + 1;
            _stars[i].Clicked.Add(() => Set(star));
        }
    }
}
