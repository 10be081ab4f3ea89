// The flame of a shot: cards that stand on the muzzle and turn about their own axis.
uniform vec4 fire : color = vec4(1.0);
uniform sampler2D heaps;
uniform float phase = 0.0;  // share of its time that has passed
uniform float seed = 0.0;

const float REACH = 2.0;  // of a card: flames thin out well before its rim

#pragma vertex
void shape(inout Vertex vertex) {
  vec3 muzzle = place_of(vec3(0.0)), middle = place_of(vertex.position * REACH);
  vec3 along = place_of(vertex.normal) - muzzle;
  float size = length(along);
  vec3 to_eye = frame.lens.z > 0.0 ? -normalize(middle) : frame.camera_back.xyz;
  vec3 side = cross(along / size, to_eye);
  // Seen from the front a flame is as wide as ever.
  side /= max(length(side), 0.25);
  vertex.sway = side * ((vertex.uv.x * 2.0 - 1.0) * vertex.uv2.x * REACH * size);
  vertex.position *= REACH;
}

#pragma fragment
#pragma unshaded
void paint(inout Look look) {
  float x = abs(uvs.x * 2.0 - 1.0), y = uvs.y;
  float shift = fract(seed + uvs.w);
  vec2 at = vec2(uvs.x * 0.8 + 0.1, 0.1 + 0.8 * fract(y * 0.9 + shift * 0.3));
  vec4 heap = texture(heaps, (at + vec2(int(shift * 4.0) % 2, int(shift * 4.0) / 2)) * 0.5);
  float t = 1.25 - 1.1 * x / (0.16 + 2.6 * y * (1.0 - y) * (1.0 - 0.45 * y)) - 0.75 * y - 0.9 * (1.0 - heap.z);
  t = max(t - 0.5 * phase * phase, 0.0);
  look.albedo = vec3(0.0);
  look.emission = 4.0 * t * vec3(1.0, 0.3 + 0.5 * t, 0.05 + 0.5 * t * t) * mix(vec3(1.0), fire.rgb / fire.r, 0.3);
  look.alpha = clamp(2.5 * t, 0.0, 1.0);
}
