// Craters and scrapes on armour. Their colours are given as seen on the screen.

#pragma own_space

#pragma vertex
void shape(inout Vertex vertex) { vertex.color.rgb = linear_light(vertex.color.rgb); }

#pragma fragment
float hashed(vec3 cell) { return fract(sin(dot(cell, vec3(12.9898, 78.233, 37.719))) * 43758.5453); }

float grit(vec3 p) {
  vec3 cell = floor(p), at = fract(p);
  at = at * at * (3.0 - 2.0 * at);
  float sum = 0.0;
  for (int i = 0; i < 8; ++i) {
    vec3 corner = vec3(float(i & 1), float((i >> 1) & 1), float(i >> 2)), share = mix(1.0 - at, at, corner);
    sum += share.x * share.y * share.z * hashed(cell + corner);
  }
  return sum;
}

void paint(inout Look look) {
  float grain = 0.6 * grit(own_position * 55.0) + 0.4 * grit(own_position * 170.0);
  // Only the crests are bare; what lies lower is sooty.
  float bright = dot(color.rgb, vec3(0.2126, 0.7152, 0.0722));
  vec3 steel = mix(color.rgb, vec3(bright), 0.45);
  look.albedo = steel * (0.16 + 0.8 * smoothstep(0.12, 0.5, bright + 0.3 * (grain - 0.5))) * (0.55 + 0.9 * grain);
  look.alpha = smoothstep(0.1, 0.75, color.a + 0.9 * (grain - 0.5) * (1.0 - color.a));
  look.roughness = 0.88;
  look.occlusion = 0.5;  // as much sky as walls mostly see
}
