// How much of the light from all around reaches each surface, seen from the depth
// picture alone. Answers that share, and how far ahead the surface is.
out vec4 result;
uniform vec2 reach;  // m, and strength

const int LOOKS = 10;

// Where the surface seen in a pixel is: right of, above and ahead of the camera.
vec3 position(ivec2 pixel) {
  pixel = clamp(pixel, ivec2(0), ivec2(frame.viewport.xy) - 1);
  float ahead = ahead_of(texelFetch(drawn_depth, pixel, 0).r);
  vec2 seen = ((vec2(pixel) + 0.5) * frame.viewport.zw * 2.0 - 1.0) * frame.lens.xy;
  return vec3(seen * (frame.lens.z > 0.0 ? ahead : 1.0), ahead);
}

void main() {
  ivec2 pixel = ivec2(gl_FragCoord.xy) * 2;
  vec3 here = position(pixel);
  float ahead = here.z;
  // The flatter of the two neighbours on either side belongs to the same surface.
  ivec2 x = ivec2(1, 0), y = ivec2(0, 1);
  vec3 right = position(pixel + x) - here, left = here - position(pixel - x);
  vec3 up = position(pixel + y) - here, down = here - position(pixel - y);
  vec3 normal = normalize(cross(abs(up.z) < abs(down.z) ? up : down, abs(right.z) < abs(left.z) ? right : left));

  float size = reach.x / (frame.lens.z > 0.0 ? ahead : 1.0);
  vec2 spread = clamp(0.5 * size / frame.lens.xy, frame.viewport.zw * 2.0, vec2(0.2)) * frame.viewport.xy;
// Sixteen turns in squares of 4 × 4 pixels: what occlude.glsl evens out holds each of them once.
  ivec2 cell = ivec2(gl_FragCoord.xy) & 3;
  float turn = float(((cell.x * 5 + cell.y * 7) & 3) * 4 + ((cell.x + cell.y * 2) & 3)) * 0.3927;
  float hidden = 0.0;
  for (int i = 0; i < LOOKS; ++i) {
    float share = (float(i) + 0.5) / float(LOOKS), angle = turn + 2.4 * float(i);
    vec3 away = position(pixel + ivec2(round(vec2(cos(angle), sin(angle)) * spread * share))) - here;
    float distance2 = dot(away, away), above = max(dot(away, normal) - 0.004 * ahead - 0.006, 0.0);
    hidden += above / (distance2 + 0.01) * clamp(1.5 - distance2 / (reach.x * reach.x), 0.0, 1.0);
  }
  float open = clamp(1.0 - 3.2 * reach.y * reach.x * hidden / float(LOOKS), 0.0, 1.0);
  result = vec4(mix(open, 1.0, smoothstep(40.0, 70.0, ahead)), ahead, 0.0, 1.0);
}
