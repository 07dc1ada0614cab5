// Starts and stops script functions. A fiber is a running script. Each call of VM.Tick runs it until it has to wait.
namespace quill
{
    public static class Script
    {
        sealed class Cache : Dictionary<ConfQuill, VM.FuncAddr>
        {
            public Cache() : base(ReferenceEqualityComparer.Instance) { }
        }

        public static VM.FuncAddr GetAddr(ConfQuill script)
        {
            if (!G.VM.LoadModule(script.module))
                throw new Exception("Module not loaded: " + script.module);
            var cache = Host.Current.Store<Cache>();
            if (cache.TryGetValue(script, out var address))
                return address;
            if (!G.VM.TryFindFuncAddr(script.fn, out address))
                throw new Exception("Could not find function: " + script.fn);
            return cache[script] = address;
        }

        public static VM.FuncPtr GetFuncPtr(ConfQuill script) => G.VM.MakeFuncPtr(GetAddr(script));

        /// <summary>Creates a fiber for a script function, but does not run it yet. The caller must not release the arguments.</summary>
        public static VM.Fiber Request(ConfQuill script, params ReadOnlySpan<Val> args) => Detached(G.VM.Start(GetAddr(script), default, args));

        /// <summary>Creates a fiber for a function that a script has passed to C#. Releases the function: retain it first if you need it again.</summary>
        public static VM.Fiber Request(VM.Frame frame, VM.FuncPtr function, params ReadOnlySpan<Val> args)
        {
            try
            {
                return Detached(frame.vm.Start(function, frame, args));
            }
            finally
            {
                function.Release();
            }
        }

        /// <summary>Stops a running script. Logs errors instead of throwing them.</summary>
        public static void StopSafely(VM.Fiber fiber)
        {
            try
            {
                G.VM.Stop(fiber);
            }
            catch (Exception failure)
            {
                Host.Current.LogOnTheWay(failure, $"ERROR:{failure}");
                Host.Current.Report(failure, "A script that was stopped");
            }
        }

        static VM.Fiber Detached(VM.Fiber fiber)
        {
            G.VM.Detach(fiber);
            return fiber;
        }
    }

    public static class QuillExtensions
    {
        public static bool IsEmpty(ConfQuill script) => string.IsNullOrEmpty(script.fn);
    }
}
