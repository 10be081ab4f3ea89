// The hall's concrete: walls, the floor, and the deck that the vehicle stands on. All keep
// their light like what is painted. The files beside this one make its versions:
//
//   POLISHED  mirrors windows and rooflights, and the vehicle before them
//   MARKED    has lines, and the sun shines on it
//   STAGE     takes the vehicle's shadow, from LEVEL 1 on: the rest of its light comes from the
//             key lamp. At LEVEL 0 that lamp is part of the colour.

uniform sampler2D mineral;
uniform vec4 vehicle[4];  // two boxes, a low and a high corner each

#ifdef STAGE
#if LEVEL == 0
#define UNLIT
#endif
#else
#define UNLIT
#endif

#pragma vertex
void shape(inout Vertex vertex) {
#if defined(STAGE) && LEVEL == 0
  // The lamp hangs there and shines at the middle of the deck.
  const vec3 lamp = vec3(-4.4, 8.25, -3.9);
  vec3 way = lamp - vertex.position;
  float distance2 = dot(way, way);
  way *= inversesqrt(distance2);
  float ahead = max(dot(way, normalize(lamp)), 0.0);
  vec3 light = 2.0 * vertex.color.rgb * vertex.color.rgb;
  light += 0.23 * vec3(70.0, 57.0, 41.0) * (max(way.y, 0.0) * pow(ahead, 6.0) / distance2);
  vertex.color.rgb = sqrt(0.5 * light);
#endif
}

#pragma fragment
#include "workshop/hall/haze"
#ifdef MARKED
#include "workshop/hall/floor_marks"
#endif

#ifdef POLISHED
// How much of a span is seen by a look that is blurred so far, m.
float inside(float low, float high, float at, float blur) {
  return clamp((at - low) / blur + 0.5, 0.0, 1.0) * clamp((high - at) / blur + 0.5, 0.0, 1.0);
}

// How much of such a look ends at a box: told by its middle between where it comes in and out.
float meets(vec3 p, vec3 r, vec3 low, vec3 high) {
  vec3 a = (low - p) / r, b = (high - p) / r, near = min(a, b), far = max(a, b);
  float t = 0.5 * (max(max(near.x, near.y), max(near.z, 0.0)) + min(min(far.x, far.y), far.z));
  float blur = 0.25 + 0.25 * max(t, 0.0);
  vec3 hit = p + r * t;
  return step(0.0, t) * inside(low.x, high.x, hit.x, blur) * inside(low.y, high.y, hit.y, blur) *
         inside(low.z, high.z, hit.z, blur);
}

vec3 mirrored(vec3 p, vec3 r, float grain) {
  // Windows: tall ones to the left, high ones to the right; one in each bay of 6.1 m.
  float side = r.x < 0.0 ? -1.0 : 1.0;
  float t = (18.0 * side - p.x) / (abs(r.x) > 1e-4 ? r.x : 1e-4 * side), blur = 0.25 + 0.1 * t;
  vec3 hit = p + r * t;
  float bay = abs(fract(hit.z / 6.1 + 0.5) - 0.5) * 6.1;
  float panes = mix(clamp((2.55 - bay) / blur + 0.5, 0.0, 1.0), 0.84, min(0.2 * blur, 1.0));
  float seen = panes * inside(r.x < 0.0 ? 1.5 : 4.6, 7.4, hit.y, 2.4 * blur) * (r.x < 0.0 ? 1.0 : 0.5);

  // Rooflights, all along the hall.
  t = (11.0 - p.y) / max(r.y, 0.02);
  float off = abs(abs(p.x + r.x * t) - 8.0);
  blur = 0.25 + 0.1 * t;
  seen += 0.8 * clamp((0.9 - off) / blur + 0.5, 0.0, 1.0) * min(1.0, 1.8 / blur);

  // What stands in between.
  vec3 light = (seen * vec3(1.25, 1.42, 1.55) + 0.1) * color.a;
#if LEVEL >= 1
  float hidden = max(meets(p, r, vehicle[0].xyz, vehicle[1].xyz), meets(p, r, vehicle[2].xyz, vehicle[3].xyz));
  light = mix(light, vec3(0.11, 0.11, 0.095), hidden);
#endif

  float flat_look = 1.0 - r.y, flat2 = flat_look * flat_look;
  return light * ((0.035 + 0.65 * flat2 * flat2 * flat_look) * (0.5 + 0.9 * grain));
}
#endif

void paint(inout Look look) {
  vec3 light = 2.0 * color.rgb * color.rgb, p = world_position();
#ifdef POLISHED
  float grain = texture(mineral, 0.07 * p.xz, 4.5).r;
#else
  float grain = texture(mineral, 0.16 * vec2(p.x + p.z, p.y), 1.0).r;
#endif
  grain = clamp(8.0 * grain - 6.3, 0.0, 1.0);  // it is nearly white
  float worn = 0.86 + 0.28 * grain;
#if LEVEL >= 2
  worn *= 0.15 + texture(mineral, 0.45 * (p.xz + p.y), 2.0).r;  // without its pores, which repeat
#endif
#ifdef UNLIT
  look.albedo = vec3(0.0);
  light *= worn;
#else
  look.albedo = light * (0.62 * worn);
  look.roughness = 0.75;
  look.occlusion = 0.0;
  light *= 0.75 * worn;
#endif
#ifdef POLISHED
  vec3 r = normalize(place);
  r.y = abs(r.y);
  light += mirrored(p, r, grain);
#endif
#ifdef MARKED
  light = marked(light, p);
#endif
  look.emission = hazy(light);
}
