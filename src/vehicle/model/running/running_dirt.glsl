// Soil on wheels, as a film over them.

uniform float soil_load = 0.0;      // 0 clean … 1 caked
uniform float wetness = 0.0;

#pragma fragment

float blotch(vec3 p) {
  vec3 cell = floor(p), at = fract(p);
  at = at * at * (3.0 - 2.0 * at);
  float sum = 0.0;
  for (int i = 0; i < 8; ++i) {
    vec3 corner = vec3(float(i & 1), float((i >> 1) & 1), float(i >> 2));
    vec3 share = mix(1.0 - at, at, corner);
    sum += share.x * share.y * share.z * fract(sin(dot(cell + corner, vec3(12.9898, 78.233, 37.719))) * 43758.5453);
  }
  return sum;
}

void paint(inout Look look) {
  vec3 spot = vec3(uvs.xy * 9.0, 0.0);
  float grain = blotch(spot * 6.0) * 0.6 + blotch(spot * 23.0) * 0.4;
  look.albedo = mix(vec3(0.30, 0.245, 0.17), vec3(0.105, 0.08, 0.055), wetness);
  look.alpha = clamp(soil_load * (0.35 + 1.1 * grain), 0.0, 0.92);
  look.roughness = mix(1.0, 0.45, wetness);
}
