// Copies an image that is as large as the screen, pixel by pixel
out vec4 pixel;
uniform sampler2D layer;
void main() { pixel = texelFetch(layer, ivec2(gl_FragCoord.xy), 0); }
