namespace Korvel.Vosk;

public readonly record struct ChallengeInfoData(string Term, uint Value, bool IsCompleted);

/// <summary>Lists the tasks of a level. Each task gives a star.</summary>
public sealed class ChallengesInfo : LayoutElementKeeper<ChallengeInfo, ChallengeInfoData>
{
    public override ChallengeInfo AddElement(ChallengeInfoData data)
    {
        var view = AddElement();
        view.Init(data.IsCompleted, data.Term, data.Value);
        return view;
    }
}

public sealed class ChallengeInfo : Component
{
    [Authored] StarElement _star = null!;
    [Authored] Localize _text = null!;

    public void Init(bool isCompleted, string term, uint value)
    {
        _star.ChangeStarState(isCompleted);
        _text.Term = term;
        _text.SetParameter("COUNT", $"{value}");
    }
}

public sealed class StarElement : Component
{
    [Authored] SceneObject _activeStar = null!, _inActiveStar = null!;

    public void ChangeStarState(bool isActive)
    {
        _activeStar.SetActive(isActive);
        _inActiveStar.SetActive(!isActive);
    }
}
