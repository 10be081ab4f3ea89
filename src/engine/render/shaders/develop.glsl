// Turns light into the colours of a screen.
in vec2 at;
out vec4 result;
uniform sampler2D picture;  // light, its first row at the bottom
#ifdef GLOW
uniform sampler2D glow_map;
uniform float glow;
#endif
#ifdef MOONLIGHT
uniform float moonlight;

// Eyes that are used to the dark see shapes in it, but no colours; what is lit well keeps most of its own.
vec3 moonlit(vec3 color) {
  float brightness = dot(color, vec3(0.25, 0.6, 0.15));
  float dim = moonlight * (1.0 - 0.75 * smoothstep(0.1, 0.6, max(max(color.r, color.g), color.b)));
  float seen = brightness * (1.0 + 0.45 * max(1.0 - 5.0 * brightness, 0.0));
  return mix(color, seen * vec3(0.55, 0.92, 1.75), dim);
}
#endif

void main() {
  vec2 place = vec2(at.x, 1.0 - at.y);
  vec4 light = texture(picture, place);
#ifdef GLOW
  light.rgb += texture(glow_map, place).rgb * glow;
#endif
  float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  vec3 color = bent(light.rgb / max(light.a, 0.0001));
#ifdef MOONLIGHT
  color = moonlit(color);
#endif
  color = encoded(color);
  result = vec4(color + (noise - 0.5) / 255.0, light.a);
}
