// Air pressed together runs from the muzzle as a ring and bends what is seen through it.
#pragma reads_drawn
uniform float strength = 0.47;

#pragma fragment
#pragma unshaded
void paint(inout Look look) {
  vec2 out_from_middle = uvs.xy * 2.0 - 1.0;
  float far = length(out_from_middle), ring = 1.0 - clamp(abs(far - 0.78) / 0.2, 0.0, 1.0);
  ring *= ring * (3.0 - 2.0 * ring);
  vec2 shift = vec2(out_from_middle.x, -out_from_middle.y) / max(far, 0.01) * (ring * strength * 0.035 * frame.viewport.y);
  look.albedo = vec3(0.0);
  look.emission = light_behind(shift) * (1.0 + 0.25 * ring * strength);
  look.alpha = clamp(ring * 3.0, 0.0, 1.0);
}
