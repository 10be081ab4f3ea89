// Clouds on a dome around the map: one layer, lit by how much of it lies towards the sun.
#pragma unshaded

uniform sampler2D noise;  // red: large heaps, green: their edges
uniform vec3 sun_direction = vec3(0.62, 0.6, -0.5);
uniform vec2 wind_direction = vec2(0.87, -0.49);
uniform vec4 light_tint : color = vec4(0.933, 0.933, 0.922, 1.0);
uniform vec4 underside : color = vec4(0.54, 0.61, 0.66, 1.0);
uniform vec4 horizon_haze : color = vec4(0.702, 0.792, 0.855, 1.0);
uniform float overcast = 0.0;

#pragma fragment
void paint(inout Look look) {
  vec3 direction = normalize(place);
  float up = direction.y + 0.09;
  vec2 at = direction.xz / max(up, 0.02) * 0.21 + wind_direction * (frame.camera.w * 0.00035);
  float heap = texture(noise, at).r, edges = 0.5;
#if LEVEL >= 2
  edges = texture(noise, at * 3.7).g;
#endif
  float here = heap + 0.12 * (edges - 0.5) - mix(0.62, 0.2, overcast);
  float to_sun = texture(noise, at + sun_direction.xz * 0.03).r - heap;  // how much thicker it is there
  float dense = smoothstep(0.0, 0.14, here);
  // Bad weather closes the gaps with a thin, bright layer.
  dense = max(dense, smoothstep(0.35, 0.6, overcast));
  float lit = clamp(0.72 - 2.6 * to_sun + 0.25 * (edges - 0.5) - 0.5 * here, 0.0, 1.0);
  lit = mix(lit, 0.55, 0.5 * overcast);  // little of the sun gets through to model them
  vec3 light = mix(underside.rgb, light_tint.rgb, lit);
  light = mix(horizon_haze.rgb, light, smoothstep(0.0, 0.3, direction.y));
  look.albedo = light;
  look.alpha = dense * smoothstep(0.0, 0.12, direction.y) * mix(0.92, 1.0, overcast);
}
