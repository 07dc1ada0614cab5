using Korvel.Logs;
using Korvel.Vosk.Outside;
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Tests;

public class ConsentTests
{
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Events_before_the_players_answer_are_sent_only_if_he_agrees(bool isGiven)
    {
        using var stage = new WindowStage();
        var sent = new List<string>();
        Log.OnInfo = line => sent.Add(line[(line.IndexOf(')') + 2)..].Trim());
        var parameters = new Dictionary<string, object?> { ["value"] = 0.5 };
        G.Metrics.AddEvent("first_enter");
        OutsideServices.Current.AppMetrics.Send("early", parameters);
        parameters.Clear();
        Assert.Empty(sent);
        ConsentService.Answer(isGiven);
        OutsideServices.Current.AppMetrics.Send("late");
        Assert.Equal(isGiven
            ? ["[Korvel] Send Metrics event: first_enter", "[Korvel] Event for metrics: early value=0.5", "[Korvel] Event for metrics: late"]
            : [], sent);
        Log.OnInfo = null;
        Assert.Contains("\"IS_Consent\": \"1\"", File.ReadAllText(Path.Combine(Storage.Current.Root, "preferences.json")));
    }

    sealed class Post : IMessageService
    {
        public event Action<string>? TokenReceived, MessageReceived;

        public bool HandsDataOn => true;

        public void Send(string token)
        {
            TokenReceived?.Invoke(token);
            MessageReceived?.Invoke("the studio");
        }
    }

    [Fact]
    public void Messages_arrive_only_after_the_player_has_agreed_and_their_address_is_never_logged()
    {
        using var stage = new WindowStage();
        var messages = new Post();
        new RemoteCloudMessage(messages).Init();
        messages.Send("t0k3n");
        Assert.Equal("", Save.Tech.CloudMessageToken);
        ConsentService.Answer(true);
        var lines = new List<string>();
        Log.OnInfo = lines.Add;
        messages.Send("t0k3n");
        Log.OnInfo = null;
        Assert.Equal("t0k3n", Save.Tech.CloudMessageToken);
        Assert.Contains("from: the studio", string.Join('\n', lines));
        Assert.DoesNotContain("t0k3n", string.Join('\n', lines));
    }

    [Fact]
    public void Settings_files_have_one_value_in_each_line_and_their_values_are_never_logged()
    {
        using var stage = new WindowStage();
        string file = Path.Combine(Storage.Current.Root, "some.settings");
        Assert.Empty(LocalSettings.Read("some.settings").Values);
        File.WriteAllText(file, "# keys\r\nKey = a=b \r\n\r\nRule={\"x\":1}\nNone =\n");
        var settings = LocalSettings.Read("some.settings");
        Assert.Equal(("a=b", "{\"x\":1}", "", ""), (settings["Key"], settings["Rule"], settings["None"], settings["Unheard"]));
        Assert.Equal("Key: set, Rule: set, None: not set", settings.ToString());
        File.WriteAllText(file, "Key = 1\nmy secret\n");
        Assert.DoesNotContain("secret", Assert.Throws<FormatException>(() => LocalSettings.Read("some.settings")).Message);
    }
}
