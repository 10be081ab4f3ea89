// Leaves: pictures of boughs on cards. The mesh's normals are those of the whole
// crown, for either side of a card, and its colours tell how much light gets there.
// With PORTRAIT defined, each card shows a whole tree: distant_leaves.glsl.
#pragma matt

uniform sampler2D canopy : color;
uniform vec4 tint : color = vec4(1.0);
uniform float wind_strength = 0.0;
uniform vec2 wind_direction = vec2(0.87, -0.49);
uniform float weather_bend = 0.0;
#ifdef PORTRAIT
uniform sampler2D facing;
#endif

#pragma vertex
#ifdef PORTRAIT
void turn_card(inout Vertex vertex, vec3 root) {
  vec3 aside = world_of(vertex.position) - world_of(vec3(0.0, vertex.position.y, 0.0)), away = root - frame.camera.xyz;
  float far = max(length(away.xz), 0.01), wide = length(aside.xz), turned = dot(aside.xz, away.xz) / (wide * far);
  // A crown is round: turned away, its card stays as wide.
  vertex.sway.xz += aside.xz * (inversesqrt(max(1.0 - turned * turned, 0.7)) - 1.0);
#ifndef DEPTH_ONLY
  // One that `is_seen` would hide as a whole takes no time this way.
  bool is_beside = abs(turned) > 0.6 + wide / far, from_above = -away.y > 0.28 * far;
  if (is_beside && !from_above && far > 26.0 + wide) vertex.position = vertex.sway = vec3(0.0);
#endif
}
#endif

void shape(inout Vertex vertex) {
  vec3 root = world_of(vec3(0.0));
  float time = frame.camera.w, high = vertex.position.y * 0.1;
  float gust = sin(time * 1.1 + root.x * 0.13 + root.z * 0.17);
  float flutter = sin(time * 3.7 + vertex.position.x * 2.1 + vertex.position.y * 1.7 + vertex.position.z * 1.3);
  vertex.sway.xz = wind_direction * ((wind_strength * (0.5 + gust) + weather_bend * (0.35 + 0.25 * gust)) * high * high);
  // Where the air is left out, distance needs a haze all the same, as the hills have it.
  vertex.uv2.x = frame.fog.w > 0.0 ? 1.0 : exp(-0.00065 * max(length(root - frame.camera.xyz) - 150.0, 0.0));
  vertex.sway.y = (wind_strength + 0.2 * weather_bend) * 0.22 * flutter * high;
#ifdef PORTRAIT
  turn_card(vertex, root);
#endif
}

#pragma fragment
#include "world/gives_way"

#ifdef PORTRAIT
// Of the three cards that cross, one sees from afar that which looks at him, and halfway to the next of
// each the pixels that the other leaves out. Near by and from above it takes all of them; they come leaf
// by leaf. `aside`: along the card, to the right.
bool is_seen(vec3 aside, vec3 view, vec4 leaf) {
  float turned = dot(aside, view) / max(length(view.xz), 0.001);
  float share = clamp((0.5 - abs(turned)) * 8.0 + 0.5, 0.0, 1.0);
  if (turned > 0.0 ? dither() < share : dither() >= 1.0 - share) return true;
  float others = max(smoothstep(0.3, 0.36, -view.y), 1.0 - smoothstep(16.0, 26.0, length(place)));
  return fract(60.0 * sqrt(leaf.g)) < others;
}
#endif

void paint(inout Look look) {
  vec4 leaf = texture(canopy, uvs.xy);
  // Smaller pictures lose their outline: give it back.
  vec2 size = vec2(textureSize(canopy, 0)), dx = dFdx(uvs.xy) * size, dy = dFdy(uvs.xy) * size;
  float smaller = 0.5 * log2(max(max(dot(dx, dx), dot(dy, dy)), 1.0));
  look.alpha = leaf.a * (1.0 + 0.22 * smaller);

  vec3 view = place / max(length(place), 0.001);
#ifdef PORTRAIT
  vec3 across = normalize(normal) * -sign(dot(normal, view));  // out of the card, towards the viewer
  vec3 aside = vec3(across.z, 0.0, -across.x);
#ifndef DEPTH_ONLY
  if (!is_seen(aside, view, leaf)) look.alpha = 0.0;
  look.alpha *= smoothstep(0.08, 0.3, -dot(across, view));  // from its edge it would be a stripe
#endif
#else
  // A card that is seen from its edge is a stripe.
  vec3 across = cross(dFdx(place), dFdy(place));
  float facing = abs(dot(across, view)) / max(length(across), 1e-12);
  look.alpha *= smoothstep(0.08, 0.3, facing);
#endif

#ifndef DEPTH_ONLY
  if (gives_way()) look.alpha = 0.0;
#endif

  // Against the sun, leaves glow.
  float through = max(dot(view, frame.sun_direction.xyz), 0.0);
  look.albedo = leaf.rgb * tint.rgb * color.rgb * mix(vec3(1.0), vec3(1.5, 1.45, 0.85), through * through * through);
  look.albedo *= uvs.z;
  look.emission = frame.fog.rgb * (1.0 - uvs.z);
#ifdef PORTRAIT
  // Who looks at the back of a card sees its picture the other way round.
  vec4 seen = texture(facing, uvs.xy) * 2.0 - 1.0;
  look.relief = across * (5.0 * seen.w);
  vec3 out_of_crown = aside * (gl_FrontFacing ? seen.x : -seen.x) + vec3(0.0, seen.y, 0.0) + across * seen.z;
#else
  vec3 out_of_crown = normal;
#endif
  look.normal = normalize(normalize(out_of_crown) + 0.45 * frame.sun_direction.xyz);
  look.thickness = 2.4;
}
