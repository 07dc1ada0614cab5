using Korvel.Settings;
using Korvel.Vosk.Outside;
using OrvanoSdk.Consent;

namespace Korvel.Vosk;

/// <summary>Asks whether the game may record how the player plays.</summary>
public sealed class GDPRWindow : ParameterlessWindow
{
    [Authored] Localize _params = null!;
    [Authored] TextWithLinks? _text;
    [Authored] List<TextLink> _links = [];
    [Authored] Button _closeButton = null!, _acceptButton = null!;

    public override int ZOrder => -10;

    protected override void OnInit()
    {
        _acceptButton.Clicked.Add(AcceptAndClose);
        _closeButton.Clicked.Add(DeclineAndClose);
        if (_text.IsAlive())
            _text.OnClickURL += Host.Current.OpenAddress;
    }

    protected override void OnShowed()
    {
        var others = OutsideServices.Current.HandingOn.ToList();
        if (others.Count > 0)
        {
            _params.Term = "Consent/Others";
            _params.SetParameter("SERVICES", string.Join('\n', others.Select(static service => LocalizationHelper.GetTranslationOrTerm(service.Notice)).Distinct()));
        }
        _params.SetParameter("NAME", BuildSettings.CLIENT_APP_NAME);
        foreach (var link in _links)
            _params.SetParameter(link.Param, link.Markup);
        if (ConsentService.NeedShowConsent)
            G.Metrics.AddEvent("GDPR", "Open");
    }

    void AcceptAndClose() => CloseWith(true);

    void DeclineAndClose() => CloseWith(false);

    void CloseWith(bool accepted)
    {
        G.Metrics.AddEvent("GDPR", accepted ? "Accepted" : "Declined");
        ConsentService.Answer(accepted);
        Close();
    }
}
