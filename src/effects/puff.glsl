// A puff of smoke, dust or fire. It always faces the camera, is lit from where the light
// comes, cools from fire to smoke, and tears into shreds instead of fading.
uniform sampler2D heaps;
uniform float heat = 0.0;
uniform float cooling = 10.0;
uniform float fire = 0.0;     // 1: nothing but fire; it leaves no smoke
uniform float stretch = 0.0;  // times longer for each m/s
uniform vec4 ground = vec4(0.0);  // a plane that it thins out towards
uniform float body = 4.5;     // how soon it hides what is behind it
uniform float low = 0.0;      // 1: it keeps to the ground, where an evening's sun seldom gets

#pragma vertex
out vec3 tone;       // of its smoke
out vec4 to_sun;     // in the puff's own axes: to the right, up, to the eye; w: temperature
out vec3 lamp_tone;  // what all lamps around give together
out vec2 to_lamps;
out vec2 softness;   // levels by which the picture is coarser than it could be; the share of the sun it gets
out vec4 wear;       // what is torn away by now, the opacity, its thickness and height above the ground in metres

void shape(inout Vertex vertex) {
  vec3 middle = place_of(vec3(0.0)), along = place_of(vec3(0.0, 1.0, 0.0)) - middle;
  float size = length(along);
  vec3 to_eye = frame.lens.z > 0.0 ? -normalize(middle) : frame.camera_back.xyz;

  // What burns is larger than the smoke it leaves.
  float share = instance_custom.y, chance = instance_custom.z;
  float burning = heat * exp(-cooling * share) * (0.7 + 0.6 * chance), wide = size * (1.0 + 0.45 * clamp(burning, 0.0, 1.5));

  // Upright along its flight when it is stretched, else turned by its angle.
  float turn = instance_custom.x;
  vec3 right = frame.camera_right.xyz * cos(turn) + frame.camera_up.xyz * sin(turn);
  vec3 up = frame.camera_up.xyz * cos(turn) - frame.camera_right.xyz * sin(turn);
  float longer = 1.0;
  if (stretch > 0.0) {
    vec3 seen = along / size - to_eye * dot(along / size, to_eye);
    float across = length(seen);
    if (across > 0.02) {
      up = seen / across;
      right = cross(up, to_eye);
    }
    longer += stretch * instance_custom.w * across;
  }
  vertex.sway = (right * vertex.position.x + up * (vertex.position.y * longer)) * wide;
  // A flash swallows what stands within it: a flat one would leave all that is a little nearer black.
  vertex.sway += to_eye * min(0.3 * wide, 0.2 * length(middle)) * clamp(burning - 1.0, 0.0, 1.0);
  vertex.position = vec3(0.0);

  tone = linear_light(instance_tint.rgb);
  vec3 sun = frame.sun_direction.xyz;
  to_sun.xyz = vec3(dot(sun, right), dot(sun, up), dot(sun, to_eye));
  to_sun.xyz = normalize(to_sun.xyz + 0.35 * vec3(right.y, up.y, to_eye.y));  // the sky adds from above

  lamp_tone = vec3(0.0);
  to_lamps = vec2(0.0);
  for (int i = 0; i < int(draw.options.z); ++i) {
    Light lamp = frame.lights[draw.lights[i / 4][i % 4]];
    if (lamp.direction.w < -2.5) continue;
    vec3 away = lamp.place.xyz - middle;
    float far = length(away), share = far / lamp.place.w, ending = clamp(1.0 - share * share, 0.0, 1.0);
    vec3 light = lamp.color.rgb * (ending * ending * pow(max(far, 0.5 + 0.3 * size), -lamp.color.w));
    if (lamp.direction.w > -1.5) light *= smoothstep(lamp.direction.w, mix(lamp.direction.w, 1.0, 0.35), -dot(away, lamp.direction.xyz) / far);
    lamp_tone += light;
    to_lamps += vec2(dot(away, right), dot(away, up)) / far * dot(light, vec3(0.4));
  }
  to_lamps /= max(dot(lamp_tone, vec3(0.4)), 0.0001);
  // Eyes get used to a lamp close by: all in its beam would be nothing but white.
  lamp_tone /= 1.0 + dot(lamp_tone, vec3(0.33)) / 1.2;

  to_sun.w = burning;
  wear = vec4(mix(0.1, 0.8, share * share * (1.6 - 0.6 * share)), instance_tint.a, 0.3 * size, 1.0);
  if (ground.xyz != vec3(0.0)) wear.w = dot(ground.xyz, middle + vertex.sway + frame.camera.xyz) - ground.w;
  wear.y = max(wear.y, clamp(1.5 * to_sun.w - 0.3, 0.0, 0.6));  // fire is no thinner than its smoke will be

  // A near one shows no finer lumps than a far one: it would look like rock.
  float tall = wide / max(length(middle), 0.1) / frame.lens.y;  // a share of the view's height
  softness.x = max(0.0, log2(tall * frame.viewport.y / 128.0) + 0.7 * log2(8.0 * tall));
  softness.y = mix(1.0, smoothstep(0.0, 0.5, sun.y), low);

  // One of the four pictures, and either of its sides.
  vec2 at = vertex.uv;
  int pick = int(chance * 4.0) % 4;
  vertex.uv = (at + vec2(pick % 2, pick / 2)) * 0.5;
}

#pragma fragment
#pragma unshaded
in vec3 tone;
in vec4 to_sun;
in vec3 lamp_tone;
in vec2 to_lamps;
in vec4 wear;
in vec2 softness;

void paint(inout Look look) {
  vec4 heap = texture(heaps, uvs.xy, softness.x);
  vec2 side = heap.xy * 2.0 - 1.0;
  float openness = heap.z, density = heap.w;

  float lit = clamp(0.42 + 0.95 * dot(side, to_sun.xy) + 0.22 * to_sun.z, 0.0, 1.0) * (0.35 + 0.85 * openness);
  // Light finds its way through thin smoke.
  lit = mix(lit, 0.5, max(0.7 * wear.x * wear.x, 0.85 - 0.5 * body * wear.y));
  float lamps = clamp(0.45 + 0.7 * dot(side, to_lamps), 0.0, 1.0) * (0.5 + 0.6 * openness);
  // Against the sun its thin rims shine.
  float through = max(-to_sun.z, 0.0) * (1.0 - density) * 1.6;
  vec3 light = tone * ((0.3 + 0.4 * openness) * frame.ambient.rgb + 0.2 * frame.fog.rgb + lamps * lamp_tone +
                       lit * 0.35 * frame.ambient.rgb + (0.7 * lit + through) * softness.y * frame.sun_color.rgb);

  // Fire shines out of the heap's heart and dies in its creases first.
  float t = to_sun.w * (1.35 * openness + 0.45 * density - 0.6), g = max(0.0, t - 0.22);
  g /= 1.0 + 0.45 * g;
  vec3 flame = vec3(3.2, 0.42 + 1.35 * g, 0.7 * g * g) * (g * (0.35 + g));
  float cold = clamp(3.0 * (tone.b - 0.8 * tone.r), 0.0, 1.0);  // steel on steel may flash blue
  light = light * (1.0 - clamp(t, 0.0, 1.0)) + mix(flame, tone * flame.r, cold);

  look.albedo = vec3(0.0);
  look.emission = light;
  // Near the ground it is as thin as when it is old: no plane cuts it.
  float torn = clamp(1.7 * (density - max(wear.x, 1.0 - wear.w)), 0.0, 1.0);
  torn *= mix(1.0, smoothstep(0.3, 0.9, t), fire);
  look.alpha = 1.0 - exp(-body * wear.y * torn);
#ifdef READS_DEPTH
  // It ends softly where it meets the ground or a wall.
  look.alpha *= clamp((ahead_behind() + dot(frame.camera_back.xyz, place)) / wear.z, 0.0, 1.0);
#endif
}
