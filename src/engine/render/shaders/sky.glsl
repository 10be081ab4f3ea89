in vec3 direction;
out vec4 result;

//{effect}

void main() {
  result = vec4(sky(normalize(direction)), 1.0);
#ifdef LOG_DEPTH
  gl_FragDepth = 1.0;
#endif
}
