in vec3 place;
in vec3 normal;
in vec4 color;
in vec4 uvs;
#ifdef NORMAL_MAP
in vec4 tangent;
#endif
#ifdef OWN_SPACE
in vec3 own_position;
in vec3 own_normal;
#endif
out vec4 result;

float dither() { return fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))); }

vec3 world_position() { return place + frame.camera.xyz; }

//{effect}

void main() {
  float shown = draw.options.x;
  if (shown < 1.0 && (shown < 0.0 ? dither() < 1.0 + shown : dither() >= shown)) discard;

#if !defined(DEPTH_ONLY) || defined(CUTOUT)
  // The side that is looked at; a back face answers to light as if turned round.
  vec3 surface_normal = normalize(gl_FrontFacing ? normal : -normal);
  Look look = Look(vec3(1.0), 1.0, 0.0, 1.0, 0.5, surface_normal, vec3(0.0), 1.0, 0.0, vec3(0.0));
  paint(look);
#ifdef SOFT_CUT
  if (look.alpha < 0.05) discard;
#elif defined(CUTOUT)
  if (look.alpha < 0.5) discard;
  look.alpha = 1.0;
#endif
#endif

#ifndef DEPTH_ONLY
#ifdef UNSHADED
  vec3 light = unbent(look.albedo) + look.emission;
#else
  vec3 light = lit(look, place, surface_normal);
#endif
#ifndef CLEAR_AIR
  float air = exp(-frame.fog.w * length(place));
#ifdef ADDITIVE
  light *= air;
#else
  light = mix(frame.fog.rgb, light, air);
#endif
#endif
  // A triangle that is hardly more than a line may divide by its area, which leaves none of its
  // inputs finite: without this, a black pixel, and the glow would spread it.
  if (!(dot(light, light) < 1e12)) light = 0.2 * frame.above.rgb + 0.1 * frame.sun_color.rgb;
#ifdef SOFT_CUT
  result = vec4(light, look.alpha);
#else
  result = vec4(light, draw.options.y < 0.0 ? 1.0 : look.alpha * draw.options.y);
#endif
#ifdef LOG_DEPTH
  gl_FragDepth = log2(1.0 - dot(frame.camera_back.xyz, place)) * frame.depth_range.z;
#endif
#endif
}
