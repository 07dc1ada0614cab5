// Draws a body a little thicker, as an outline that has the same width on the screen at every distance
layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
layout(location = 4) in vec4 material;
uniform mat4 toScreen, bones[18];
uniform vec3 eye;
uniform float thickness;                    // in metres, for a body that is one metre away from the camera

void main()
{
    mat4 bone = bones[int(material.w * 255.0 + 0.5)];
    vec3 corner = (bone * vec4(position, 1.0)).xyz;
    corner += normalize(mat3(bone) * normal) * thickness * length(corner - eye);
    gl_Position = toScreen * vec4(corner, 1.0);
}
