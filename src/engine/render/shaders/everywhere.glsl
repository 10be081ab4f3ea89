// A triangle over the whole picture. `at` runs from its top left to its bottom right.
uniform float up;
out vec2 at;

void main() {
  vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
  at = corner;
  gl_Position = vec4(corner.x * 2.0 - 1.0, (1.0 - corner.y * 2.0) * up, 0.0, 1.0);
}
