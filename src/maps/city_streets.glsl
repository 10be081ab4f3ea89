// The streets of a city, flat. Red of the vertices are dark patches where they were mended.
#pragma matt

uniform sampler2D city_plan;  // red: pavement, green: concrete, blue: lawn, alpha: open sky
uniform sampler2D outskirts_plan;
uniform float playable_span = 247.0;
uniform float outskirts_span = 555.0;
uniform sampler2D asphalt;  // all pictures repeat, and are grey on average
uniform sampler2D paving;
uniform sampler2D asphalt_detail;
uniform sampler2D paving_detail;
uniform float wetness = 0.0;
uniform vec4 tar : color = vec4(0.33, 0.33, 0.333, 1.0);
uniform vec4 stone : color = vec4(0.55, 0.535, 0.505, 1.0);
uniform vec4 concrete : color = vec4(0.5, 0.485, 0.455, 1.0);
uniform vec4 grass : color = vec4(0.37, 0.41, 0.22, 1.0);

#pragma fragment
void paint(inout Look look) {
  vec2 at = world_position().xz;
  vec2 inner = at / playable_span + 0.5;
  vec2 to_edge = min(inner, 1.0 - inner);
  vec4 plan = min(to_edge.x, to_edge.y) > 0.0 ? texture(city_plan, inner)
                                              : texture(outskirts_plan, at / outskirts_span + 0.5);
  float away = length(place) * frame.lens.y / 0.6;
  float near = 1.0 - smoothstep(24.0, 110.0, away);

  vec3 road = tar.rgb, slabs = stone.rgb, lawn = grass.rgb;
  float rough = mix(1.0, texture(asphalt, at * 0.085).r * 2.0, near);
  road *= rough;
#if LEVEL == 0
  slabs *= mix(1.0, rough, 0.4);
  lawn *= mix(1.0, rough, 0.6);
#else
  slabs *= mix(1.0, texture(paving, at * 0.21).r * 2.0, near);
  lawn = mix(lawn, vec3(0.2, 0.18, 0.075), clamp(6.0 * texture(asphalt, at * 0.027).r - 2.6, 0.0, 0.8));  // dry in places
  lawn *= mix(1.0, texture(asphalt, at * 0.31).r * 2.0, near);
#endif
#if LEVEL >= 2
  float close = 1.0 - smoothstep(5.0, 22.0, away);
  road *= mix(1.0, texture(asphalt_detail, at * 0.9).r * 2.0, close);
  slabs *= mix(1.0, texture(paving_detail, at * 0.8).r * 2.0, close);
#endif
  road = mix(road, concrete.rgb * rough, plan.g);

  float pavement = smoothstep(0.42, 0.5, plan.r);
  float kerb = smoothstep(0.3, 0.45, plan.r) * (1.0 - smoothstep(0.8, 0.95, plan.r));
  vec3 land = mix(road, slabs, pavement);
  land = mix(land, stone.rgb * 1.3, kerb * 0.6);
  land = mix(land, lawn, smoothstep(0.4, 0.6, plan.b));
  land = mix(land, road * 0.72, color.r);
  look.albedo = land * plan.a;

  // Rain darkens, and mirrors the sky at flat angles.
  float hard = 1.0 - smoothstep(0.4, 0.6, plan.b);
  look.albedo *= 1.0 - wetness * mix(0.2, 0.4, hard);
  float flat_angle = 1.0 - abs(place.y) / max(length(place), 0.01);
  float mirrored = wetness * hard * (0.05 + 0.5 * flat_angle * flat_angle * flat_angle) * mix(1.0, 1.0 - smoothstep(0.85, 1.15, rough), 0.7);
  look.albedo *= 1.0 - 0.8 * mirrored;
  look.emission = frame.fog.rgb * mirrored * 0.8;
}
