in vec2 at;
out vec4 result;
uniform sampler2D picture;

void main() {
  vec2 texel = 1.0 / vec2(textureSize(picture, 0));
  vec3 sum = texture(picture, at).rgb * 4.0;
  for (int i = 0; i < 4; ++i) sum += texture(picture, at + (vec2(i & 1, i >> 1) * 2.0 - 1.0) * texel).rgb;
  result = vec4(sum / 8.0, 1.0);
}
