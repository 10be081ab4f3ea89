// The streak of light behind a round: white-hot at the round, gone at its tail.
#pragma unshaded

uniform vec4 tint : color = vec4(1.0);

#pragma fragment

void paint(inout Look look) {
  float along = clamp(uvs.y, 0.0, 1.0);  // 0 at the tail … 1 at the round
  float rim = abs(dot(normalize(normal), normalize(place)));
  vec3 hot = mix(tint.rgb, vec3(1.0, 0.97, 0.9), smoothstep(0.7, 1.0, along) * rim);
  look.albedo = hot * (1.0 + 1.4 * along);
  look.alpha = along * along * (0.25 + 0.75 * rim);
}
