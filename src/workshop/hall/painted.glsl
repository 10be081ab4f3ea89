// What stands still in the hall. No lamp lights it: its vertices keep the square root of half
// the light that they send out.
#pragma unshaded
#pragma fragment
#include "workshop/hall/haze"

void paint(inout Look look) {
  look.albedo = vec3(0.0);
  look.emission = hazy(2.0 * color.rgb * color.rgb);
}
