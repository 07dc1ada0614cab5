// From the name of a script function, as design data hold it, to a running script. Whoever asks for one owns its fiber.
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

        /// <summary>Takes over the arguments. The function first runs when its owner ticks the fiber.</summary>
        public static VM.Fiber Request(ConfQuill script, params ReadOnlySpan<Val> args) => Detached(G.VM.Start(GetAddr(script), default, args));

        /// <summary>Uses up one reference of the function value.</summary>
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

        /// <summary>Stops a fiber for somebody who has more to do: what fails in the script's clean-up is only logged.</summary>
        public static void StopSafely(VM.Fiber fiber)
        {
            try
            {
                G.VM.Stop(fiber);
            }
            catch (Exception failure)
            {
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
        /// <summary>
        /// Whether no function is named, as scripts ask it. <see cref="ConfQuillExtensions.IsEmpty"/> wants a module too; neither is an
        /// extension, so whoever asks says which he means.
        /// </summary>
        public static bool IsEmpty(ConfQuill script) => string.IsNullOrEmpty(script.fn);
    }
}
