// How a surface answers to sun, sky and lamps.

uniform sampler2DShadow sun_map;
uniform samplerCube sky_map;

struct Mirror {  // what the highlights need, worked out once
  vec3 normal, view, reflectance;
  float facing, alpha;
};

vec3 highlight(Mirror mirror, vec3 to_light, float lit) {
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

// A tent of 3 × 3 texels from four filtered reads.
float filtered_shadow(vec3 at) {
  vec2 size = vec2(textureSize(sun_map, 0));
  vec2 texel = at.xy * size, base = floor(texel + 0.5), part = texel + 0.5 - base;
  vec2 near_weight = 3.0 - 2.0 * part, far_weight = 1.0 + 2.0 * part;
  vec2 low = (base + (2.0 - part) / near_weight - 1.5) / size, high = (base + part / far_weight + 0.5) / size;
  return (near_weight.x * near_weight.y * texture(sun_map, vec3(low, at.z)) +
          far_weight.x * near_weight.y * texture(sun_map, vec3(high.x, low.y, at.z)) +
          near_weight.x * far_weight.y * texture(sun_map, vec3(low.x, high.y, at.z)) +
          far_weight.x * far_weight.y * texture(sun_map, vec3(high, at.z))) / 16.0;
}

float map_shadow(int i, vec3 surface, vec3 surface_normal, float slope) {
  float texel = frame.shadow_texels[i];
  vec3 lifted = surface + surface_normal * (texel * frame.shadow_options.w * slope) +
                frame.sun_direction.xyz * (texel * frame.shadow_options.z);
  return filtered_shadow((frame.shadow_from_place[i] * vec4(lifted, 1.0)).xyz);
}

// The share of sunlight that arrives.
float sunshine(vec3 surface, vec3 surface_normal) {
  int count = int(frame.shadow_options.x);
  float away = -dot(frame.camera_back.xyz, surface), end = frame.shadow_splits[count - 1];
  if (frame.sun_direction.w == 0.0 || away >= end) return 1.0;
  int i = 0;
  while (i < count - 1 && away >= frame.shadow_splits[i]) ++i;
  float facing = dot(surface_normal, frame.sun_direction.xyz);
  float slope = 1.0 + sqrt(max(1.0 - facing * facing, 0.0));
  float shine = map_shadow(i, surface, surface_normal, slope);

  float blend = frame.shadow_options.y * frame.shadow_splits[i];
  if (i < count - 1 && blend > 0.0 && away > frame.shadow_splits[i] - blend) {
    float next = map_shadow(i + 1, surface, surface_normal, slope);
    shine = mix(shine, next, (away - frame.shadow_splits[i] + blend) / blend);
  }
  return mix(shine, 1.0, smoothstep(0.88 * end, end, away));
}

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

vec3 sky_light(vec3 direction, float roughness) { return textureLod(sky_map, direction, roughness * 5.0).rgb; }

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

  // From all around: more from above than from below, and the sky seen in the surface.
  vec3 around = frame.ambient.rgb * (0.94 + 0.2 * look.normal.y);
  vec4 r = look.roughness * vec4(-1.0, -0.0275, -0.572, 0.022) + vec4(1.0, 0.0425, 1.04, -0.04);
  float grazing = min(r.x * r.x, exp2(-9.28 * mirror.facing)) * r.x + r.y;
  vec2 seen = vec2(-1.04, 1.04) * grazing + r.zw;
  vec3 reflected = mix(around, sky_light(reflect(-mirror.view, look.normal), look.roughness), frame.ambient.w);
  vec3 light = (diffuse * around + (mirror.reflectance * seen.x + seen.y) * reflected) * look.occlusion;

  float facing_sun = dot(look.normal, frame.sun_direction.xyz);
  if (facing_sun > 0.0) {
    float shine = sunshine(surface, surface_normal);
    light += (diffuse + highlight(mirror, frame.sun_direction.xyz, facing_sun)) * frame.sun_color.rgb * (facing_sun * shine);
  }

  int count = int(draw.options.z);
  for (int i = 0; i < count; ++i) {
    Light lamp = frame.lights[draw.lights[i / 4][i % 4]];
    vec3 to_lamp;
    float strength = arriving(lamp, surface, to_lamp), facing = dot(look.normal, to_lamp);
    if (strength <= 0.0 || facing <= 0.0) continue;
    light += (diffuse + highlight(mirror, to_lamp, facing)) * lamp.color.rgb * (facing * strength);
  }
  return light + look.emission;
}
