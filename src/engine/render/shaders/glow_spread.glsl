in vec2 at;
out vec4 result;
uniform sampler2D picture;

void main() {
  vec2 texel = 1.0 / vec2(textureSize(picture, 0));
  vec3 sum = vec3(0.0);
  for (int i = 0; i < 4; ++i) {
    vec2 corner = vec2(i & 1, i >> 1) * 2.0 - 1.0;
    sum += texture(picture, at + corner * 0.5 * texel).rgb * 2.0;
    sum += texture(picture, at + (i < 2 ? vec2(corner.x, 0.0) : vec2(0.0, corner.x)) * texel).rgb;
  }
  result = vec4(sum / 12.0, 1.0);
}
