#version 330
// Everything of the interface: see PaintVertex.

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 color;
layout(location = 3) in vec4 rim;
layout(location = 4) in vec4 box;  // half its size, radius, width of the rim
layout(location = 5) in float softness;

uniform mat4 _ToClip;

out vec2 vPlace;
out vec4 vColor;
flat out vec4 vRim;
flat out vec4 vBox;
flat out float vSoftness;

void main() {
    gl_Position = _ToClip * vec4(position, 1);
    vPlace = place;
    vColor = color;
    vRim = rim;
    vBox = box;
    vSoftness = softness;
}
