#version 330 core
in vec3 position;
in vec3 paint;
flat in vec3 shade, sunshine, added;
flat in vec2 slope;

uniform sampler2DShadow shadowMap;
uniform mat4 toShadowMap;
uniform float shadowSoftness;
uniform vec4 lowland;  // its colour, and how much of it the lowest land takes on
uniform float lowest;
uniform vec4 haze;     // its colour, and whether there is any
uniform vec3 focus;
uniform vec2 hazeRange;

out vec4 result;

// One of 5 x 5 samples of the shadow map. It follows the slope of the face, so that no face shades itself.
float tap(vec3 place, int x, int y) {
    return texture(shadowMap, place + vec3(x, y, dot(vec2(x, y), slope)) * shadowSoftness);
}

// The part of the sun's light that arrives.
float sunlit() {
    vec3 place = (toShadowMap * vec4(position, 1)).xyz;
    float light = 0.0;
    for (int y = -2; y <= 2; y += 2)
        for (int x = -2; x <= 2; x += 2) light += tap(place, x, y);
    if (light == 0.0 || light == 9.0) return light / 9.0;  // not at an edge

    for (int y = -1; y <= 1; y += 2)
        for (int x = -2; x <= 2; ++x) light += tap(place, x, y);
    for (int y = -2; y <= 2; y += 2) light += tap(place, -1, y) + tap(place, 1, y);
    return light / 25.0;
}

void main() {
    vec3 light = shade;
    if (sunshine != vec3(0)) light += sunshine * sunlit();
    vec3 color = paint * light + added;
    color = mix(color, lowland.rgb, lowland.a * clamp(position.y / lowest, 0.0, 1.0));
    float distance = length(position.xz - focus.xz);
    color = mix(color, haze.rgb, haze.a * clamp((distance - hazeRange.x) / (hazeRange.y - hazeRange.x), 0.0, 1.0));
    result = vec4(color, 1);
}
