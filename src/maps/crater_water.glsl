// Water in craters: brown from above, a mirror of the sky at flat angles, clear at the shore.
// The wind moves it a little.

uniform sampler2D ripples;  // repeats, grey on average
uniform vec4 mud : color = vec4(0.2, 0.18, 0.14, 1.0);

#pragma fragment
void paint(inout Look look) {
  vec3 way = normalize(place);
  vec2 at = world_position().xz;
  float drift = frame.camera.w * 0.03;
  vec2 slope = vec2(texture(ripples, at * 0.71 + drift).r - texture(ripples, at * 0.83 - drift + 0.37).r,
                    texture(ripples, at * 0.77 + vec2(drift, 0.6 - drift)).r - 0.5);
  // Far away waves are finer than pixels.
  vec3 up = normalize(vec3(slope.x, 0.0, slope.y) * (0.11 / (1.0 + 0.05 * length(place))) + vec3(0.0, 1.0, 0.0));
  vec3 mirrored = reflect(way, up);
  float flat_angle = 1.0 - clamp(-dot(way, up), 0.0, 1.0);
  float share = 0.02 + 0.98 * pow(flat_angle, 5.0);
  vec3 sky = mix(frame.fog.rgb, frame.above.rgb * 0.35, smoothstep(0.05, 0.6, mirrored.y));
  look.alpha = max(color.a, 0.7 * share * smoothstep(0.0, 0.25, color.a));
  look.albedo = mud.rgb * (1.0 - share);
  look.emission = sky * share +
                  frame.sun_color.rgb * 2.0 * pow(max(dot(mirrored, frame.sun_direction.xyz), 0.0), 900.0);
}
