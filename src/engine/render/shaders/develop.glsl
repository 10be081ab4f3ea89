// Turns light into the colours of a screen.
in vec2 at;
out vec4 result;
uniform sampler2D light_map;

void main() {
  // The scene was drawn with its first row at the bottom.
  vec4 light = texture(light_map, vec2(at.x, 1.0 - at.y));
  float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  vec3 color = encoded(bent(light.rgb / max(light.a, 0.0001)));
  result = vec4(color + (noise - 0.5) / 255.0, light.a);
}
