// The streak of light behind a round: white-hot at the round, gone at its tail.
#pragma unshaded

uniform vec4 tint : color = vec4(1.0);

#pragma vertex
out float aside;  // how far the eye is off its way: the sine

void shape(inout Vertex vertex) {
  vec3 middle = place_of(vec3(0.0, vertex.position.y, 0.0)), outward = place_of(vertex.position) - middle;
  vec3 along = normalize(place_of(vec3(0.0, 1.0, 0.0)) - place_of(vec3(0.0)));
  aside = length(cross(along, normalize(middle)));

  // A machine gun's would be thinner than a pixel, and nobody would see by day where it fires.
  float far = frame.lens.z > 0.0 ? max(-dot(frame.camera_back.xyz, middle), 0.05) : 1.0;
  float least = 0.008 * frame.lens.y * far * vertex.uv.y;
  vertex.sway = outward * clamp(least / max(length(outward), 0.0001) - 1.0, 0.0, 9.0);
}

#pragma fragment
in float aside;

void paint(inout Look look) {
  float along = clamp(uvs.y, 0.0, 1.0);  // 0 at the tail … 1 at the round
  float rim = min(abs(dot(normalize(normal), normalize(place))) / max(aside, 0.02), 1.0);
  vec3 hot = mix(tint.rgb, vec3(1.0, 0.97, 0.9), smoothstep(0.7, 1.0, along) * rim);
  look.albedo = hot * (1.0 + 1.4 * along);
  float glow = mix(1.0, along * along, smoothstep(0.0, 0.25, aside));  // from behind it is a spot, not a ring
  look.alpha = glow * (0.25 + 0.75 * rim);
}
