// A picture as large as the screen: each pixel has its own.
out vec4 pixel;
uniform sampler2D layer;
void main() { pixel = texelFetch(layer, ivec2(gl_FragCoord.xy), 0); }
