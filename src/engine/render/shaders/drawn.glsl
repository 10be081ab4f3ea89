// What has been drawn before: for effects that say `#pragma reads_drawn` or
// `#pragma reads_depth`.

#ifdef READS_DRAWN
uniform sampler2D drawn_picture;

// The light behind this pixel, or `shift` pixels beside it.
vec3 light_behind(vec2 shift) { return texture(drawn_picture, (gl_FragCoord.xy + shift) * frame.viewport.zw).rgb; }
#endif

#ifdef READS_DEPTH
uniform sampler2D drawn_depth;

// How far ahead of the camera something with this depth is, m.
float ahead_of(float depth) {
#ifdef LOG_DEPTH
  return exp2(depth / frame.depth_range.z) - 1.0;
#else
  if (frame.lens.z == 0.0) return mix(frame.depth_range.y, frame.depth_range.x, depth);
  return frame.depth_range.x / max(depth, 1e-7);
#endif
}

// Of the surface behind this pixel.
float ahead_behind() { return ahead_of(texelFetch(drawn_depth, ivec2(gl_FragCoord.xy), 0).r); }
#endif
