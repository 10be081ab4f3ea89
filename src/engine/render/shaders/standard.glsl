// The standard material.

#ifdef ALBEDO_MAP
uniform sampler2D albedo_map;
#endif
#ifdef NORMAL_MAP
uniform sampler2D normal_map;
#endif
#ifdef EMISSION_MAP
uniform sampler2D emission_map;
#endif

#ifdef PROJECTED
vec2 seen_from(vec3 p, int axis) {  // uv of a projected picture; v runs down
  return axis == 0 ? vec2(p.z, -p.y) : axis == 1 ? p.xz : vec2(p.x, -p.y);
}
vec4 picture(sampler2D map, vec3 p, vec3 weight) {
  return texture(map, seen_from(p, 0)) * weight.x + texture(map, seen_from(p, 1)) * weight.y +
         texture(map, seen_from(p, 2)) * weight.z;
}
#endif

void paint(inout Look look) {
  vec4 base = albedo * color;
#ifdef PROJECTED
#ifdef OWN_SPACE
  vec3 at = own_position * mapping.xyz, facing = own_normal;
#else
  vec3 at = world_position() * mapping.xyz, facing = normal;
#endif
  vec3 weight = pow(abs(normalize(facing)), vec3(mapping.w));
  weight /= weight.x + weight.y + weight.z;
#define READ(map) picture(map, at, weight)
#else
  vec2 at = uvs.xy * mapping.xy;
#define READ(map) texture(map, at)
#endif

#ifdef ALBEDO_MAP
  base *= READ(albedo_map);
#endif
  look.albedo = base.rgb;
  look.alpha = base.a;
#ifdef CUTOUT
  look.alpha = (base.a - options.x) / max(fwidth(base.a), 0.0001) + 0.5;
#endif
  if (options.z > options.y) look.alpha *= smoothstep(options.y, options.z, length(place));
#ifdef READS_DEPTH
  look.alpha *= clamp((ahead_behind() + dot(frame.camera_back.xyz, place)) / options.w, 0.0, 1.0);
#endif
  look.metallic = finish.x;
  look.roughness = finish.y;
  look.specular = finish.z;
  look.emission = emission.rgb;
#ifdef EMISSION_MAP
  look.emission *= READ(emission_map).rgb;
#endif

#ifdef NORMAL_MAP
  vec3 bump = (READ(normal_map).xyz * 2.0 - 1.0) * vec3(finish.w, finish.w, 1.0);
#ifdef PROJECTED
  // Along the picture that counts most here.
  int axis = weight.x > weight.y && weight.x > weight.z ? 0 : weight.y > weight.z ? 1 : 2;
  vec3 along = axis == 0 ? vec3(0.0, 0.0, 1.0) : vec3(1.0, 0.0, 0.0);
  vec3 up = axis == 1 ? vec3(0.0, 0.0, -1.0) : vec3(0.0, 1.0, 0.0);
#else
  vec3 along = normalize(tangent.xyz), up = cross(look.normal, along) * tangent.w;
#endif
  look.normal = normalize(along * bump.x + up * bump.y + look.normal * bump.z);
#endif
}
