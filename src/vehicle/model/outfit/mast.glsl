// An aerial's mast, a unit cylinder: it bends towards its tip.

uniform vec2 bend = vec2(0.0);  // of the tip along x and z, m

#pragma vertex
out float thin;  // it is no wider than a pixel

void shape(inout Vertex vertex) {
  float along = vertex.position.y + 0.5;
  // As wide as a pixel, or from some metres on pieces of it would float above the vehicle.
  float away = frame.lens.z > 0.0 ? length(place_of(vertex.position)) : 1.0;
  float pixel = 2.0 * frame.lens.y * frame.viewport.w * away;
  float wider = max(1.0, 0.6 * pixel / max(length(vertex.position.xz), 0.001));
  vertex.position.xz *= wider;
  // Then chance decides whether a pixel shows its lit side or the other one: both are lit alike.
  thin = smoothstep(1.0, 1.5, wider);
  vertex.normal = normalize(mix(vertex.normal, vec3(0.0, 1.0, 0.0), thin));
  vertex.position.xz += bend * along * along;
}

#pragma fragment
in float thin;

void paint(inout Look look) {
  look.albedo = vec3(0.29, 0.31, 0.28) * (1.0 - 0.5 * thin);
  look.roughness = 0.63;
  look.metallic = 0.48;
}
