// The flame of a shot: cards that stand on the muzzle and turn about their own axis, and
// a ball for whoever looks along the gun.
uniform vec4 fire : color = vec4(1.0);
uniform sampler2D heaps;
uniform float phase = 0.0;  // share of its time that has passed
uniform float seed = 0.0;

const float REACH = 2.0;  // of a card: flames thin out well before its rim

#pragma vertex
out float lengthwise;  // 1: seen along the gun

void shape(inout Vertex vertex) {
  bool ball = vertex.uv2.y < 0.0;
  vertex.position *= ball ? 1.0 : REACH;
  vec3 middle = place_of(vertex.position), along = place_of(vertex.normal) - place_of(vec3(0.0));
  float size = length(along), wide = vertex.uv2.x * REACH * size;
  vec3 to_eye = frame.lens.z > 0.0 ? -normalize(middle) : frame.camera_back.xyz;
  lengthwise = abs(dot(along, to_eye)) / size;
  vec2 corner = vertex.uv * 2.0 - 1.0;
  if (ball) {
    vertex.sway = (frame.camera_right.xyz * corner.x + frame.camera_up.xyz * corner.y) * wide * 1.15;
  } else {
    vec3 side = cross(along / size, to_eye);
    vertex.sway = side / max(length(side), 0.25) * (corner.x * wide);
  }
}

#pragma fragment
#pragma unshaded
in float lengthwise;

void paint(inout Look look) {
  bool ball = uvs.w < 0.0;
  float x = abs(uvs.x * 2.0 - 1.0), y = uvs.y;
  float shift = fract(seed + abs(uvs.w));
  vec2 at = ball ? uvs.xy : vec2(uvs.x * 0.8 + 0.1, 0.1 + 0.8 * fract(y * 0.9 + shift * 0.3));
  vec4 heap = texture(heaps, (at + vec2(int(shift * 4.0) % 2, int(shift * 4.0) / 2)) * 0.5);
  float t = 1.25 - 1.1 * x / (0.16 + 2.6 * y * (1.0 - y) * (1.0 - 0.45 * y)) - 0.75 * y;
  if (ball) t = (1.35 - 1.5 * length(uvs.xy * 2.0 - 1.0)) * smoothstep(0.3, 0.9, lengthwise);
  t = max(t - 0.9 * (1.0 - heap.z) - 0.5 * phase * phase, 0.0);
  look.albedo = vec3(0.0);
  look.emission = 4.0 * t * vec3(1.0, 0.3 + 0.5 * t, 0.05 + 0.5 * t * t) * mix(vec3(1.0), fire.rgb / fire.r, 0.3);
  look.alpha = clamp(2.5 * t, 0.0, 1.0);
}
