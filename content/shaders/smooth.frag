// Smooths jagged edges: where bright and dark pixels meet, it mixes colors along the edge, but not across it
in vec2 uv;
out vec4 pixel;
uniform sampler2D picture;
uniform vec2 pixelSize;

vec4 at(int right, int up) { return texelFetch(picture, ivec2(gl_FragCoord.xy) + ivec2(right, up), 0); }

float light(vec4 color) { return dot(color.rgb, vec3(0.3, 0.59, 0.11)); }

void main()
{
    vec4 middle = at(0, 0), left = at(-1, 0), right = at(1, 0), down = at(0, -1), up = at(0, 1);
    vec2 along = vec2(light(down) - light(up), light(right) - light(left));
    vec2 reach = clamp(along / (min(abs(along.x), abs(along.y)) + 0.01), -3.0, 3.0) * 0.5 * pixelSize;
    vec4 mixed = 0.5 * (texture(picture, uv - reach) + texture(picture, uv + reach));

    // Wires, letters and other thin details are softened only a little, so that they neither break into dots nor disappear
    vec4 around = 0.25 * (left + right + down + up);
    float contrast = length(along), detail = 4.0 * abs(light(around) - light(middle));
    middle = mix(middle, around, 0.4 * smoothstep(0.05, 0.3, detail));
    pixel = mix(middle, mixed, smoothstep(0.02, 0.1, contrast) * clamp(2.2 - detail / (contrast + 0.001), 0.0, 1.0));
}
