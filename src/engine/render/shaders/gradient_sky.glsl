// A clear sky over plain ground, with a glow around the sun.
#pragma sky

uniform vec3 top : color = vec3(0.3, 0.45, 0.6);
uniform vec3 horizon : color = vec3(0.6, 0.7, 0.75);
uniform vec3 ground_bottom : color = vec3(0.35, 0.35, 0.3);
uniform vec3 ground_horizon : color = vec3(0.5, 0.55, 0.5);
uniform float curve = 0.24;
uniform float sun_glow = 18.0;  // degrees

vec3 sky(vec3 direction) {
  float height = asin(clamp(direction.y, -1.0, 1.0)) * 0.63662;  // −1 … 1, even in angle
  float share = 1.0 - pow(1.0 - abs(height), 1.0 / curve);
  vec3 above = mix(horizon, top, share), below = mix(ground_horizon, ground_bottom, share);
  vec3 light = mix(below, above, smoothstep(-0.004, 0.004, height));

  float away = degrees(acos(clamp(dot(direction, frame.sun_direction.xyz), -1.0, 1.0)));
  float glow = clamp(1.0 - away / sun_glow, 0.0, 1.0);
  float disc = (1.0 - smoothstep(0.4, 0.6, away)) * 8.0;
  return light + frame.sun_color.rgb * (glow * glow * glow * 0.3 + disc) * step(0.0, direction.y);
}
