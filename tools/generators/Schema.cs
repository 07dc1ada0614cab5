// Reads records.schema. The beginning of that file explains its format.

namespace Korvel.Generators
{
    sealed class Field
    {
        public string Name = "", Type = "", Default = "";
        public bool IsList, IsAny;
        public List<KeyValuePair<string, string>> NestedDefaults = new List<KeyValuePair<string, string>>();
    }

    sealed class Record
    {
        public string Name = "", Base = "";
        public bool IsStruct, IsMasked;
        public List<Field> Fields = new List<Field>();
    }

    sealed class Schema
    {
        public readonly Dictionary<string, List<KeyValuePair<string, string>>> Enums = new Dictionary<string, List<KeyValuePair<string, string>>>();
        public readonly Dictionary<string, Record> Records = new Dictionary<string, Record>();

        public Schema(string text)
        {
            List<KeyValuePair<string, string>>? members = null;
            Record? record = null;
            int number = 0;
            foreach (string raw in text.Split('\n'))
            {
                number++;
                string line = raw.Split('#')[0].TrimEnd();
                if (line.Trim().Length == 0)
                    continue;
                if (line[0] != ' ')
                {
                    members = null;
                    record = null;
                    string[] words = line.Split(new[] { ' ', ':' }, StringSplitOptions.RemoveEmptyEntries);
                    if (words[0] == "enum")
                    {
                        members = new List<KeyValuePair<string, string>>();
                        Enums.Add(words[1], members);
                    }
                    else if (words[0] == "record" || words[0] == "struct")
                    {
                        record = new Record
                        {
                            Name = words[1],
                            IsStruct = words[0] == "struct",
                            IsMasked = words[0] == "struct" || words.Last() == "masked",
                            Base = line.Contains(":") ? words[2] : "",
                        };
                        Records.Add(words[1], record);
                    }
                    else
                        throw new FormatException($"records.schema:{number}: expected enum, record or struct, found \"{words[0]}\"");
                }
                else if (members != null)
                    members.Add(Split(line, '='));
                else if (record != null)
                    record.Fields.Add(ReadField(line));
            }
        }

        static Field ReadField(string line)
        {
            var named = Split(line, ':');
            var typed = Split(named.Value, '=');
            var field = new Field { Name = named.Key, Type = typed.Key, Default = typed.Value };
            if (field.Type.StartsWith("["))
            {
                field.IsList = true;
                field.Type = field.Type.Trim('[', ']');
                if (field.Type.StartsWith("any "))
                    (field.IsAny, field.Type) = (true, field.Type.Substring(4));
            }
            if (field.Default.StartsWith("{"))
            {
                field.NestedDefaults = field.Default.Trim('{', '}').Split(',').Select(part => Split(part, '=')).ToList();
                field.Default = "";
            }
            return field;
        }

        static KeyValuePair<string, string> Split(string text, char mark)
        {
            int at = text.IndexOf(mark);
            return at < 0 ? new KeyValuePair<string, string>(text.Trim(), "")
                : new KeyValuePair<string, string>(text.Substring(0, at).Trim(), text.Substring(at + 1).Trim());
        }
    }
}
