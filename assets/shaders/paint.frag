#version 330

uniform sampler2D _Atlas;
uniform vec3 _Haze;

in vec2 vPlace;
in vec4 vColor;
flat in vec4 vRim;
flat in vec4 vBox;
flat in float vSoftness;
in float vHaze;

out vec4 pixel;

vec4 Picture() {
    if (vPlace.x < 0) return vColor;
    vec4 texel = textureLod(_Atlas, vPlace / textureSize(_Atlas, 0), 0);
    vec3 grey = vec3(dot(texel.rgb, vec3(0.3, 0.59, 0.11)));
    return vec4(mix(texel.rgb, grey, vSoftness), texel.a) * vColor;
}

vec4 Box(float unitsPerPixel) {
    vec2 corner = abs(vPlace) - vBox.xy + vBox.z;
    float outside = length(max(corner, 0)) + min(max(corner.x, corner.y), 0) - vBox.z;
    if (vSoftness > 0) return vColor * smoothstep(vSoftness / 2, -vSoftness / 2, outside);

    vec4 face = vColor;
    if (vBox.w > 0) {
        vec4 rim = vRim * clamp(0.5 + (outside + vBox.w) / unitsPerPixel, 0, 1);
        face = rim + face * (1 - rim.a);
    }
    return face * clamp(0.5 - outside / unitsPerPixel, 0, 1);
}

void main() {
    vec2 right = dFdx(vPlace), up = dFdy(vPlace);
    float unitsPerPixel = sqrt(abs(right.x * up.y - right.y * up.x));
    pixel = vBox.x > 0 ? Box(max(unitsPerPixel, 1e-6)) : Picture();
    pixel.rgb = mix(pixel.rgb, _Haze * pixel.a, vHaze);
}
