// Hot air behind an exhaust: what is seen through it trembles.
#pragma reads_drawn
uniform float phase = 0.0;
uniform float flow = 0.0;  // 0 cold … 1 hot

#pragma fragment
#pragma unshaded
void paint(inout Look look) {
  float seconds = frame.camera.w, out_of_it = 1.0 - uvs.y, along = out_of_it * 2.05;
  vec2 wave = vec2(sin(along * 9.0 - seconds * 11.0 + phase) + 0.6 * sin(along * 17.0 - seconds * 19.0 + uvs.x * 7.0),
                   sin(uvs.x * 11.0 + seconds * 7.0 + along * 6.0 + phase * 2.0));
  float across = 1.0 - abs(uvs.x * 2.0 - 1.0);
  float strength = flow * smoothstep(0.0, 0.5, across) * smoothstep(0.0, 0.15, out_of_it) * (1.0 - smoothstep(0.4, 1.0, out_of_it));
  // As far in metres as the hot air bends the view, seen from here.
  float pixels = 0.5 * frame.viewport.y / (frame.lens.y * max(length(place), 1.0));
  look.albedo = vec3(0.0);
  look.emission = light_behind(wave * (strength * 0.022 * pixels));
  look.alpha = min(strength * 6.0, 1.0);
}
