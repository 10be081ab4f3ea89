// What is left of a shell's coat where rounds went through and fires burnt.

#pragma own_space

uniform vec4 apertures[12];     // holes: the middle in the shell's space, and the radius squared
uniform vec4 face_normals[12];  // of the walls that they go through
uniform int aperture_count = 0;
uniform vec4 burn_spots[3];     // the middle, and how strongly it burnt, 0 … 1
uniform float wreck_finish = 0.0;

const vec3 SOOT = vec3(0.016, 0.014, 0.012);

// A hole has the wall's depth: who looks into it aslant sees torn steel instead of the inside.
void pierce(inout Look look, float grain) {
  vec3 facing = normalize(own_normal);
  vec3 sight = normalize(place.x * draw.node_x.xyz + place.y * draw.node_y.xyz + place.z * draw.node_z.xyz);
  for (int i = 0; i < aperture_count; ++i) {
    vec3 axis = face_normals[i].xyz, away = own_position - apertures[i].xyz;
    float along = dot(away, axis), size = sqrt(apertures[i].w);
    if (abs(dot(facing, axis)) < 0.64 || abs(along) > 0.3) continue;
    vec3 out_there = away - axis * along;
    float from = length(out_there);
    if (from > 5.0 * size) continue;
    float ragged = size * (0.92 + 0.1 * sin(dot(out_there, vec3(91.0, 67.0, 78.0)) / size) + 0.1 * grain);
    if (from > ragged) {
      // Heat has blued the rim and burnt the paint around it.
      look.albedo = mix(look.albedo, SOOT, 0.9 * (1.0 - smoothstep(1.6 * size, 5.0 * size, from + size * grain)));
      look.albedo = mix(vec3(0.05, 0.044, 0.04), look.albedo, smoothstep(1.1 * size, 1.5 * size, from));
      continue;
    }
#ifdef DEPTH_ONLY  // light gets through
    look.alpha = 0.0;
    return;
#endif
    vec3 slant = sight - axis * dot(sight, axis);
    float a = max(dot(slant, slant), 0.00001), b = dot(out_there, slant);
    float way = (sqrt(max(b * b + a * (size * size - from * from), 0.0)) - b) / a;
    float depth = way * abs(dot(sight, axis)) / size;
    if (depth > 0.8) {
      look.alpha = 0.0;
      return;
    }
    look.albedo = mix(vec3(0.1, 0.085, 0.075), SOOT, depth) * (0.6 + 0.8 * grain);
    look.roughness = 0.6;
    look.occlusion = 0.6 - 0.6 * depth;
#ifndef SHADOWS
    look.albedo *= 0.4;
#endif
    return;
  }
}

void scar(inout Look look) {
  vec3 patches = picture(surface_mask, 0.17, vec2(0.62)), coarse = picture(surface_mask, 0.55, vec2(0.31)),
       fine = picture(surface_mask, 3.1, vec2(0.17));
  float grain = 0.6 * coarse.r + 0.4 * fine.g;
  if (!gl_FrontFacing) {  // the inside, seen through a hole
    look.albedo = vec3(0.05, 0.048, 0.043);
    look.occlusion = 0.3;
#ifndef SHADOWS
    look.albedo *= 0.15;
#endif
  }

  float heat = 0.0;
  for (int i = 0; i < 3; ++i) {
    float reach = 0.7 + 1.5 * burn_spots[i].w;
    float from = length(own_position - burn_spots[i].xyz) + 0.9 * (coarse.g - 0.5);
    heat = max(heat, burn_spots[i].w * (1.0 - smoothstep(0.25 * reach, reach, from)));
  }
  // Paint blackens, then flakes off and leaves steel that rusts at once, and ash on it.
  float burnt = max(heat, wreck_finish * (0.85 + 0.5 * patches.r));
  float black = smoothstep(0.05, 0.8, burnt + 0.2 * (grain - 0.5));
  // Both lie in blotches: the mask's blue holds streaks, which would look like planks.
  float blotch = 0.6 * patches.r + 0.4 * coarse.r;
  float bare = smoothstep(0.84, 1.06, 0.36 * burnt + blotch + 0.2 * (fine.r - 0.5));
  float ash = smoothstep(0.55, 1.0, 0.6 * coarse.g + 0.5 * max(look.normal.y, 0.0) + 0.3 * (fine.g - 0.5));
  vec3 rust = mix(vec3(0.07, 0.034, 0.02), vec3(0.095, 0.086, 0.076), ash) * (0.65 + 0.7 * fine.g);
  look.albedo = mix(look.albedo, SOOT, 0.93 * black);
  look.albedo = mix(look.albedo, rust, 0.85 * bare);
  look.roughness = max(look.roughness, 0.95 * black);
  pierce(look, grain);
}
