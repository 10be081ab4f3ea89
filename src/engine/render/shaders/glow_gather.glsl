// What is brighter than white shines on, and a small share of everything else.
in vec2 at;
out vec4 result;
uniform sampler2D picture;
uniform float bloom;

void main() {
  vec2 texel = 1.0 / vec2(textureSize(picture, 0));
  vec3 sum = vec3(0.0);
  // A single pixel as bright as the sun must not flicker: each sample is weighed down by its brightness.
  float weight = 0.0;
  for (int i = 0; i < 4; ++i) {
    vec3 light = texture(picture, at + (vec2(i & 1, i >> 1) * 2.0 - 1.0) * texel).rgb;
    float share = 1.0 / (1.0 + max(max(light.r, light.g), light.b));
    sum += (max(light - 1.0, 0.0) + light * bloom) * share;
    weight += share;
  }
  result = vec4(sum / weight, 1.0);
}
