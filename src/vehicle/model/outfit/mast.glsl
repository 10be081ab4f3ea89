// An aerial's mast, a unit cylinder: it bends towards its tip.

uniform vec2 bend = vec2(0.0);  // of the tip along x and z, m

#pragma vertex
void shape(inout Vertex vertex) {
  float along = vertex.position.y + 0.5;
  // As wide as a pixel, or from some metres on pieces of it would float above the vehicle.
  float pixel = length(place_of(vertex.position)) * 2.0 * frame.lens.y * frame.viewport.w;
  vertex.position.xz *= max(1.0, 0.6 * pixel / max(length(vertex.position.xz), 0.001));
  vertex.position.xz += bend * along * along;
}

#pragma fragment
void paint(inout Look look) {
  look.albedo = vec3(0.29, 0.31, 0.28);
  look.roughness = 0.63;
  look.metallic = 0.48;
}
