out vec3 direction;

// One triangle over the whole picture, as far away as can be.
void main() {
  vec2 at = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0;
  vec2 aside = frame.lens.z > 0.0 ? at * frame.lens.xy : vec2(0.0);
  direction = frame.camera_right.xyz * aside.x + frame.camera_up.xyz * aside.y - frame.camera_back.xyz;
#ifdef LOG_DEPTH
  gl_Position = vec4(at, 1.0, 1.0);
#else
  gl_Position = vec4(at, 0.0, 1.0);
#endif
}
