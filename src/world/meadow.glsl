// Grass: strips whose blades are cut out here, so that a tuft is only ten triangles.
// Of the mesh, u runs from 2n to 2n + 1 across the strip n, and v from the root (0) to the tips (1).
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

  // Blades keep their width however wide the tuft was made: uv2 is the strip's width and its
  // place among all others.
  float strip = floor(0.5 * vertex.uv.x + 0.001);
  vertex.uv.x -= 2.0 * strip;
  vertex.uv2 = vec2(length(vec3(instance_x.x, instance_y.x, instance_z.x)),
                    fract(root.x * 3.7 + root.z * 5.1 + strip * 0.37));
  // The instance's colour is given as seen, light is wanted.
  vertex.color.rgb *= instance_tint.rgb * (instance_tint.rgb * 0.305306 + 0.682171) + 0.012523;
}

#pragma fragment
void paint(inout Look look) {
  float across = uvs.x * uvs.z, up = uvs.y;  // m; share of the strip's height
  // Blades stand in bunches that part towards their tips.
  float bunch = sin(across * 7.0 + uvs.w * 40.0);
  float blades = across * 27.0 + uvs.w * 170.0 + 2.0 * bunch * up * up, blade = floor(blades);
  float number = fract(blade * 0.1031);  // 0 … 1, without any order
  number *= number + 33.33;
  number = fract(number * (number + number));
  float ends = smoothstep(-0.02, 0.3, min(uvs.x, 1.0 - uvs.x));
  float high = (0.25 + 0.75 * number) * (0.84 + 0.16 * bunch) * ends;
  float reached = up / max(high, 0.01);
  float from_middle = abs(blades - blade - 0.5) * 2.0;
  float wide = 0.9 * (1.0 - reached), pixel = fwidth(blades) * 2.0;
  // Where blades are finer than pixels, the strip closes and only its top stays ragged.
  float closed = smoothstep(0.7, 2.0, pixel);
  float cover = (wide - from_middle) / max(pixel, 0.02) + 0.5;
  float foot = 0.3 * fract(number * 13.7);  // or one would see where the strip begins
  look.alpha = reached < 1.0 && up > foot ? mix(cover, 1.0, closed) : 0.0;

  // Dark between the roots, straw at the tips, and no two blades alike.
  vec3 tone = mix(vec3(0.68, 0.82, 0.7), vec3(1.22, 1.12, 1.1), mix(fract(number * 7.3), 0.5, 0.6 * closed));
  vec3 shade = mix(vec3(0.74), vec3(1.42, 1.38, 1.46), up * (1.7 - 0.7 * up));
  // From above it is as bright as the ground, or a tuft that stands alone would look like a dark star.
  float above = smoothstep(0.1, 0.45, -place.y / length(place));
  look.albedo = color.rgb * ground_tint.rgb * tone * mix(shade, vec3(1.1), 0.65 * above);
  look.normal = normalize(normal);
}
