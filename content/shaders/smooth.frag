// Takes the steps out of edges: where bright and dark meet, colors are mixed along the edge, never across it.
in vec2 uv;
out vec4 pixel;
uniform sampler2D picture;
uniform vec2 pixelSize;

float light(vec4 color) { return dot(color.rgb, vec3(0.3, 0.59, 0.11)); }

float lightAt(int right, int up) { return light(texelFetch(picture, ivec2(gl_FragCoord.xy) + ivec2(right, up), 0)); }

void main()
{
    vec4 middle = texelFetch(picture, ivec2(gl_FragCoord.xy), 0);
    float left = lightAt(-1, 0), right = lightAt(1, 0), down = lightAt(0, -1), up = lightAt(0, 1);
    vec2 along = vec2(down - up, right - left);
    vec2 reach = clamp(along / (min(abs(along.x), abs(along.y)) + 0.01), -3.0, 3.0) * 0.5 * pixelSize;
    vec4 mixed = 0.5 * (texture(picture, uv - reach) + texture(picture, uv + reach));

    // Eyes, wires and letters are finer than an edge, and would be lost.
    float contrast = length(along), detail = abs(left + right + down + up - 4.0 * light(middle));
    pixel = mix(middle, mixed, smoothstep(0.02, 0.1, contrast) * clamp(2.2 - detail / (contrast + 0.001), 0.0, 1.0));
}
