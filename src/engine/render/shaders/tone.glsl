// From light to the screen and back. Up to the shoulder colours stay exactly as they
// are; brighter ones bend towards white.
const float SHOULDER = 0.72;

vec3 bent(vec3 light) {
  float peak = max(max(light.r, light.g), light.b);
  float over = max(peak - SHOULDER, 0.0) / (1.0 - SHOULDER), rest = max(1.0 - 0.25 * over, 0.0);
  float shown = 1.0 - (1.0 - SHOULDER) * rest * rest * rest * rest;
  vec3 color = light * (over > 0.0 ? shown / peak : 1.0);
  // The very brightest light loses its colour, as on film.
  return mix(color, vec3(1.0), clamp((over - 7.0) * 0.03, 0.0, 0.8));
}

// The light that will look like a colour.
vec3 unbent(vec3 color) {
  float peak = max(max(color.r, color.g), color.b);
  float rest = sqrt(sqrt(clamp((1.0 - peak) / (1.0 - SHOULDER), 0.0, 1.0)));
  float light = SHOULDER + (1.0 - SHOULDER) * 4.0 * (1.0 - rest);
  return color * (peak > SHOULDER ? light / peak : 1.0);
}

// As stored for a screen: sRGB, to a third of a step of 255.
vec3 encoded(vec3 color) {
  vec3 a = sqrt(color), b = sqrt(a), c = sqrt(b);
  return mix(color * 12.92, 0.662002687 * a + 0.68412206 * b - 0.323583601 * c - 0.022541147 * color,
             step(0.0031308, color));
}
