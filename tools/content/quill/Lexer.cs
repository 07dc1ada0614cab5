/*
 * Splits the text of a script into the list of tokens that the parser walks through. Read goes
 * over the text with the index at, and each branch of its loop moves at behind what it took. Text
 * in quotes is left to ReadText, which moves the same index by reference. Faults go to the
 * callback and reading continues, so the caller gets a list with an End token even from a broken
 * script.
 */
using System.Text;

namespace Korvel.Content.Quill;

static class Lexer
{
    /// <summary>
    /// Array.Find takes the first mark that fits, so a mark has to stand before its own beginnings:
    /// with "&lt;" ahead of "&lt;=", the text &lt;= would become two tokens.
    /// </summary>
    static readonly string[] Marks =
    [
        "as!", "&&", "||", "==", "!=", "<=", ">=", "+=", "-=", "*=", "/=", "..", "(", ")", "{", "}", "[", "]", ",", ".", ":", ";", "+", "-", "*",
        "/", "%", "<", ">", "=", "!",
    ];

    public static List<Token> Read(string text, Action<Position, string> fault)
    {
        var tokens = new List<Token>();
        int at = 0, line = 1, lineStart = 0;
        while (at < text.Length)
        {
            char letter = text[at];
            var position = new Position(line, at - lineStart + 1);
            if (letter == '\n')
            {
                tokens.Add(new(TokenKind.NewLine, "end of line", position));
                (at, line) = (at + 1, line + 1);
                lineStart = at;
            }
            else if (char.IsWhiteSpace(letter))
                at++;
            else if (letter == '#' || string.CompareOrdinal(text, at, "//", 0, 2) == 0)
                while (at < text.Length && text[at] != '\n')
                    at++;
            else if (letter == '"')
                tokens.Add(new(TokenKind.Text, ReadText(text, ref at, position, fault), position));
            else if (char.IsDigit(letter))
            {
                int start = at;
                while (IsDigit(at) || IsPoint(at))
                    at++;
                string number = text[start..at];
                if (number.IndexOf('.') != number.LastIndexOf('.'))
                {
                    fault(position, $"{number} is no number");
                    // 1.2.3 is read as one piece; the 0 in its place lets the parser convert the
                    // token without a second fault.
                    number = "0";
                }
                tokens.Add(new(TokenKind.Number, number, position));
            }
            else if (string.CompareOrdinal(text, at, "as!", 0, 3) == 0)
            {
                tokens.Add(new(TokenKind.Mark, "as!", position));
                at += 3;
            }
            else if (char.IsLetter(letter) || letter == '_')
            {
                int start = at;
                while (IsInName(at))
                    at++;
                tokens.Add(new(TokenKind.Name, text[start..at], position));
            }
            else if (Array.Find(Marks, mark => string.CompareOrdinal(text, at, mark, 0, mark.Length) == 0) is { } found)
            {
                tokens.Add(new(TokenKind.Mark, found, position));
                at += found.Length;
            }
            else
            {
                fault(position, $"'{letter}' has no meaning here");
                at++;
            }
        }
        // Ends the last line even if the text has no final line break, and closes the list with
        // End, at which the parser's loops stop.
        tokens.Add(new(TokenKind.NewLine, "end of line", new(line, 1)));
        tokens.Add(new(TokenKind.End, "end of file", new(line, 1)));
        return tokens;

        bool IsDigit(int index) => index < text.Length && char.IsDigit(text[index]);

        // In the range 0..5, the first point does not belong to the number 0.
        bool IsPoint(int index) => index < text.Length && text[index] == '.' && IsDigit(index + 1);

        bool IsInName(int index)
        {
            if (index == text.Length)
                return false;
            return char.IsLetterOrDigit(text[index]) || text[index] == '_';
        }
    }

    static string ReadText(string text, ref int at, Position position, Action<Position, string> fault)
    {
        var read = new StringBuilder();
        // Starts behind the opening quote. A line break ends the text but stays unread, so that
        // Read counts the line.
        for (at++; at < text.Length && text[at] != '\n'; at++)
        {
            if (text[at] == '"')
            {
                at++;
                return read.ToString();
            }
            // An escaped letter other than n and t stands for itself, so \" does not close the
            // text.
            if (text[at] == '\\' && at + 1 < text.Length && text[at + 1] != '\n')
                read.Append(text[++at] switch { 'n' => '\n', 't' => '\t', var other => other });
            else
                read.Append(text[at]);
        }
        fault(position, "the text has no closing quote");
        return read.ToString();
    }
}
