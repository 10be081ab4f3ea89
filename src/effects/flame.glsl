// One tongue of flame, burning by itself: billows move up through it.
uniform sampler2D billows;

#pragma vertex
out vec4 life;  // share, its own number, opacity, seconds

void shape(inout Vertex vertex) {
  vec3 middle = place_of(vec3(0.0));
  float size = length(place_of(vec3(0.0, 1.0, 0.0)) - middle);
  // Flames stand upright; seen from above they lean back as far as they are seen.
  vec3 to_eye = frame.lens.z > 0.0 ? -normalize(middle) : frame.camera_back.xyz;
  vec3 right = normalize(cross(vec3(0.0, 1.0, 0.0), to_eye) + vec3(0.0, 0.0, 0.0001));
  vec3 up = mix(cross(to_eye, right), vec3(0.0, 1.0, 0.0), 0.5);
  vertex.sway = (right * vertex.position.x + up * vertex.position.y) * size;
  vertex.position = vec3(0.0);
  life = vec4(instance_custom.yz, instance_tint.a, frame.camera.w);
}

#pragma fragment
#pragma unshaded
in vec4 life;

void paint(inout Look look) {
  float across = uvs.x * 2.0 - 1.0, y = 1.0 - uvs.y, start = life.y * 7.0;
  float rise = fract(life.w * 0.1) * 10.0;
  vec4 coarse = texture(billows, vec2(uvs.x * 0.45 + start, uvs.y * 0.5 + 0.9 * rise + start));
  vec4 fine = texture(billows, vec2(uvs.x * 0.9 - start, uvs.y * 0.9 + 1.5 * rise));
  float x = across + 0.9 * y * (coarse.r - 0.5), height = 0.6 * coarse.a + 0.4 * fine.a;
  float t = 1.0 - abs(x) / (0.47 - 0.33 * y * y) + 0.6 - 0.65 * y - 1.9 * (1.0 - height) * (0.62 + 0.75 * y);
  t *= smoothstep(0.0, 0.12, y) * life.z * smoothstep(0.0, 0.15, life.x);
  look.albedo = vec3(0.0);
  t = max(t, 0.0);
  look.emission = 2.6 * (0.25 + t) * vec3(1.0, 0.1 + 0.46 * t, 0.16 * t * t) * mix(vec3(1.0), color.rgb, 0.35);
  look.alpha = clamp(2.2 * t, 0.0, 1.0);
}
