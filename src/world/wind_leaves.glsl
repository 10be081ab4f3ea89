// Leaves: pictures of boughs on cards. The mesh's normals are those of the whole
// crown, for either side of a card, and its colours tell how much light gets there.
#pragma matt

uniform sampler2D canopy : color;
uniform vec4 tint : color = vec4(1.0);
uniform float wind_strength = 0.0;
uniform vec2 wind_direction = vec2(0.87, -0.49);
uniform float weather_bend = 0.0;

#pragma vertex
void shape(inout Vertex vertex) {
  vec3 root = world_of(vec3(0.0));
  float time = frame.camera.w, high = vertex.position.y * 0.1;
  float gust = sin(time * 1.1 + root.x * 0.13 + root.z * 0.17);
  float flutter = sin(time * 3.7 + vertex.position.x * 2.1 + vertex.position.y * 1.7 + vertex.position.z * 1.3);
  vertex.sway.xz = wind_direction * ((wind_strength * (0.5 + gust) + weather_bend * (0.35 + 0.25 * gust)) * high * high);
  // Where the air is left out, distance needs a haze all the same, as the hills have it.
  vertex.uv2.x = frame.fog.w > 0.0 ? 1.0 : exp(-0.00065 * max(length(root - frame.camera.xyz) - 150.0, 0.0));
  vertex.sway.y = (wind_strength + 0.2 * weather_bend) * 0.22 * flutter * high;
}

#pragma fragment
#include "world/gives_way"

void paint(inout Look look) {
  vec4 leaf = texture(canopy, uvs.xy);
  // Smaller pictures lose their outline: give it back.
  vec2 size = vec2(textureSize(canopy, 0)), dx = dFdx(uvs.xy) * size, dy = dFdy(uvs.xy) * size;
  float smaller = 0.5 * log2(max(max(dot(dx, dx), dot(dy, dy)), 1.0));
  look.alpha = leaf.a * (1.0 + 0.22 * smaller);

  // A card that is seen from its edge is a stripe.
  vec3 across = cross(dFdx(place), dFdy(place));
  vec3 view = place / max(length(place), 0.001);
  float facing = abs(dot(across, view)) / max(length(across), 1e-12);
  look.alpha *= smoothstep(0.08, 0.3, facing);

#ifndef DEPTH_ONLY
  if (gives_way()) look.alpha = 0.0;
#endif

  // Against the sun, leaves glow.
  float through = max(dot(view, frame.sun_direction.xyz), 0.0);
  look.albedo = leaf.rgb * tint.rgb * color.rgb * mix(vec3(1.0), vec3(1.5, 1.45, 0.85), through * through * through);
  look.albedo *= uvs.z;
  look.emission = frame.fog.rgb * (1.0 - uvs.z);
  // Pictures of whole trees look at the viewer where their alpha is low.
  look.normal = normalize(normalize(normal) - 1.2 * (1.0 - color.a) * view + 0.45 * frame.sun_direction.xyz);
  look.thickness = 2.4;
}
