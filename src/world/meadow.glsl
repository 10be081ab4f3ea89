// Grass: strips whose blades are cut out here, so that a tuft is only ten triangles.
// Of the mesh, u runs along the strip in metres and v from the root (0) to the tips (1).
#pragma matt

uniform float view_distance = 60.0;  // m; beyond 60 % of it tufts sink into the ground
uniform float wind_strength = 0.0;
uniform vec4 ground_tint : color = vec4(1.0);
uniform vec2 wind_direction = vec2(0.87, -0.49);
uniform float weather_bend = 0.0;

#pragma vertex
void shape(inout Vertex vertex) {
  vec3 root = world_of(vec3(0.0));
  float sunk = smoothstep(0.6, 1.0, length(root - frame.camera.xyz) / view_distance);
  vertex.sway.y = -0.9 * sunk;
  if (sunk >= 1.0) vertex.position = vec3(0.0);  // what is wholly below the ground takes no pixels

  // Gusts run over the meadow; every tuft trembles a little on its own.
  float time = frame.camera.w, along = dot(root.xz, wind_direction);
  float gust = sin(along * 0.16 - time * 1.3) * 0.6 + sin(along * 0.43 + root.x * 0.2 - time * 2.9) * 0.3;
  float tremble = sin(time * 5.3 + root.x * 7.0 + root.z * 5.0) * 0.2;
  float push = wind_strength * (0.05 + 0.06 * (gust + tremble)) + weather_bend * (0.1 + 0.07 * gust);
  vertex.sway.xz = wind_direction * (push * vertex.uv.y * vertex.uv.y);

  // Blades keep their width however wide the tuft was made.
  vertex.uv.x *= length(vec3(instance_x.x, instance_y.x, instance_z.x));
  vertex.uv2.x = fract(root.x * 3.7 + root.z * 5.1);
  // The instance's colour is given as seen, light is wanted.
  vertex.color.rgb *= instance_tint.rgb * (instance_tint.rgb * 0.305306 + 0.682171) + 0.012523;
}

#pragma fragment
void paint(inout Look look) {
  float blades = uvs.x * 50.0 + uvs.z * 17.0, blade = floor(blades);
  vec2 number = fract(blade * vec2(0.6180340, 0.7548777));  // 0 … 1, evenly spread
  float high = 0.5 + 0.5 * number.x, up = uvs.y / high;
  float lean = (number.y - 0.5) * 0.5 * up * up;
  float from_middle = abs(blades - blade - 0.5 - lean) * 2.0;
  float wide = 0.85 * (1.0 - up * up), pixel = fwidth(blades) * 2.0;
  // Where blades are finer than pixels, the strip closes and only its top stays ragged.
  float closed = smoothstep(0.6, 1.6, pixel);
  float cover = (wide - from_middle) / max(pixel, 0.02) + 0.5;
  look.alpha = up < 1.0 ? mix(cover, 1.0, closed) : 0.0;

  look.albedo = color.rgb * ground_tint.rgb * mix(vec3(0.78), vec3(1.85, 1.55, 1.3), uvs.y * uvs.y) *
                (0.84 + 0.32 * number.y);
  look.normal = normalize(normal);
}
