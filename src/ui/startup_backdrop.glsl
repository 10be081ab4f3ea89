// The steel sheet behind the start-up plate. A studio lamp comes up from above as
// `studio` rises.
#pragma screen

uniform sampler2D steel_map;
uniform float studio = 0.0;

vec4 fill() {
  vec2 place = (at - 0.5) * size / min(size.x, size.y);
  vec3 steel = texture(steel_map, place * 0.8 + 0.5).rgb;
  float grain = dot(steel, vec3(0.33));

  // Dim at first, with a faint sheen; then a broad pool of warm light around the plate.
  float pool = exp(-dot(place * vec2(1.0, 1.35), place) * 2.2);
  float beam = exp(-pow(abs(place.x + place.y * 0.35) * 1.5, 2.0)) * smoothstep(0.9, -0.6, place.y);
  vec3 dark = vec3(0.04, 0.046, 0.048) + steel * 0.12;
  vec3 lit = steel * mix(vec3(0.2, 0.22, 0.23), vec3(0.84, 0.8, 0.72), pool) + vec3(0.16, 0.14, 0.1) * beam * grain;
  vec3 color = mix(dark, lit, studio) * (1.0 - 0.35 * dot(place, place));
  // Without a little noise, so slow a fall of light would show steps.
  float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  return vec4(color + (noise - 0.5) / 255.0, 1.0);
}
