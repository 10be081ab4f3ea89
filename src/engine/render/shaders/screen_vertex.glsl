uniform vec4 corners;  // of the rectangle, in clip space: left, top, right, bottom
out vec2 at;

void main() {
  at = vec2(gl_VertexID & 1, gl_VertexID >> 1);
  gl_Position = vec4(mix(corners.xy, corners.zw, at), 0.0, 1.0);
}
