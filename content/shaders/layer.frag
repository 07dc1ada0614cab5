// Draws the interface, which StillLayer.cs has saved as an image
out vec4 pixel;
uniform sampler2D layer;
void main() { pixel = texelFetch(layer, ivec2(gl_FragCoord.xy), 0); }
