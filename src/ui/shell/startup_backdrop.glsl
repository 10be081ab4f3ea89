// The steel sheet behind the start-up plate. A studio lamp comes up from above as
// `studio` rises.
#pragma screen

uniform sampler2D steel_map;
uniform float studio = 0.0;

vec4 fill() {
  vec2 place = (at - 0.5) * size / min(size.x, size.y);
  vec3 enamel = texture(steel_map, place * 0.8 + 0.5).rgb;
  vec3 steel = vec3(0.78, 0.84, 0.84) * pow(enamel, vec3(3.0));  // bare: darker, its marks plainer

  // Dim at first, with a faint sheen; then a broad pool of light around the plate, warm
  // where it comes from.
  float pool = exp(-dot(place * vec2(1.0, 1.35), place) * 2.2);
  float beam = exp(-pow(abs(place.x + place.y * 0.35) * 1.5, 2.0)) * (1.0 - smoothstep(-0.6, 0.9, place.y));
  vec3 dark = vec3(0.035, 0.041, 0.043) + steel * 0.1;
  vec3 lit = steel * (mix(vec3(0.13), vec3(0.5), pool) + vec3(0.2, 0.16, 0.1) * beam);
  vec3 color = mix(dark, lit, studio) * (1.0 - 0.35 * dot(place, place));
  // Without a little noise, so slow a fall of light would show steps.
  float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  return vec4(color + (noise - 0.5) / 255.0, 1.0);
}
