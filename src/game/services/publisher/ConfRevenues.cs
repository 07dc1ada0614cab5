// Tables of how much one advertisement earns in each country. Not in use yet.
using System.Globalization;

namespace Orvano.Internal.Analytics;

public sealed class ConfRevenueItem
{
    /// <summary>A code of two letters, or "#N/A" for an unknown country.</summary>
    public string country = "";
    public string placement = "";
    public float revenue;
}

public static class ConfRevenues
{
    const string Full = "full", Rewarded = "rewarded_video", Banner = "banner";

    public static readonly float conversion_rate;

    public static readonly List<ConfRevenueItem> revenues_HC = Read(
        """
        TW US JP KR MC HK UG FO NZ AU CA KY CH SA SG PR MW MO DE GB HT BN KW LC CR AT CN VI JE #N/A GA BW NO AE FR SS IM MT DK SE QA ZM
        IE PF RE TH JM SM KG GM KN NL MV BS GU NC RU BE GF FI MF CV MY TZ SX MU ZA CW LU GE LV UY CY IT VN PL DJ YT CD IS MQ CG KE RS PT
        AO TM IL BA MA MR BH ES VU SC TR SI AF GR MN LY GG OM BR KH GP YE BY GD HR GI SO PH SR GN LK AL BO ID FM ET ML MX BD VG AZ VE RO
        SZ LA TC CZ BM UZ MM CL SN BB PA GL GH AW TJ EE BJ HN PY JO EC HU GY AM SL ZW NI NP BT MZ MD DO GT NG AD UA IN MK LT CI BZ BL BG
        SD PK AR ME PE PS SV TT LB IQ RW SK EG CO KZ TN DZ NA FJ BF NE
        """,
        [Full, Rewarded, Banner],
        [
            ([Full, Banner, Rewarded], "MC KY MW KW GA BW MT GM KN SX UY YT TM SC GG SR GN MX SN GL TJ PY GY ZW AD SD NE"),
            ([Rewarded, Full, Banner], "HT JE"),
            ([Banner, Full, Rewarded], "SS"),
        ],
        """
        TW full 0.03110363, TW rewarded_video 0.04088689, TW banner 0.0005892187, US full 0.028966362, US rewarded_video 0.032754622,
        US banner 0.0009462149, #N/A full 0.006744132, #N/A rewarded_video 0.008710797, #N/A banner 0.00032068708, NE full 0.00157,
        NE rewarded_video 0.002355, NE banner 0.000036, BJ rewarded_video 0.0003, MC banner 0.000012, GU banner 0.0046
        """);

    public static readonly List<ConfRevenueItem> revenues_IDLE = Read(
        """
        US TW JP KR HK TH SA CA AU SG VN RU AE TR KW MY GB BR DE ID MX FR NO NL EG NZ PH IL DK IN SE QA UA IT CH CL BE ES PL HU OM AT CZ
        AR RO CO ZA JO GR MO BH PT FI IE RS LB IQ GE PR DO CN KH PE RE SK BG FO ZM LV IS LU SI BY JE EE MM GL AZ MD AL CY KZ AM MA HR BM
        GG BA PK PS BO CR GP MK UZ LT AF BD PF VE LA KY CW VI AO PA MQ NC LY GT MT TN DZ NG MN BN NP TT UY EC JM KE SC AG HN BL SX SV TZ
        CD MV SL GD BJ GU AD GI ME LK BB NI BS PY KG MG MP IM LI VC VG MF DJ DM MU FJ PM MZ LC GF PG AI SD SN MC SM UG FM GY CI SR PW TJ
        CV AX AW MR BZ CF MH RW TC ML CM SO YE CG NA ZW GM BT
        """,
        [Rewarded, Full, Banner],
        [
            ([Full, Rewarded, Banner], "VI UY SX LK PY PM MC FM AX CF"),
            ([Rewarded, Banner, Full], "VG"),
            ([Rewarded, Full], "FO ZM BO UZ AO PA GT MN AG TZ CD MV SL BJ GU BB BS KG MG VC DJ DM FJ PG AI UG GY PW TJ CV MR RW ML YE CG GM BT"),
            ([Full, Rewarded], "MP IM MU GF SD SN SR AW BZ MH CM SO NA ZW"),
        ],
        """
        US full 0.027780231, US rewarded_video 0.036115937, US banner 0.000363236, ZM full 0.12855846, ZM rewarded_video 0.19283769,
        BT full 0.003333333, BT rewarded_video 0.005, UG full 0.001392522, TC rewarded_video 0.000776522, MZ banner 0.0000063658,
        SM banner 0.0023
        """);

    /// <param name="usual">Advertising formats of each country that is not in <paramref name="others"/>.</param>
    /// <param name="known">The known revenues, such as "US full 0.028, US banner 0.0009". All others are 0.</param>
    static List<ConfRevenueItem> Read(string countries, string[] usual, (string[] Placements, string Countries)[] others, string known)
    {
        var placements = others.SelectMany(static group => Words(group.Countries).Select(country => (country, group.Placements))).ToDictionary();
        var revenues = known.Split(',').Select(Words).ToDictionary(static row => (row[0], row[1]), static row => float.Parse(row[2], CultureInfo.InvariantCulture));
        return [.. from country in Words(countries)
                   from placement in placements.GetValueOrDefault(country, usual)
                   select new ConfRevenueItem { country = country, placement = placement, revenue = revenues.GetValueOrDefault((country, placement)) }];
    }

    static string[] Words(string text) => text.Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries);
}

/// <summary>Converts names of advertising formats, such as "fullscreen" to "full".</summary>
public static class AttributionConversions
{
    public static string? GetPlacementString(string adFormat) => adFormat.ToLowerInvariant() switch
    {
        "fullscreen" => "full",
        "rewarded video" => "rewarded_video",
        "banner" => "banner",
        _ => null,
    };

    public static string GetKeyByAdFormat(string adFormat)
    {
        Log.Info("AttributionConversions:GetKeyByAdFormat:" + adFormat);
        return adFormat.ToLowerInvariant() switch
        {
            "fullscreen" => "full",
            "rewarded video" => "reward_video",
            "iap" => "iap",
            _ => "banner",
        };
    }

    public static string GetCountry() => "";

    public static decimal GetSumRevenueByAdFormat(string adFormat) => 0;

    public static decimal GetAverageRevenueByAdFormat(string adFormat) => 0;

    public static decimal GetRevenueByCountry(string adFormat) => 0;

    public static List<ConfRevenueItem> GetRevenueList() =>
        throw new ArgumentNullException(null, "Error: Revenues should be set in Orvano settings");
}
