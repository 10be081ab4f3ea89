// From light to the screen and back. Middle grey stays, shadows deepen and sunlit things
// glow. From the shoulder on colours bend towards white, each part by itself, so that a
// fire is red at its rim and pale within.
const float SHOULDER = 0.72;

vec3 bent(vec3 light) {
  vec3 x = 1.5 * max(light, 0.0), color = x * (x + 0.045) / (x + 0.2);
  vec3 rest = max(1.0 - (color - SHOULDER) * (0.25 / (1.0 - SHOULDER)), 0.0);
  rest *= rest;
  return mix(color, 1.0 - (1.0 - SHOULDER) * rest * rest, step(SHOULDER, color));
}

// The light that will look like a colour.
vec3 unbent(vec3 color) {
  vec3 rest = sqrt(sqrt(max((1.0 - color) / (1.0 - SHOULDER), 0.0)));
  color = mix(color, SHOULDER + (1.0 - SHOULDER) * 4.0 * (1.0 - rest), step(SHOULDER, color));
  vec3 k = 0.5 * color - 0.0225;
  return (k + sqrt(k * k + 0.2 * color)) / 1.5;
}

// As stored for a screen: sRGB, to a third of a step of 255.
vec3 encoded(vec3 color) {
  vec3 a = sqrt(color), b = sqrt(a), c = sqrt(b);
  return mix(color * 12.92, 0.662002687 * a + 0.68412206 * b - 0.323583601 * c - 0.022541147 * color,
             step(0.0031308, color));
}
