// How a surface answers to sun, sky and lamps. What a picture or a material does not
// need is left out when the program is built: software renderers run both sides of
// every `if`.


struct Mirror {  // what the highlights need, worked out once
  vec3 normal, view, reflectance;
  float facing, alpha;
};

vec3 highlight(Mirror mirror, vec3 to_light, float lit) {
#ifdef MATT
  return vec3(0.0);
#endif
  vec3 half_way = normalize(mirror.view + to_light);
  float nh = clamp(dot(mirror.normal, half_way), 0.0, 1.0);
  float lh = clamp(dot(to_light, half_way), 0.0, 1.0);
  float a2 = mirror.alpha * mirror.alpha;
  float d = nh * nh * (a2 - 1.0) + 1.0;
  float spread = a2 / (d * d);
  float masking = 0.5 / mix(2.0 * lit * mirror.facing, lit + mirror.facing, mirror.alpha);
  float away = 1.0 - lh, away2 = away * away;
  vec3 fresnel = mirror.reflectance + (1.0 - mirror.reflectance) * (away2 * away2 * away);
  return min(fresnel * (spread * masking), vec3(16.0));
}

#if defined(SHADOWS) || defined(LAMP_SHADOWS)
// A tent of 3 × 3 texels from four filtered reads. `size`: texels along the side, and 1 / it.
float filtered_shadow(sampler2DShadow map, vec2 size, vec3 at) {
  vec2 texel = at.xy * size.x + 0.5, base = floor(texel), part = texel - base;
  vec2 near_weight = 3.0 - 2.0 * part, far_weight = 1.0 + 2.0 * part;
  vec2 low = (base + (2.0 - part) / near_weight - 1.5) * size.y, high = (base + part / far_weight + 0.5) * size.y;
  vec4 seen = vec4(textureLod(map, vec3(low, at.z), 0.0), textureLod(map, vec3(high.x, low.y, at.z), 0.0),
                   textureLod(map, vec3(low.x, high.y, at.z), 0.0), textureLod(map, vec3(high, at.z), 0.0));
  vec4 weights = vec4(near_weight.x, far_weight.x, near_weight.x, far_weight.x) *
                 vec4(near_weight.yy, far_weight.yy);
  return dot(seen, weights) / 16.0;
}
#endif

#ifdef SHADOWS
uniform sampler2DShadow sun_map;

// `map` is 1 for the map to read and 0 for the others.
float map_shadow(vec4 map, vec3 surface, vec3 surface_normal, float slope) {
  float texel = dot(frame.shadow_texels, map);
  vec3 lifted = surface + surface_normal * (texel * frame.shadow_options.z * slope) +
                frame.sun_direction.xyz * (texel * frame.shadow_options.y);
  vec3 along = vec3(dot(frame.shadow_right.xyz, lifted), dot(frame.shadow_up.xyz, lifted),
                    dot(frame.sun_direction.xyz, lifted));
  vec3 scale = vec3(dot(frame.shadow_scale[0], map), dot(frame.shadow_scale[1], map), dot(frame.shadow_scale[2], map));
  vec3 shift = vec3(dot(frame.shadow_shift[0], map), dot(frame.shadow_shift[1], map), dot(frame.shadow_shift[2], map));
  return filtered_shadow(sun_map, frame.shadow_size.xy, along * scale + shift);
}

// The share of sunlight that arrives.
float sunshine(vec3 surface, vec3 surface_normal) {
  float ahead = -dot(frame.camera_back.xyz, surface);
  vec4 beyond = step(frame.shadow_splits, vec4(ahead)), map = vec4(1.0, beyond.xyz) - beyond;
  float facing = dot(surface_normal, frame.sun_direction.xyz);
  float slope = 0.3 + 2.7 * sqrt(max(1.0 - facing * facing, 0.0));  // as the filter reaches over the texels
  float shine = map_shadow(map, surface, surface_normal, slope);
#ifdef SHADOW_BLEND
  float end_of_map = dot(frame.shadow_splits, map), blend = 0.2 * end_of_map;
  vec4 next = vec4(0.0, map.xyz);
  float into_next = dot(next, step(frame.shadow_splits, vec4(1e8))) * (ahead - end_of_map + blend) / blend;
  if (into_next > 0.0) shine = mix(shine, map_shadow(next, surface, surface_normal, slope), into_next);
#endif
  float end = frame.shadow_options.x;
  return mix(shine, 1.0, smoothstep(0.88 * end, end, ahead));
}
#endif

#ifdef LAMPS
// The share of a lamp's light that arrives, and where it comes from.
float arriving(Light lamp, vec3 surface, out vec3 to_lamp) {
  if (lamp.direction.w < -2.5) {
    to_lamp = -lamp.direction.xyz;
    return 1.0;
  }
  vec3 away = lamp.place.xyz - surface;
  float distance = length(away), share = distance / lamp.place.w;
  to_lamp = away / distance;
  float ending = clamp(1.0 - share * share * share * share, 0.0, 1.0);
  float strength = ending * ending * pow(max(distance, 0.1), -lamp.color.w);
  if (lamp.direction.w > -1.5) {
    float angle = dot(-to_lamp, lamp.direction.xyz);
    strength *= smoothstep(lamp.direction.w, mix(lamp.direction.w, 1.0, 0.35), angle);
  }
  return strength;
}

#endif

#ifdef LAMP_SHADOWS
uniform sampler2DShadow lamp_map;

// The first four lamps of a frame may have maps: each has a quarter of one texture,
// which six maps along the world's axes share if it shines all around.
float lamp_shine(int number, Light lamp, vec3 surface, vec3 surface_normal) {
  vec3 away = surface - lamp.place.xyz, reach = abs(away);
  bool all_around = lamp.map.w == 0.0;
  float side = all_around ? lamp.map.x : 0.5, half_width = all_around ? lamp.map.y : lamp.map.w;
  float ahead = all_around ? max(reach.x, max(reach.y, reach.z)) : dot(away, lamp.direction.xyz);
  away += surface_normal * (ahead * half_width * 4.0 * frame.shadow_size.w / side);  // two texels

  vec2 corner = vec2(number % 2, number / 2) * 0.5;
  vec3 seen;  // to the right, up and ahead in the map
  if (all_around) {
    reach = abs(away);
    int axis = reach.x >= max(reach.y, reach.z) ? 0 : reach.y >= reach.z ? 1 : 2;
    vec3 turned = axis == 0 ? away : axis == 1 ? away.yzx : away.zxy;
    bool backward = turned.x < 0.0;
    seen = vec3(turned.y, backward ? turned.z : -turned.z, abs(turned.x));
    corner += vec2(axis, backward) * side;
  } else {
    seen = vec3(dot(away, lamp.map.xyz), dot(away, cross(lamp.map.xyz, lamp.direction.xyz)),
                dot(away, lamp.direction.xyz));
  }
  ahead = max(seen.z, 0.01);
  vec2 at = clamp(seen.xy / (ahead * half_width), -0.99, 0.99);
  float depth = 0.1 / ahead;
#ifdef LOG_DEPTH
  depth = 1.0 - depth;
#endif
  return filtered_shadow(lamp_map, frame.shadow_size.zw, vec3(corner + (0.5 + 0.5 * at) * side, depth));
}
#endif

#ifdef MIRRORS
uniform samplerCube sky_map;
#endif

#ifdef LAMPS
vec3 lamp_light(Light lamp, Mirror mirror, vec3 diffuse, vec3 surface) {
  vec3 to_lamp;
  float strength = arriving(lamp, surface, to_lamp), facing = max(dot(mirror.normal, to_lamp), 0.0);
  return (diffuse + highlight(mirror, to_lamp, facing)) * lamp.color.rgb * (facing * strength);
}
#endif

vec3 lit(Look look, vec3 surface, vec3 surface_normal) {
  Mirror mirror;
  mirror.normal = look.normal;
  mirror.view = frame.lens.z > 0.0 ? -normalize(surface) : frame.camera_back.xyz;
  mirror.facing = max(dot(look.normal, mirror.view), 0.001);
  mirror.reflectance = mix(vec3(0.16 * look.specular * look.specular), look.albedo, look.metallic);
  // Where the normal turns fast within a pixel, highlights would sparkle: widen them.
  vec3 dx = dFdx(look.normal), dy = dFdy(look.normal);
  float rough2 = look.roughness * look.roughness;
  mirror.alpha = sqrt(min(rough2 * rough2 + min(0.5 * (dot(dx, dx) + dot(dy, dy)), 0.18), 1.0));
  mirror.alpha = max(mirror.alpha, 0.002);
  vec3 diffuse = look.albedo * (1.0 - look.metallic);

  // From all around, and the sky seen in the surface.
  vec3 around = mix(frame.below.rgb, frame.above.rgb, 0.5 + 0.5 * look.normal.y);
  vec4 r = look.roughness * vec4(-1.0, -0.0275, -0.572, 0.022) + vec4(1.0, 0.0425, 1.04, -0.04);
  float grazing = min(r.x * r.x, exp2(-9.28 * mirror.facing)) * r.x + r.y;
  vec2 seen = vec2(-1.04, 1.04) * grazing + r.zw;
  vec3 reflected = around;
#ifdef MIRRORS
  reflected = textureLod(sky_map, reflect(-mirror.view, look.normal), look.roughness * 5.0).rgb;
#endif
#ifdef MATT
  vec3 light = diffuse * around * look.occlusion;
#else
  vec3 light = (diffuse * around + (mirror.reflectance * seen.x + seen.y) * reflected) * look.occlusion;
#endif

  surface += look.relief;
  float facing_sun = dot(look.normal, frame.sun_direction.xyz);
  if (facing_sun > 0.0) {
    vec3 answer = diffuse + highlight(mirror, frame.sun_direction.xyz, facing_sun);
#ifdef SHADOWS
    facing_sun *= sunshine(surface + look.thickness * frame.sun_direction.xyz, surface_normal);
#endif
    light += answer * frame.sun_color.rgb * facing_sun;
  }

#ifdef LAMPS
  int count = int(draw.options.z), first = 0;
#ifdef LAMP_SHADOWS
  for (; first < int(draw.options.w); ++first) {
    int number = draw.lights[first / 4][first % 4];
    light += lamp_light(frame.lights[number], mirror, diffuse, surface) *
             lamp_shine(number, frame.lights[number], surface, surface_normal);
  }
#endif
  for (int i = first; i < count; ++i)
    light += lamp_light(frame.lights[draw.lights[i / 4][i % 4]], mirror, diffuse, surface);
#endif
  return light + look.emission;
}
