// A spark: a thin streak of light along its flight, longer the faster it is.
#pragma vertex
out vec4 glow;  // linear light and how much of it

void shape(inout Vertex vertex) {
  vec3 middle = place_of(vec3(0.0)), along = place_of(vec3(0.0, 1.0, 0.0)) - middle;
  float size = length(along);
  along /= size;
  vec3 to_eye = frame.lens.z > 0.0 ? -normalize(middle) : frame.camera_back.xyz;
  vec3 side = cross(along, to_eye);
  side /= max(length(side), 0.05);

  // Never thinner than a pixel and a half: then it is dimmer instead.
  float far = frame.lens.z > 0.0 ? max(-dot(frame.camera_back.xyz, middle), 0.05) : 1.0;
  float pixel = 2.0 * frame.lens.y * frame.viewport.w * far, width = 2.0 * abs(vertex.position.x) * size;
  float shown = max(width, 1.5 * pixel);
  float longer = 0.3 + 0.2 * instance_custom.w;
  vertex.sway = side * (vertex.uv.x - 0.5) * shown + along * (vertex.position.y * longer * size);
  vertex.position = vec3(0.0);

  vec3 tone = linear_light(instance_tint.rgb);
  glow = vec4(tone * 12.0, instance_tint.a * clamp(width / shown, 0.25, 1.0));
}

#pragma fragment
#pragma unshaded
in vec4 glow;

void paint(inout Look look) {
  float across = 1.0 - abs(uvs.x * 2.0 - 1.0), head = 1.0 - uvs.y;
  look.albedo = vec3(0.0);
  look.emission = glow.rgb;
  look.alpha = glow.a * clamp(across * 2.0, 0.0, 1.0) * clamp(head, 0.0, 1.0) * smoothstep(0.0, 0.15, uvs.y);
}
