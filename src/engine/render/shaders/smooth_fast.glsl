// Softens stairs in a finished picture: one blurred look along each edge.
in vec2 at;
out vec4 result;
uniform sampler2D picture;

float brightness(vec3 color) { return dot(color, vec3(0.299, 0.587, 0.114)); }

void main() {
  vec2 texel = 1.0 / vec2(textureSize(picture, 0));
  vec4 middle = texture(picture, at);
  float nw = brightness(texture(picture, at + vec2(-0.5, -0.5) * texel).rgb);
  float ne = brightness(texture(picture, at + vec2(0.5, -0.5) * texel).rgb);
  float sw = brightness(texture(picture, at + vec2(-0.5, 0.5) * texel).rgb);
  float se = brightness(texture(picture, at + vec2(0.5, 0.5) * texel).rgb);
  float m = brightness(middle.rgb);
  float low = min(m, min(min(nw, ne), min(sw, se))), high = max(m, max(max(nw, ne), max(sw, se)));

  // Along the edge, across the steepest change.
  vec2 along = vec2(sw + se - nw - ne, nw + sw - ne - se);
  along /= max(min(abs(along.x), abs(along.y)) * 4.0, 0.02);
  along = clamp(along, -4.0, 4.0) * texel;
  vec4 close = 0.5 * (texture(picture, at - along / 6.0) + texture(picture, at + along / 6.0));
  vec4 wide = 0.5 * close + 0.25 * (texture(picture, at - along * 0.5) + texture(picture, at + along * 0.5));
  float reached = brightness(wide.rgb);
  vec4 soft = reached < low || reached > high ? close : wide;  // too far: it met something else
  result = high - low < max(0.04, high * 0.12) ? middle : soft;
}
