// The eyepiece of a gun sight: round, or as wide as the screen.
#pragma screen

uniform vec3 rim_tint = vec3(0.24, 0.21, 0.15);
uniform bool circular = false;

vec4 fill() {
  vec2 p = (at - 0.5) * vec2(size.x / size.y, 1.0);
  float pixel = 1.5 / size.y;
  float away;  // from the edge of the picture, in shares of the height
  if (circular) {
    away = length(p) - 0.46;
  } else {
    vec2 half_size = vec2(size.x / size.y, 1.0) * 0.5 - 0.012;
    vec2 d = abs(p) - half_size + 0.13;
    away = length(max(d, 0.0)) + min(max(d.x, d.y), 0.0) - 0.13;
  }
  // Towards the edge less light comes through, with a thin bright line where the field stop is.
  float dim = smoothstep(circular ? -0.17 : -0.12, 0.0, away);
  vec4 lens = vec4(rim_tint * 0.12, 0.75 * dim * dim * dim);
  float line = 1.0 - smoothstep(0.0, 0.006, abs(away - 0.004));
  float inner = (1.0 - smoothstep(0.0, 0.09, away)) * (0.6 - 0.4 * p.y);
  vec3 tube = vec3(0.008, 0.009, 0.009) + rim_tint * (0.22 * inner * inner + 0.55 * line);
  return mix(lens, vec4(tube, 1.0), smoothstep(-pixel, pixel, away));
}
