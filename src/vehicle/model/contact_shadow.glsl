// Where a vehicle keeps the sky from the ground below it: without this it seems to float.

#pragma vertex
void shape(inout Vertex vertex) {
  // A little nearer to the eye than it lies, so that uneven ground does not swallow it.
  vec3 middle = place_of(vertex.position);
  vertex.sway = -middle * min(0.15 / max(length(middle), 0.1), 0.03);
}

#pragma fragment
#pragma unshaded
void paint(inout Look look) {
  look.albedo = vec3(0.0);
  look.alpha = 0.63 * color.a;  // out here much light comes from aside
}
