// A shader program from content/shaders. Its uniforms are set by name.
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class GpuProgram : IDisposable
{
    /// <summary>A shader program that several <see cref="GpuProgram"/> objects share, so that it is compiled only once.</summary>
    sealed class Compiled(Shader shader)
    {
        public readonly Shader Shader = shader;
        public readonly Dictionary<string, int> Uniforms = [];
        public int Users;
    }

    static readonly Dictionary<string, Compiled> All = [];

    readonly string _key;
    readonly Compiled _compiled;

    /// <param name="defines">Words for #ifdef in the shaders. With them, several programs can be made from one file.</param>
    public GpuProgram(string name, params string[] defines)
    {
        _key = string.Join(' ', [name, .. defines]);
        if (!All.TryGetValue(_key, out _compiled!))
            All[_key] = _compiled = new(Compile(name, defines));
        _compiled.Users++;
    }

    static Shader Compile(string name, string[] defines)
    {
        string head = "#version 330 core\n" + string.Concat(defines.Select(word => $"#define {word}\n"));
        var shader = Raylib.LoadShaderFromMemory(head + Source("vert"), head + Source("frag"));
        if (shader.Id == Rlgl.GetShaderIdDefault())     // if a shader has errors, raylib returns its default shader instead
            throw new InvalidOperationException($"The shader \"{name}\" does not compile; see the log above");
        return shader;

        string Source(string kind) => Resources.Content.ReadText($"shaders/{name}.{kind}");
    }

    public void Use() => Rlgl.EnableShader(_compiled.Shader.Id);

    public void Set(string name, int value) => Set(name, &value, ShaderUniformDataType.Int);
    public void Set(string name, float value) => Set(name, &value, ShaderUniformDataType.Float);
    public void Set(string name, Vector2 value) => Set(name, &value, ShaderUniformDataType.Vec2);
    public void Set(string name, Vector3 value) => Set(name, &value, ShaderUniformDataType.Vec3);
    public void Set(string name, Vector4 value) => Set(name, &value, ShaderUniformDataType.Vec4);

    public void Set(string name, in Matrix4x4 matrix) => Set(name, [matrix]);

    public void Set(string name, ReadOnlySpan<Matrix4x4> matrices)
    {
        // Transposes each matrix, because System.Numerics calculates vector * matrix, but shaders calculate matrix * vector.
        var turned = stackalloc Matrix4x4[matrices.Length];
        for (int i = 0; i < matrices.Length; i++)
            turned[i] = Matrix4x4.Transpose(matrices[i]);
        Rlgl.SetUniformMatrices(UniformOf(name), turned, matrices.Length);
    }

    public void Dispose()
    {
        if (--_compiled.Users > 0)
            return;
        Raylib.UnloadShader(_compiled.Shader);
        All.Remove(_key);
    }

    void Set(string name, void* value, ShaderUniformDataType type) => Rlgl.SetUniform(UniformOf(name), value, (int)type, 1);

    int UniformOf(string name)
    {
        if (!_compiled.Uniforms.TryGetValue(name, out int number))
            _compiled.Uniforms[name] = number = Raylib.GetShaderLocation(_compiled.Shader, name);
        return number;
    }
}
