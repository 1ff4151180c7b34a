#version 330 core
// Draws chunks: 64 triangles each, out of the store of all meshes, placed and coloured as an instance says.
layout(location = 0) in uvec2 chunk;  // its first vertex, its instance

uniform usamplerBuffer meshes;    // two texels a vertex: position and colour, normal and the colour to fade to
uniform samplerBuffer instances;  // five texels an instance: three rows of its placement, _Color and _AddColor
uniform mat4 toClip, toShadowMap;
uniform float lowestShown;  // whatever reaches lower is cut off there
uniform float _SinTime2;      // the tide of what comes and goes
uniform vec3 toSun, sun, sky, ground;

out vec3 position;
out vec3 paint;
flat out vec3 shade, sunshine, added;
flat out vec2 slope;  // of the face, as the shadow map sees it

vec4 unpack(uint color) { return vec4((uvec4(color) >> uvec4(0u, 8u, 16u, 24u)) & 255u) / 255.0; }

void main() {
    int vertex = (int(chunk.x) + gl_VertexID) * 2;
    uvec4 first = texelFetch(meshes, vertex), second = texelFetch(meshes, vertex + 1);

    int instance = int(chunk.y) * 5;
    mat3x4 placement = mat3x4(texelFetch(instances, instance), texelFetch(instances, instance + 1),
                              texelFetch(instances, instance + 2));
    vec4 more = texelFetch(instances, instance + 4);
    vec3 own = uintBitsToFloat(first.xyz);
    position = vec4(own, 1) * placement;
    position.y = max(position.y, lowestShown);
    vec3 normal = normalize(vec4(uintBitsToFloat(second.xyz), 0) * placement);

    vec4 color = unpack(first.w);  // its alpha is 0 for what glows
    if (second.w != 0u) {
        vec4 left = unpack(second.w);
        float turn = fract(left.a + placement[0].w * 0.37) * 3.0 - 1.5;
        color.rgb = mix(left.rgb, color.rgb, clamp(1.0 + _SinTime2 * turn, 0.0, 1.0));
    }
    paint = color.rgb * texelFetch(instances, instance + 3).rgb;
    added = more.rgb;
    shade = mix(vec3(1), mix(ground, sky, normal.y * 0.5 + 0.5), color.a);
    sunshine = sun * max(0.0, dot(normal, toSun)) * color.a;
    vec3 tilt = mat3(toShadowMap) * normal;
    slope = clamp(tilt.xy / max(-tilt.z, 1e-6), -9.0, 9.0);
    gl_Position = toClip * vec4(position, 1);
}
