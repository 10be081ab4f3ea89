// From light to the screen and back. Up to the shoulder colours stay exactly as they
// are; brighter ones bend towards white, each part by itself, so that a fire is red at
// its rim and pale within.
const float SHOULDER = 0.72;

vec3 bent(vec3 light) {
  vec3 rest = max(1.0 - (light - SHOULDER) * (0.25 / (1.0 - SHOULDER)), 0.0);
  rest *= rest;
  return mix(light, 1.0 - (1.0 - SHOULDER) * rest * rest, step(SHOULDER, light));
}

// The light that will look like a colour.
vec3 unbent(vec3 color) {
  vec3 rest = sqrt(sqrt(max((1.0 - color) / (1.0 - SHOULDER), 0.0)));
  return mix(color, SHOULDER + (1.0 - SHOULDER) * 4.0 * (1.0 - rest), step(SHOULDER, color));
}

// As stored for a screen: sRGB, to a third of a step of 255.
vec3 encoded(vec3 color) {
  vec3 a = sqrt(color), b = sqrt(a), c = sqrt(b);
  return mix(color * 12.92, 0.662002687 * a + 0.68412206 * b - 0.323583601 * c - 0.022541147 * color,
             step(0.0031308, color));
}
