// Falling rain: of the mesh each quad is a streak, which turns to the camera.
#pragma vertex
out vec4 shine;  // light and how much of it

void shape(inout Vertex vertex) {
  vec3 middle = place_of(vertex.position);
  vec3 along = place_of(vertex.position + vec3(0.0, 1.0, 0.0)) - middle;
  float size = length(along), far = max(length(middle), 0.1);
  along /= size;
  vec3 to_eye = -middle / far, side = cross(along, to_eye);
  side /= max(length(side), 0.05);

  // Never thinner than a pixel: then it is fainter instead.
  float width = 0.008 * size, shown = max(width, 2.2 * frame.lens.y * frame.viewport.w * far);
  vertex.sway = side * ((vertex.uv.x - 0.5) * shown) + along * ((vertex.uv.y - 0.5) * 0.62 * size);

  vec3 light = 0.75 * frame.fog.rgb + 0.3 * frame.above.rgb;
  for (int i = 0; i < int(draw.options.z); ++i) {  // in the light of lamps it glitters
    Light lamp = frame.lights[draw.lights[i / 4][i % 4]];
    if (lamp.direction.w < -2.5) continue;
    vec3 away = lamp.place.xyz - middle;
    float distance = length(away), share = distance / lamp.place.w, ending = clamp(1.0 - share * share, 0.0, 1.0);
    float strength = ending * ending * pow(max(distance, 1.0), -lamp.color.w);
    if (lamp.direction.w > -1.5)
      strength *= smoothstep(lamp.direction.w, mix(lamp.direction.w, 1.0, 0.35), -dot(away, lamp.direction.xyz) / distance);
    light += 0.35 * lamp.color.rgb * min(strength, 1.0);
  }
  float near = smoothstep(0.8, 2.9, far);
  shine = vec4(light, instance_tint.a * near * sqrt(width / shown));
}

#pragma fragment
#pragma unshaded
in vec4 shine;

void paint(inout Look look) {
  float across = 1.0 - abs(uvs.x * 2.0 - 1.0), ends = uvs.y * (1.0 - uvs.y) * 4.0;
  look.albedo = vec3(0.0);
  look.emission = shine.rgb;
  look.alpha = shine.a * min(2.0 * across, 1.0) * ends;
}
