// The wheels of a tracked running gear. A vertex' alpha says how much of it is painted: with
// the vehicle's colour, or with its livery, which turns with the wheel.

uniform vec4 paint_tint : color = vec4(0.467, 0.49, 0.388, 1.0);
uniform bool livery_enabled = false;
uniform bool patterned = false;
uniform sampler2D pattern_mask;
uniform sampler2D surface_mask;  // red: where paint chips; green: where dust stays; blue: where it fades
uniform vec4 paint_a : color = vec4(1.0);
uniform vec4 paint_b : color = vec4(1.0);
uniform vec4 paint_c : color = vec4(1.0);
uniform vec4 paint_d : color = vec4(1.0);
uniform vec3 service = vec3(0.12, 0.24, 0.18);  // chipped, dusty, faded
uniform float tile_rate = 0.4;                  // repeats of the pattern a metre
uniform vec2 pattern_phase = vec2(0.0);
uniform float paint_scorch = 0.0;
uniform vec3 land = vec3(0.3, 0.245, 0.17);  // the dust of the map, linear light

#pragma own_space
#pragma fragment

void paint(inout Look look) {
  vec3 coat = paint_tint.rgb;
  if (livery_enabled) {
    coat = paint_a.rgb;
    if (patterned) {
      // A wheel is some 0.8 m high.
      vec3 share = texture(pattern_mask, own_position.zy * 0.4 * tile_rate + pattern_phase).rgb;
      coat = mix(mix(mix(coat, paint_b.rgb, share.r), paint_c.rgb, share.g), paint_d.rgb, share.b);
    }
  }
  vec3 mask = texture(surface_mask, uvs.xy * 0.9).rgb;
  coat *= 1.0 + service.z * (1.1 * mask.g + 0.35 * mask.r - 0.75);
  vec3 surface = color.rgb * mix(vec3(1.0), coat, color.a);

  // Running gear is the first to gather dust.
  float dust = min(0.8, service.y * (0.35 + 1.2 * mask.g + 0.12 * mask.r));
  surface = mix(surface, land * (0.85 + 0.25 * mask.r), dust);
  look.albedo = mix(surface, vec3(0.018, 0.016, 0.014), paint_scorch);
  look.roughness = mix(0.6, 1.0, max(dust, paint_scorch));
}
