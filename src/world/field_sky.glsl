// The sky over a battlefield, in three colours from the horizon to the zenith.
#pragma sky

uniform vec3 horizon_color : color = vec3(0.702, 0.792, 0.855);
uniform vec3 mid_color : color = vec3(0.392, 0.612, 0.784);
uniform vec3 zenith_color : color = vec3(0.212, 0.447, 0.667);
uniform vec3 sun_direction = vec3(0.62, 0.6, -0.5);
uniform float sunlight = 1.0;  // of the sun's disc and the glow around it
uniform float night = 0.0;     // 1: stars

// One star in some cells of a grid over the sky.
float stars(vec3 direction) {
  vec2 at = direction.xz / (direction.y + 0.35) * 70.0;
  vec2 cell = floor(at);
  vec3 number = fract(sin(vec3(dot(cell, vec2(12.99, 78.23)), dot(cell, vec2(39.35, 11.14)),
                               dot(cell, vec2(73.16, 52.24)))) * 43758.5);
  float away = length(at - cell - 0.2 - 0.6 * number.xy);
  return step(0.955, number.z) * (1.0 - smoothstep(0.02, 0.16, away)) * (number.z - 0.945) * 17.0;
}

vec3 sky(vec3 direction) {
  float up = max(direction.y, 0.0);
  vec3 light = mix(horizon_color, mid_color, smoothstep(0.0, 0.32, up));
  light = mix(light, zenith_color, smoothstep(0.2, 0.95, up));

  // Glare falls off with the distance from the sun; low suns light up more of the sky.
  float away = 1.0 - dot(direction, sun_direction), low = 1.0 - abs(sun_direction.y);
  float glare = 0.0012 / (0.0012 + away) + 0.16 * low * max(0.3 - away, 0.0) + 0.006 / (0.03 + away);
  light += frame.sun_color.rgb * (sunlight * (0.5 * glare + step(away, 0.00009) * 7.0));
  if (night > 0.0) light += vec3(0.75, 0.85, 1.0) * (night * stars(direction) * smoothstep(0.02, 0.25, up));
  return light;
}
