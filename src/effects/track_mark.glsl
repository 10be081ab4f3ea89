// Prints of links and treads. The second uv holds the pattern (0 … 3 styles of track, 4 … 6
// treads of tyres) and how far it slid.

uniform vec2 player_xz = vec2(0.0);
uniform float radius_squared = 0.0;  // of the ground that keeps prints; 0: all of it

#pragma vertex
void shape(inout Vertex vertex) {
  // A little nearer to the eye than it lies, so that uneven ground does not swallow it.
  vec3 middle = place_of(vertex.position);
  vertex.sway = -middle * min(0.1 / max(length(middle), 0.1), 0.015);
}

#pragma fragment
#pragma matt

float bar(float at, float from, float to, float soft) {
  return smoothstep(from - soft, from + soft, at) * (1.0 - smoothstep(to - soft, to + soft, at));
}

void paint(inout Look look) {
  vec2 at = vec2(uvs.x, fract(uvs.y));
  float side = abs(at.x - 0.5) * 2.0;  // 0 in the middle … 1 at the edge
  int pattern = int(uvs.z + 0.5);
  float slid = clamp(uvs.w, 0.0, 1.0), soft = 0.035 + 0.4 * slid;

  float pressed;  // how deep, 0 … 1
  if (pattern < 4) {
    // A grouser across every link; rubber pads or the guide's slot between them.
    pressed = bar(at.y, 0.06, 0.26, soft);
    if (pattern == 0) pressed = max(pressed, 0.55 * bar(at.y, 0.45, 0.9, soft) * bar(side, 0.22, 0.82, 0.05));
    if (pattern == 1) pressed = max(pressed * step(0.12, side), 0.7 * bar(at.y, 0.55, 0.68, soft));
    if (pattern >= 2) pressed = max(0.4 * pressed, bar(at.y, 0.14, 0.86, soft) * bar(side, 0.1, 0.9, 0.06));
  } else {
    float lean = pattern == 4 ? 0.0 : pattern == 5 ? 0.35 : 0.75;
    float lug = fract(at.y + lean * side);
    pressed = bar(lug, 0.12, pattern == 6 ? 0.5 : 0.72, soft);
    if (pattern == 4) pressed = (0.25 + 0.75 * bar(fract(side * 2.5), 0.12, 0.88, 0.06)) * bar(at.y, 0.16, 1.2, 0.04);
    if (pattern == 6) pressed *= step(0.08, side);
  }
  float edge = 1.0 - smoothstep(0.86, 1.0, side);
  float shown = edge * (0.34 + 0.66 * pressed);
  if (radius_squared > 0.0) {
    vec2 away = world_position().xz - player_xz;
    shown *= 1.0 - smoothstep(0.6, 1.0, dot(away, away) / radius_squared);
  }
  look.albedo = pow(color.rgb, vec3(2.2)) * mix(1.15, 0.6, pressed);
  look.alpha = clamp(color.a * shown, 0.0, 1.0);
  look.occlusion = 1.0 - 0.4 * pressed;
}
