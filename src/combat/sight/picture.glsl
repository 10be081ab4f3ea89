// What a night or thermal sight makes of the picture that is drawn.
//
// Films of heat over vehicles arrive as magenta: red and blue without green, which nothing
// in a landscape has; see heat.glsl.
#pragma screen
#pragma reads_drawn

uniform bool thermal = false;
uniform int profile = 0;            // of three makes, the simplest first
uniform float low_light_gain = 2.2;

float noise(vec2 cell) { return fract(sin(dot(cell, vec2(12.9898, 78.233)) + mod(seconds, 61.0) * 37.719) * 43758.5453); }

float lightness(vec3 color) { return dot(color, vec3(0.299, 0.587, 0.114)); }

// 0 cold … 1 as hot as can be shown.
float temperature(vec3 color) {
  float film = max(0.0, min(color.r, color.b) - color.g - 0.02);
  float flame = smoothstep(0.42, 0.75, color.r - color.b) * smoothstep(0.6, 0.9, color.r);
  // The rest is what the day has warmed: bare ground more than leaves, and the sky least of all.
  float light = mix(color.g, lightness(color), step(film, 0.001));
  float ground = 0.5 * pow(light, 0.4) + 0.42 * clamp(color.r - color.b, -0.4, 0.25);
  return clamp(max(ground, 0.03) + film * 1.15 + flame, 0.0, 1.0);
}

vec3 thermal_picture() {
  // The detector has fewer points than the screen.
  float lines = profile == 0 ? 300.0 : profile == 1 ? 400.0 : 576.0;
  vec2 grid = vec2(lines * size.x / size.y, lines);
  vec2 cell = floor(at * grid), here = (cell + 0.5) / grid;
  vec2 next = 1.0 / grid;
  float heat = temperature(picture_at(here));
  float around = temperature(picture_at(here + vec2(next.x, 0.0))) + temperature(picture_at(here - vec2(next.x, 0.0))) +
                 temperature(picture_at(here + vec2(0.0, next.y))) + temperature(picture_at(here - vec2(0.0, next.y)));
  heat = clamp(heat + 0.45 * (heat - around * 0.25), 0.0, 1.0);  // contours are sharpened, as by such devices
  heat += (noise(cell) - 0.5) * (profile == 0 ? 0.075 : profile == 1 ? 0.05 : 0.028);
  if (profile < 2) heat += (noise(vec2(0.0, cell.y)) - 0.5) * 0.02;  // no line is quite like the next
  float shown = clamp(heat, 0.0, 1.0);
  if (profile == 0) return shown * vec3(0.92, 1.0, 0.95) * (0.93 + 0.07 * step(0.5, fract(at.y * lines)));
  if (profile == 1) return mix(vec3(0.01, 0.04, 0.025), vec3(0.74, 1.0, 0.74), shown);
  return mix(vec3(0.025, 0.03, 0.045), vec3(1.0, 0.97, 0.9), shown);
}

vec3 night_picture() {
  float light = lightness(picture_at(at));
  // Bright points bloom on the tube.
  float halo = 0.0, around = 0.0;
  for (int i = 0; i < 6; ++i) {
    float turn = float(i) * 1.0472;
    float beside = lightness(picture_at(at + vec2(cos(turn) * size.y / size.x, sin(turn)) * 0.012));
    halo += max(0.0, beside - 0.8);
    around += beside / 6.0;
  }
  // What is as bright as most at this hour lies in the middle, and the rest is driven well apart
  // from it: darkness has few steps, and the gunner is to see more of them than by eye.
  float usual = 0.54 * pow(low_light_gain, -0.33);
  float charge = pow(max(light + 0.6 * (light - around), 0.0) / usual, 2.0);
  float gained = charge / (charge + 1.0) + 0.22 * halo;
  float fine = profile == 2 ? 2.0 : profile == 1 ? 3.0 : 2.5;  // pixels of a spark
  float sparks = noise(floor(at * size / fine));
  gained += (sparks - 0.5) * (profile == 2 ? 0.04 : 0.065) * (1.25 - gained);
  gained += 0.35 * step(0.9993, sparks) * (1.0 - gained);
  gained = clamp(gained, 0.0, 1.0);
  vec3 dark = vec3(0.004, 0.022, 0.012);
  vec3 phosphor = profile == 0 ? vec3(0.56, 1.0, 0.6) : profile == 1 ? vec3(0.78, 0.98, 0.44) : vec3(0.8, 0.96, 1.0);
  return mix(dark, phosphor * 0.94, gained);
}

vec4 fill() { return vec4(thermal ? thermal_picture() : night_picture(), 1.0); }
