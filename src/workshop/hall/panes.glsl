// The sky in a window, with bars between its panes; every third one is thick.
#pragma unshaded
#pragma fragment
#include "workshop/hall/haze"
#include "workshop/hall/thin_line"

void paint(inout Look look) {
  vec2 at = uvs.xy, pixel = fwidth(at) + 1e-4;
  vec2 thin = abs(fract(at + 0.5) - 0.5), thick = 3.0 * abs(fract(at / 3.0 + 0.5) - 0.5);
  float across = max(line(thin.x, 0.029, pixel.x), line(thick.x, 0.058, pixel.x));
  float along = max(line(thin.y, 0.026, pixel.y), line(thick.y, 0.052, pixel.y));
  vec3 light = 2.0 * color.rgb * color.rgb;
  look.albedo = vec3(0.0);
  look.emission = hazy(mix(light, vec3(0.05, 0.058, 0.064), 1.0 - (1.0 - across) * (1.0 - along)));
}
