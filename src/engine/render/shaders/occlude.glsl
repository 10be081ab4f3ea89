// Darkens what has been drawn by the shares found before, evened out along each surface.
in vec2 at;
out vec4 result;
uniform sampler2D picture;

void main() {
  float ahead = ahead_of(texelFetch(drawn_depth, ivec2(gl_FragCoord.xy), 0).r);
  vec2 texel = 1.0 / vec2(textureSize(picture, 0));
  float sum = 0.0, weight = 0.0001;
  for (int i = 0; i < 16; ++i) {
    vec2 share = texture(picture, at + (vec2(i & 3, i >> 2) - 1.5) * texel).rg;
    float near = max(1.0 - abs(share.g - ahead) / (0.03 * ahead + 0.05), 0.0);
    sum += share.r * near;
    weight += near;
  }
  result = vec4(vec3(weight > 0.001 ? sum / weight : 1.0), 1.0);
}
