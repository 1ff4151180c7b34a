#version 330 core
in vec3 position;
in vec3 paint;
flat in vec3 shade, sunshine, added;
flat in vec2 slope;

uniform sampler2DShadow shadowMap;
uniform mat4 toShadowMap;
uniform float shadowSoftness;
uniform vec4 lowland;  // the colour of low land, and how much of it a unit of height brings
uniform vec4 haze;     // its colour, and whether there is any
uniform vec3 focus;
uniform vec2 hazeRange;

out vec4 result;

// The part of the sun's light that arrives. Each sample follows the slope of the face, so that no face shades itself.
float sunlit() {
    vec3 place = (toShadowMap * vec4(position, 1)).xyz;
    float light = 0.0;
    for (int y = -2; y <= 2; ++y)
        for (int x = -2; x <= 2; ++x)
            light += texture(shadowMap, place + vec3(x, y, dot(vec2(x, y), slope)) * shadowSoftness);
    return light / 25.0;
}

void main() {
    vec3 light = shade;
    if (sunshine != vec3(0)) light += sunshine * sunlit();
    vec3 color = paint * light + added;
    color = mix(color, lowland.rgb, clamp(position.y * lowland.a, 0.0, 1.0));
    float distance = length(position.xz - focus.xz);
    color = mix(color, haze.rgb, haze.a * clamp((distance - hazeRange.x) / (hazeRange.y - hazeRange.x), 0.0, 1.0));
    result = vec4(color, 1);
}
