// The inside of a vehicle around the window of a vision device.
#pragma screen

uniform float half_width = 0.4;  // of the window, in shares of the screen
uniform float half_height = 0.3;

// How far a point is from a rounded box, in shares of the height; negative inside.
float outside(vec2 p, vec2 half_size, float radius) {
  vec2 d = abs(p) - half_size + radius;
  return length(max(d, 0.0)) + min(max(d.x, d.y), 0.0) - radius;
}

float grain(vec2 p) { return fract(sin(dot(floor(p), vec2(12.9898, 78.233))) * 43758.5453); }

vec4 fill() {
  float aspect = size.x / size.y;
  vec2 p = (at - 0.5) * vec2(aspect, 1.0);
  vec2 window = vec2(half_width * aspect, half_height);
  float radius = min(0.035, window.y * 0.45);
  float away = outside(p, window, radius);
  float pixel = 1.5 / size.y;

  // The glass darkens towards its edge and reflects a little of the cabin's lamp above.
  float shade = smoothstep(-0.11, 0.0, away);
  float glint = 0.05 * smoothstep(0.5, 1.0, -p.y / window.y) * (1.0 - smoothstep(0.2, 1.0, abs(p.x) / window.x));
  vec4 glass = vec4(mix(vec3(0.55, 0.66, 0.64), vec3(0.015, 0.02, 0.02), smoothstep(0.0, 0.25, shade)),
                    max(0.62 * shade * shade, glint));

  // A steel frame with a lip that catches the light from outside, then rubber, then the dark.
  float lip = 1.0 - smoothstep(0.004, 0.013, away), rubber = 1.0 - smoothstep(0.05, 0.062, away);
  float light = 0.5 + 0.5 * clamp(p.y / max(window.y, 0.001), -1.0, 1.0);  // the sill is lit
  vec3 wall = vec3(0.021, 0.024, 0.023) * (1.25 - 0.5 * grain(p * size.y * 0.5));
  vec3 pad = vec3(0.035, 0.038, 0.037) * (0.7 + 0.9 * light * (1.0 - smoothstep(0.01, 0.062, away)));
  vec3 steel = vec3(0.15, 0.165, 0.15) * (0.35 + 1.1 * light);
  vec3 frame = mix(mix(wall, pad, rubber), steel, lip);
  float in_frame = smoothstep(-pixel, pixel, away);
  return mix(glass, vec4(frame, 1.0), in_frame);
}
