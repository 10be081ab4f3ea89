// What the hall's floor has in all its versions: thin lines, and the morning sun on it. `sunny`
// tells where that shines, for x −18 … −4 and the whole length.

#include "workshop/hall/thin_line"

vec3 marked(vec3 light, vec3 p) {
  vec2 pixel = fwidth(p.xz) + 1e-4, joint = 6.1 * abs(fract(p.xz / 6.1) - 0.5);
  float dark = max(line(joint.x, 0.012, pixel.x), line(joint.y, 0.012, pixel.y)), aside = abs(p.x);
  float way = max(line(abs(aside - 6.4), 0.05, pixel.x), line(abs(aside - 14.3), 0.05, pixel.x)) *
              step(-20.0, p.z) * step(p.z, 15.2);
  light += texture(sunny, (p.xz + vec2(18.0, 21.45)) / vec2(14.0, 42.9)).r * vec3(0.23, 0.18, 0.115);
  return light * (1.0 + 0.95 * way) * (1.0 - 0.55 * dark);
}
