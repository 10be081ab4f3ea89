// Open ground: meadow, earth and roads, as a map's surface plan has them. An effect that
// includes this may define before it
//   ROAD: earth roads have a picture of their own,
//   CHURNED: green is soil that shells have thrown about, with a picture of its own, blue is grit,
//   TOWN: there are paving and crops; it has the inputs `stone`, `stone_normal` and `paving`.
#pragma matt

uniform sampler2D surface_plan;                           // see surface_plan.hpp
uniform vec4 plan_area = vec4(-100.0, -100.0, 200.0, 200.0);  // its low corner and its size, m
uniform vec4 fresh : color = vec4(0.36, 0.41, 0.21, 1.0);
uniform vec4 dry : color = vec4(0.56, 0.5, 0.34, 1.0);
uniform vec4 earth : color = vec4(0.52, 0.46, 0.38, 1.0);
uniform sampler2D ground_variation;                       // all pictures repeat, and are grey on average
uniform sampler2D grain;                                  // red: grass, green: soil
uniform sampler2D grass_photo;
uniform sampler2D soil_photo;
uniform sampler2D grass_normal;
uniform sampler2D soil_normal;
uniform sampler2D road;
#ifdef CHURNED
uniform sampler2D churned;
#endif
uniform float wetness = 0.0;

#pragma fragment
void paint(inout Look look) {
  vec2 at = world_position().xz;
  vec4 plan = texture(surface_plan, (at - plan_area.xy) / plan_area.zw);
  // Pictures fade before their repeating shows; through a sight they stay for longer.
  float away = length(place) * frame.lens.y / 0.6;
  float near = 1.0 - smoothstep(18.0, 80.0, away);

#if LEVEL == 0
  vec2 grains = texture(grain, at * 0.26).rg * 2.0;
  vec3 grass = vec3(mix(1.0, grains.x, near)), soil = vec3(mix(1.0, grains.y, near));
  float dryness = color.r;
#else
  vec3 grass = mix(vec3(1.0), texture(grass_photo, at * 0.33).rgb * 2.0, near);
  vec3 soil = mix(vec3(1.0), texture(soil_photo, at * 0.27).rgb * 2.0, near);
#if defined(ROAD) && LEVEL >= 2
  soil = mix(soil, mix(vec3(1.0), texture(road, at * 0.23).rgb * 2.0, near), smoothstep(0.55, 0.7, plan.r));
#endif
  float patches = texture(ground_variation, at * 0.016).r - 0.5;  // of a few metres
  float tufts = texture(ground_variation, at * 0.11 + 0.5 * patches).r - 0.5;  // seen when blades no longer are
  float dryness = clamp(color.r + 0.9 * patches + 0.3 * tufts, 0.0, 1.0);
  grass *= 1.0 + 0.5 * patches + 0.7 * tufts;
#endif

  float bare = smoothstep(0.30, 0.62, plan.r - 0.18 * (grass.g - 1.0));
  vec3 meadow = mix(fresh.rgb, dry.rgb, dryness) * grass;
  vec3 ground = earth.rgb * soil * (1.0 - 0.16 * smoothstep(0.8, 1.0, plan.r));
  vec3 land = mix(meadow, ground, bare);

#ifdef TOWN
  // Crops stand in rows, as far as one can tell them apart: stubble where little is tilled,
  // furrows where much is.
  float tilled = smoothstep(0.18, 0.3, plan.b) * (1.0 - bare);
  float rows = sin((at.x * 0.96 + at.y * 0.28) * 8.4) * near;
  vec3 crop = mix(dry.rgb * 1.12 * grass, earth.rgb * 0.8 * soil, smoothstep(0.42, 0.66, plan.b));
  land = mix(land, crop * (1.0 + 0.16 * rows), tilled);

  vec3 cobbles = mix(vec3(1.0), texture(stone, at * 0.36).rgb * 2.0, near);
  float paved = smoothstep(0.34, 0.5, plan.g + 0.24 * (cobbles.g - 1.0));
  // Wheels have polished some of it, soil lies on the rest.
  vec3 street = mix(paving.rgb, earth.rgb, 0.3 * smoothstep(0.45, 0.6, color.r) + 0.2 * (1.0 - plan.g)) * cobbles;
  land = mix(land, street, paved);
  bare = max(bare, paved);
#endif
#ifdef CHURNED
  float thrown = smoothstep(0.22, 0.5, plan.g - 0.2 * (grass.g - 1.0)) * (1.0 - bare);
#if LEVEL == 0
  vec3 clods = soil;
#else
  vec3 clods = mix(vec3(1.0), texture(churned, at * 0.2).rgb * 2.0, near);
#endif
  land = mix(land, earth.rgb * vec3(0.66, 0.63, 0.6) * clods, thrown);
  land = mix(land, earth.rgb * 1.12 * soil, smoothstep(0.4, 0.6, plan.b) * (1.0 - bare) * (1.0 - thrown));
  bare = max(bare, thrown);
#endif
  look.albedo = land * plan.a;

#if LEVEL >= 3  // blades and pebbles catch low light
  vec2 bump = mix(texture(grass_normal, at * 0.33).xy, texture(soil_normal, at * 0.27).xy, bare) * 2.0 - 1.0;
#ifdef TOWN
  bump = mix(bump, texture(stone_normal, at * 0.36).xy * 2.0 - 1.0, paved);
#endif
  look.normal = normalize(look.normal + vec3(bump.x, 0.0, -bump.y) * near);
#endif

  // Rain darkens, and stands in the ruts.
  float water = wetness * smoothstep(0.86, 0.98, plan.r - 0.2 * (soil.g - 1.0));
#ifdef TOWN
  water = max(water * (1.0 - paved), 0.45 * wetness * paved * smoothstep(0.62, 1.1, cobbles.g));
#endif
  look.albedo *= 1.0 - 0.25 * wetness;
  float flat_angle = 1.0 - abs(place.y) / max(length(place), 0.01);
  float mirrored = water * (0.1 + 0.75 * flat_angle * flat_angle * flat_angle);
  look.albedo *= 1.0 - 0.8 * mirrored;
  look.emission = frame.fog.rgb * mirrored;
}
