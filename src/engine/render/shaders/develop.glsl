// Turns light into the colours of a screen.
in vec2 at;
out vec4 result;
uniform sampler2D light_map;

// Up to here colours stay exactly as they are; brighter ones bend towards white.
const float SHOULDER = 0.72;

vec3 shown(vec3 light) {
  float peak = max(max(light.r, light.g), light.b);
  if (peak > SHOULDER) {
    float over = (peak - SHOULDER) / (1.0 - SHOULDER);
    float bent = SHOULDER + (1.0 - SHOULDER) * (1.0 - exp(-over));
    // The brightest light loses its colour, as on film.
    light = mix(light * (bent / peak), vec3(bent), smoothstep(1.0, 12.0, over) * 0.7);
  }
  return mix(light * 12.92, 1.055 * pow(light, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, light));
}

void main() {
  // The scene was drawn with its first row at the bottom.
  vec4 light = texture(light_map, vec2(at.x, 1.0 - at.y));
  float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  vec3 color = shown(light.rgb / max(light.a, 0.0001));
  result = vec4(color + (noise - 0.5) / 255.0, light.a);
}
