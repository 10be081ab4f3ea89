// How much of the light from all around reaches each surface, seen from the depth
// picture alone. Answers that share, and how far ahead the surface is.
in vec2 at;
out vec4 result;
uniform vec2 reach;  // m, and strength

const int LOOKS = 10;

// Where the surface seen at a place of the picture is: right of, above and ahead of the camera.
vec3 position(vec2 place) {
  ivec2 pixel = clamp(ivec2(place * frame.viewport.xy), ivec2(0), ivec2(frame.viewport.xy) - 1);
  float ahead = ahead_of(texelFetch(drawn_depth, pixel, 0).r);
  vec2 seen = ((vec2(pixel) + 0.5) * frame.viewport.zw * 2.0 - 1.0) * frame.lens.xy;
  return vec3(seen * (frame.lens.z > 0.0 ? ahead : 1.0), ahead);
}

void main() {
  vec3 here = position(at);
  float ahead = here.z;
  // The flatter of the two neighbours on either side belongs to the same surface.
  vec2 x = vec2(frame.viewport.z, 0.0), y = vec2(0.0, frame.viewport.w);
  vec3 right = position(at + x) - here, left = here - position(at - x);
  vec3 up = position(at + y) - here, down = here - position(at - y);
  vec3 normal = normalize(cross(abs(up.z) < abs(down.z) ? up : down, abs(right.z) < abs(left.z) ? right : left));

  float size = reach.x / (frame.lens.z > 0.0 ? ahead : 1.0);
  vec2 spread = clamp(0.5 * size / frame.lens.xy, frame.viewport.zw * 2.0, vec2(0.2));
// Sixteen turns in squares of 4 × 4 pixels: what occlude.glsl evens out holds each of them once.
  ivec2 cell = ivec2(gl_FragCoord.xy) & 3;
  float turn = float(((cell.x * 5 + cell.y * 7) & 3) * 4 + ((cell.x + cell.y * 2) & 3)) * 0.3927;
  float hidden = 0.0;
  for (int i = 0; i < LOOKS; ++i) {
    float share = (float(i) + 0.5) / float(LOOKS), angle = turn + 2.4 * float(i);
    vec3 away = position(at + vec2(cos(angle), sin(angle)) * spread * share) - here;
    float distance2 = dot(away, away), above = max(dot(away, normal) - 0.004 * ahead - 0.006, 0.0);
    hidden += above / (distance2 + 0.01) * clamp(1.5 - distance2 / (reach.x * reach.x), 0.0, 1.0);
  }
  float open = clamp(1.0 - 3.2 * reach.y * reach.x * hidden / float(LOOKS), 0.0, 1.0);
  result = vec4(mix(open, 1.0, smoothstep(40.0, 70.0, ahead)), ahead, 0.0, 1.0);
}
