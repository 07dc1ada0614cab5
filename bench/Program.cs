// Runs all benchmarks, or some of them: dotnet run -c Release --project bench [-- --filter '*Name*']
using BenchmarkDotNet.Configs;
using BenchmarkDotNet.Running;

string results = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../../benchmarks"));
BenchmarkSwitcher.FromAssembly(typeof(Program).Assembly)
    .Run(args.Length > 0 ? args : ["--filter", "*"], DefaultConfig.Instance.WithArtifactsPath(results));
