// The coat of a vehicle: a livery's colours through a pattern that lies in the space of
// its hull or turret, rubbed, bleached, dusty and scorched. From level 1 on dust and
// bleaching follow a mask, from level 2 on a finer one too, which shows chips. The files
// beside this one make its versions:
//
//   ROUND    for what bends: blends the pattern's projections along three axes. Flat walls
//            read it once, along the axis that they face.
//   SCARRED  for shells that were hit, see scars.glsl

uniform bool livery_enabled = true;
uniform bool patterned = false;
uniform sampler2D pattern_mask;  // shares of the second, third and fourth colour, one over the other
uniform sampler2D surface_mask;  // where paint chips, dust stays, rain washes
uniform vec4 paint_a : color = vec4(0.467, 0.49, 0.388, 1.0);
uniform vec4 paint_b : color = vec4(0.467, 0.49, 0.388, 1.0);
uniform vec4 paint_c : color = vec4(0.467, 0.49, 0.388, 1.0);
uniform vec4 paint_d : color = vec4(0.467, 0.49, 0.388, 1.0);
uniform vec3 service = vec3(0.12, 0.24, 0.18);  // rubbed, dusty, bleached
uniform float tile_rate = 0.25;                 // of the pattern, a metre
uniform vec2 pattern_phase = vec2(0.0);
uniform float paint_scorch = 0.0;
uniform bool preserve_value = false;  // the vertices' brightness shows through
uniform vec3 land = vec3(0.3, 0.245, 0.17);  // its dust, linear light

// Of each node: its pose in the space of the hull or turret, by rows.
uniform vec4 paint_x = vec4(1.0, 0.0, 0.0, 0.0);
uniform vec4 paint_y = vec4(0.0, 1.0, 0.0, 0.0);
uniform vec4 paint_z = vec4(0.0, 0.0, 1.0, 0.0);
uniform bool paint_batch = false;   // the instances' own poses count too
uniform float paint_height = 1.0;   // m, of that space's origin above the ground
uniform float paint_value = 1.0;    // 1 / the usual brightness of its vertices
uniform float paint_open = 1.0;     // the light that reaches all of it, where its vertices can't tell
uniform vec3 soil = vec3(0.0);      // thrown up by running gear: how much, how wet, and up to where in that space, m

vec2 seen_from(vec3 p, int axis) { return axis == 0 ? vec2(p.z, -p.y) : axis == 1 ? p.xz : vec2(p.x, -p.y); }

#pragma vertex
#if LEVEL >= 1
out vec3 rims;      // m to the sharp sides of the triangle, see edges.hpp
out vec3 rim_mean;  // the normal of what meets there
#endif

vec3 in_body(vec3 v) {
  if (paint_batch) v = turned(instance_x, instance_y, instance_z, v);
  return turned(paint_x, paint_y, paint_z, v);
}

void shape(inout Vertex vertex) {
#if LEVEL >= 1
  rims = vec3(9.0);
  rim_mean = mesh_tangent.xyz;
  if (dot(rim_mean, rim_mean) > 0.5) {
    rims = 1.0 - vec3(vertex.uv, vertex.uv2.x);
    rim_mean = turned(draw.node_x, draw.node_y, draw.node_z, turned(instance_x, instance_y, instance_z, rim_mean));
  }
#endif
  vec3 at = vertex.position;
  if (paint_batch) at = placed(instance_x, instance_y, instance_z, at);
  at = placed(paint_x, paint_y, paint_z, at);
  vec3 ax = in_body(vec3(1.0, 0.0, 0.0)), ay = in_body(vec3(0.0, 1.0, 0.0)), az = in_body(vec3(0.0, 0.0, 1.0));
  vec3 way = abs(cross(ay, az) * vertex.normal.x + cross(az, ax) * vertex.normal.y + cross(ax, ay) * vertex.normal.z);

  // Painted steel keeps in its vertices how much light reaches it.
  float value = dot(vertex.color.rgb, vec3(0.2126, 0.7152, 0.0722)) * paint_value * paint_open;
  float height = at.y + paint_height;
  // What is drawn together with plain steel says itself how bright its paint is.
  float shade = preserve_value ? clamp(value, 0.3, 1.7) : vertex.color.a > 0.99 ? 1.0 : 1.75 * vertex.color.a;
#ifdef ROUND
  way /= max(way.x, max(way.y, way.z));
  way *= way * way;
  way *= way;
  way /= way.x + way.y + way.z;
  vertex.uv = at.xy;
  vertex.uv2 = vec2(at.z, height);
  vertex.color = vec4(way.xy, value, shade);
#else
  vertex.uv = seen_from(at, way.x > way.y && way.x > way.z ? 0 : way.y > way.z ? 1 : 2);
  vertex.uv2 = vec2(0.0, height);
  vertex.color = vec4(0.0, 0.0, value, shade);
#endif
}

#pragma fragment
#if LEVEL >= 1
in vec3 rims;
in vec3 rim_mean;
#endif

vec3 picture(sampler2D map, float rate, vec2 phase) {
#ifdef ROUND
  vec3 at = uvs.xyz * rate;
  return texture(map, seen_from(at, 0) + phase).rgb * color.x + texture(map, seen_from(at, 1) + phase).rgb * color.y +
         texture(map, seen_from(at, 2) + phase).rgb * (1.0 - color.x - color.y);
#else
  return texture(map, uvs.xy * rate + phase).rgb;
#endif
}

#ifdef SCARRED
void scar(inout Look look);
#endif

void paint(inout Look look) {
  vec3 coat = paint_a.rgb;
  if (patterned) {
    vec3 share = picture(pattern_mask, tile_rate, pattern_phase);
    coat = mix(mix(mix(coat, paint_b.rgb, share.r), paint_c.rgb, share.g), paint_d.rgb, share.b);
  }
  float open = clamp(color.z, 0.0, 1.0);
  // So low a value doesn't darken the paint, but tells how much soot lies on it.
  float sooty = max(0.0, 1.0 - 4.0 * color.w);
  if (sooty == 0.0) coat *= color.w;

  float up = look.normal.y, low = 1.0 - smoothstep(0.3, 1.55, uvs.w);
  float settled = 0.42 * smoothstep(0.3, 1.0, up) + 0.5 * (1.0 - open) + 0.85 * low;
  float dust = 2.2 * service.y * settled, grain = 0.5;
#if LEVEL >= 1
  vec3 m = picture(surface_mask, 0.4, vec2(0.0)), g = m.gbr;
  // Edges are rounded, and rubbed by all that passes.
  float pixel = 2.0 * frame.lens.x * frame.viewport.z * (frame.lens.z > 0.0 ? length(place) : 1.0);
  float edge = clamp(1.0 - min(rims.x, min(rims.y, rims.z)) / max(0.012, 1.3 * pixel), 0.0, 1.0);
  edge *= min(1.0, 0.03 / pixel);  // from afar they would only flicker
  if (edge > 0.0) look.normal = normalize(mix(look.normal, gl_FrontFacing ? rim_mean : -rim_mean, 0.8 * edge));
  float rub = edge * (0.4 + 0.9 * m.r) * min(1.0, 0.25 + 4.0 * service.x);
#if LEVEL >= 2
  g = picture(surface_mask, 2.3, vec2(0.0));
  float chip = smoothstep(0.0, 0.08, 0.35 * m.r + 0.65 * g.r + 0.2 * edge + 0.35 * service.x - 0.8);
  coat = mix(coat, vec3(0.075, 0.064, 0.055), 0.9 * chip);
#endif
  grain = g.r;
  coat *= (1.0 + service.z * (1.1 * m.g + 0.35 * g.r - 0.75)) * (1.0 + 0.35 * rub);
  dust = 2.7 * service.y * settled * (0.3 + 0.95 * m.g + 0.12 * g.r) * mix(0.5 + m.b, 1.0, abs(up)) * (1.0 - 0.6 * rub);
#endif
  dust = min(dust, 0.94);
  coat = mix(coat, land * (0.85 + 0.25 * grain), dust);

  // Running gear throws soil that is thickest near the ground.
  float mud = soil.x * (1.0 - smoothstep(soil.z - 0.25, soil.z + 0.55, uvs.w - paint_height)) * (0.45 + 1.1 * grain);
  mud = clamp(mud, 0.0, 0.92);
  coat = mix(coat, mix(land, land * 0.35, soil.y) * (0.8 + 0.35 * grain), mud);

  float soot = max(paint_scorch, sooty) * (0.8 + 0.4 * grain);
  look.albedo = mix(coat, vec3(0.026, 0.022, 0.02), min(soot, 0.95));
  look.roughness = mix(0.56, 1.0, max(max(dust, mud * (1.0 - 0.8 * soil.y)), min(soot, 1.0)));
  look.occlusion = open;
#ifndef SHADOWS
  look.albedo *= smoothstep(0.0, 0.5, open);  // no map tells that the sun can't get in
#endif
#ifdef SCARRED
  scar(look);
#endif
}
