// Draws a thicker copy of a body. Only its edge stays visible, as an outline that is equally wide at every distance.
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
