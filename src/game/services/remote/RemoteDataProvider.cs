using Korvel.Vosk.Remote;

namespace Korvel.Vosk.Remote
{
    public readonly record struct RemoteDataResult(IReadOnlyDictionary<string, IConfigValue> Content);

    public interface IRemoteDataListener
    {
        IReadOnlyCollection<string> Keys { get; }

        void ApplyRequestResult(RemoteDataResult result);
    }

    /// <summary>Gives each listener the built-in values at once, and the remote values when they arrive.</summary>
    public sealed class RemoteDataProvider
    {
        readonly BaseRemoteClient _client;
        readonly List<IRemoteDataListener> _listeners = [];

        public RemoteDataProvider(BaseRemoteClient client)
        {
            _client = client;
            client.OnFetchComplete += () => TrySolveRequestsByConfigs();
        }

        public bool TrySubscribe(IRemoteDataListener listener)
        {
            if (_listeners.Contains(listener))
                return false;
            _listeners.Add(listener);
            return _client.IsLoaded ? TrySolveRequestsByConfigs() : TrySolveRequestsByDefault();
        }

        public bool TrySolveRequestsByDefault()
        {
            var values = _client.GetDefault();
            for (int i = _listeners.Count - 1; i >= 0; i--)
                _listeners[i].ApplyRequestResult(Select(values.Keys, _listeners[i], key => new RemoteConfigValue(values[key]), "Default Value"));
            return true;
        }

        public bool TrySolveRequestsByConfigs()
        {
            var values = _client.GetConfigs();
            for (int i = _listeners.Count - 1; i >= 0; i--)
            {
                var listener = _listeners[i];
                listener.ApplyRequestResult(Select(values.Keys, listener, key => values[key], "Value"));
                _listeners.Remove(listener);
            }
            return true;
        }

        static RemoteDataResult Select(IEnumerable<string> keys, IRemoteDataListener listener, Func<string, IConfigValue> read, string kind)
        {
            var content = new Dictionary<string, IConfigValue>();
            foreach (string key in keys)
                if (listener.Keys.Contains(key))
                {
                    content[key] = read(key);
                    Log.Info($"[Korvel] Trying resolve request with Key - {key}, {kind} - {content[key].StringValue}");
                }
            return new(content);
        }
    }
}

namespace Korvel
{
    /// <summary>Holds the current value for each key: the built-in one until the remote one arrives.</summary>
    public sealed class RemoteDataListener(IReadOnlyCollection<string> keys) : IRemoteDataListener
    {
        readonly Dictionary<string, IConfigValue> _data = [];
        RemoteDataProvider? _provider;

        public IReadOnlyCollection<string> Keys => keys;

        public bool IsReady { get; private set; }

        public void SetProvider(RemoteDataProvider provider) => _provider = provider;

        public bool Subscribe() => _provider!.TrySubscribe(this);

        public IConfigValue? GetConfig(string key) => _data.GetValueOrDefault(key);

        public float GetConfigValueToQuill(string key) => (float)(GetConfig(key)?.DoubleValue ?? 0);

        public bool GetConfigBooleanValueToQuill(string key) => GetConfig(key)?.BooleanValue ?? false;

        public void ApplyRequestResult(RemoteDataResult result)
        {
            foreach (string key in Keys)
                _data[key] = result.Content.TryGetValue(key, out var value) ? value
                    : throw new KeyNotFoundException($"The fetched values lack \"{key}\"");
            IsReady = true;
        }
    }
}
