// For plants: they give way right before the eye, and on the way from there to what is watched.
uniform vec4 watched = vec4(0.0);  // a place in the world that they leave in sight; w: 0 when there is none

bool gives_way() {
  vec3 way = (watched.xyz - frame.camera.xyz) * watched.w;
  float share = max(dot(place, way) / max(dot(way, way), 0.01), 0.0);
  float open = mix(2.0, 3.2, min(share, 1.0)) * (1.0 - smoothstep(0.85, 1.05, share));
  return dither() * open > length(place - way * share) * 2.0 - open;
}
