#version 330
// Everything of the interface: see PaintVertex.

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 color;
layout(location = 3) in vec4 rim;
layout(location = 4) in vec4 box;  // half its size, radius, width of the rim
layout(location = 5) in float softness;

uniform mat4 _ToClip;
uniform vec3 _Focus;
uniform vec2 _HazeRange;  // without an end there is none

out vec2 vPlace;
out vec4 vColor;
flat out vec4 vRim;
flat out vec4 vBox;
flat out float vSoftness;
out float vHaze;

void main() {
    gl_Position = _ToClip * vec4(position, 1);
    vPlace = place;
    vColor = color;
    vRim = rim;
    vBox = box;
    vSoftness = softness;
    float distance = length(position.xz - _Focus.xz) - _HazeRange.x;
    vHaze = _HazeRange.y > 0 ? clamp(distance / (_HazeRange.y - _HazeRange.x), 0, 1) : 0;
}
