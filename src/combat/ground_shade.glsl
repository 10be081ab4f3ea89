// Lies on uneven ground: `heights` are those of its 4 × 4 corners, line by line.
#pragma unshaded

uniform vec4 heights[4];

#pragma vertex
void shape(inout Vertex vertex) {
  ivec2 corner = ivec2(vertex.uv.xy * 3.0 + 0.5);
  vertex.position.y = heights[corner.y][corner.x];
  // A little nearer to the eye than it lies, so that uneven ground does not swallow it.
  vec3 middle = place_of(vertex.position);
  vertex.sway = -middle * min(0.15 / max(length(middle), 0.1), 0.02);
}

#pragma fragment
void paint(inout Look look) {
  vec2 inside = min(uvs.xy, 1.0 - uvs.xy) / vec2(0.2, 0.13);
  inside = clamp(inside, 0.0, 1.0);
  look.albedo = vec3(0.02, 0.02, 0.03);
  look.alpha = 0.66 * inside.x * inside.y * (2.0 - inside.x) * (2.0 - inside.y);
}
