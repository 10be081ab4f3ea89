// The floor on phones: a picture tells where things stand, and nothing is mirrored.
#pragma unshaded
uniform sampler2D baked_occlusion;  // of the whole floor, 36 × 42.9 m
uniform sampler2D sunny;
#pragma fragment
#include "workshop/hall/haze"
#include "workshop/hall/floor_marks"

void paint(inout Look look) {
  float open = texture(baked_occlusion, world_position().xz / vec2(36.0, 42.9) + 0.5).r;
  look.albedo = vec3(0.0);
  look.emission = hazy(marked(2.0 * color.rgb * color.rgb * (0.4 + 0.7 * open), world_position()));
}
