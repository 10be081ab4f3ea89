// Walls of sheet metal, like all that is painted but for the seams.
#pragma unshaded
#pragma fragment
#include "workshop/hall/haze"
#include "workshop/hall/thin_line"

void paint(inout Look look) {
  float seam = line(abs(fract(uvs.x + 0.5) - 0.5), 0.016, fwidth(uvs.x) + 1e-4);
  look.albedo = vec3(0.0);
  look.emission = hazy(2.0 * color.rgb * color.rgb * (1.0 - 0.3 * seam));
}
