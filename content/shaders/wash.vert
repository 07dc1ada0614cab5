// Draws large rectangles whose color changes from top to bottom. This is faster than interface.vert, which uses the same vertices.
layout(location = 0) in vec2 position;
layout(location = 1) in vec2 inside;
layout(location = 2) in vec2 halfSize;
layout(location = 4) in vec4 top;
layout(location = 5) in vec4 bottom;
uniform vec2 canvas;
out vec4 ink;

void main()
{
    ink = mix(top, bottom, clamp(inside.y / halfSize.y * 0.5 + 0.5, 0.0, 1.0));
    ink.rgb *= ink.a;
    gl_Position = vec4(position.x / canvas.x * 2.0, -position.y / canvas.y * 2.0, 0.0, 1.0);
}
