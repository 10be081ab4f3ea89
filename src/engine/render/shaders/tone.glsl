// From light to the screen and back. Up to the shoulder colours stay exactly as they
// are; brighter ones bend towards white.
const float SHOULDER = 0.72;

vec3 bent(vec3 light) {
  float peak = max(max(light.r, light.g), light.b);
  if (peak <= SHOULDER) return light;
  float over = (peak - SHOULDER) / (1.0 - SHOULDER);
  float shown = SHOULDER + (1.0 - SHOULDER) * (1.0 - exp(-over));
  // The very brightest light loses its colour, as on film.
  return mix(light * (shown / peak), vec3(shown), smoothstep(7.0, 40.0, over) * 0.8);
}

// The light that will look like a colour.
vec3 unbent(vec3 color) {
  float peak = max(max(color.r, color.g), color.b);
  if (peak <= SHOULDER) return color;
  float over = -log(max(1.0 - (peak - SHOULDER) / (1.0 - SHOULDER), 0.002));
  return color * ((SHOULDER + (1.0 - SHOULDER) * over) / peak);
}
