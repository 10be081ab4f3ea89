// Softens stairs in a finished picture: follows every edge to both its ends, and
// moves the pixel's sample across it by as much as a straight line would.
in vec2 at;
out vec4 result;
uniform sampler2D picture;

const int STEPS = 8;

float seen(vec2 place) { return dot(textureLod(picture, place, 0.0).rgb, vec3(0.299, 0.587, 0.114)); }

void main() {
  vec2 texel = 1.0 / vec2(textureSize(picture, 0));
  vec4 middle = texture(picture, at);
  float m = dot(middle.rgb, vec3(0.299, 0.587, 0.114));
  float n = seen(at + vec2(0.0, -texel.y)), s = seen(at + vec2(0.0, texel.y));
  float w = seen(at + vec2(-texel.x, 0.0)), e = seen(at + vec2(texel.x, 0.0));
  float low = min(m, min(min(n, s), min(w, e))), high = max(m, max(max(n, s), max(w, e)));
  if (high - low < max(0.035, high * 0.1)) {
    result = middle;
    return;
  }

  float nw = seen(at - texel), se = seen(at + texel);
  float ne = seen(at + vec2(texel.x, -texel.y)), sw = seen(at + vec2(-texel.x, texel.y));
  float across_rows = abs(n + s - 2.0 * m) * 2.0 + abs(ne + se - 2.0 * e) + abs(nw + sw - 2.0 * w);
  float across_columns = abs(w + e - 2.0 * m) * 2.0 + abs(nw + ne - 2.0 * n) + abs(sw + se - 2.0 * s);
  bool level = across_rows >= across_columns;  // the edge runs along the rows

  float before = level ? n : w, after = level ? s : e;
  float side = abs(before - m) >= abs(after - m) ? -1.0 : 1.0;
  float other = side < 0.0 ? before : after, border = 0.5 * (m + other), change = 0.25 * abs(other - m);
  vec2 over = (level ? vec2(0.0, texel.y) : vec2(texel.x, 0.0)) * side;
  vec2 along = level ? vec2(texel.x, 0.0) : vec2(0.0, texel.y);

  // Between the two rows both mix evenly; where the mix leaves their mean, the edge ends.
  vec2 line = at + over * 0.5;
  float back = 0.0, ahead = 0.0, end_back = 0.0, end_ahead = 0.0;
  for (int i = 0; i < STEPS; ++i) {
    float stride = i < 3 ? 1.0 : i < 6 ? 2.0 : 4.0;
    if (abs(end_back) < change) end_back = seen(line - along * (back += stride)) - border;
    if (abs(end_ahead) < change) end_ahead = seen(line + along * (ahead += stride)) - border;
  }
  float nearest = min(back, ahead), end = back < ahead ? end_back : end_ahead;
  bool belongs = (end < 0.0) != (m < border);  // the line bends to this pixel's side there
  float shift = belongs ? 0.5 - nearest / (back + ahead) : 0.0;

  // Single bright or dark pixels are calmed by their neighbours.
  float mean = (2.0 * (n + s + w + e) + nw + ne + sw + se) / 12.0;
  float lonely = clamp(abs(mean - m) / (high - low), 0.0, 1.0);
  lonely = smoothstep(0.0, 1.0, lonely);
  result = texture(picture, at + over * max(shift, 0.6 * lonely * lonely));
}
