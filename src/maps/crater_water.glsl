// Water in craters: brown from above, a mirror of the sky at flat angles. The wind moves it a
// little.

uniform sampler2D ripples;  // repeats, grey on average
uniform vec4 mud : color = vec4(0.21, 0.19, 0.15, 1.0);

#pragma fragment
void paint(inout Look look) {
  vec3 way = normalize(place);
  vec2 at = world_position().xz;
  float drift = frame.camera.w * 0.011;
  vec2 slope = vec2(texture(ripples, at * 0.19 + drift).r - texture(ripples, at * 0.23 - drift + 0.37).r,
                    texture(ripples, at * 0.17 + vec2(drift, 0.6 - drift)).r - 0.5);
  // Far away waves are finer than pixels.
  vec3 up = normalize(vec3(slope.x, 0.0, slope.y) * (0.16 / (1.0 + 0.03 * length(place))) + vec3(0.0, 1.0, 0.0));
  vec3 mirrored = reflect(way, up);
  float flat_angle = 1.0 - clamp(-dot(way, up), 0.0, 1.0);
  float share = 0.04 + 0.9 * pow(flat_angle, 4.0);
  vec3 sky = mix(frame.fog.rgb, frame.above.rgb * 0.35, smoothstep(0.05, 0.6, mirrored.y));
  look.albedo = mud.rgb * (1.0 - share);
  look.emission = sky * share +
                  frame.sun_color.rgb * 2.0 * pow(max(dot(mirrored, frame.sun_direction.xyz), 0.0), 900.0);
}
