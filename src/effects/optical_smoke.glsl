// A smoke screen: an egg of smoke, densest in its middle, with billows for a surface. Its
// inner faces are drawn, so that it also surrounds whoever stands in it.
#pragma reads_depth
uniform int quality = 3;
uniform vec3 center;
uniform vec3 inverse_radii = vec3(1.0);
uniform float density = 1.0;        // per metre in the middle
uniform float phase = 0.0;          // its surface drifts with it
uniform float display_alpha = 1.0;
uniform float detail_weight = 1.0;  // 0: a smooth egg
uniform sampler2D billows;

#pragma fragment
#pragma unshaded
vec4 billows_at(vec3 at, vec3 weight) {
  return texture(billows, at.zy) * weight.x + texture(billows, at.xz) * weight.y + texture(billows, at.xy) * weight.z;
}

void paint(inout Look look) {
  look.albedo = vec3(0.0);
  // In the cloud's own space it is a ball of radius 1.
  vec3 ray = frame.lens.z > 0.0 ? normalize(place) : -frame.camera_back.xyz;
  vec3 eye = frame.lens.z > 0.0 ? vec3(0.0) : place - ray * dot(place, ray);
  vec3 from = (eye + frame.camera.xyz - center) * inverse_radii, way = ray * inverse_radii;
  float steep = dot(way, way), middle = -dot(from, way) / steep;
  float inside = 1.0 - dot(from + way * middle, from + way * middle);
  float half_way = sqrt(max(inside, 0.0) / steep);
  float behind = ahead_behind() / max(-dot(frame.camera_back.xyz, ray), 0.01);
  float entry = max(0.0, middle - half_way), end = min(behind, middle + half_way);
  if (inside <= 0.0 || end <= entry) {
    look.alpha = 0.0;
    return;
  }
  float a = entry - middle, b = end - middle;
  float thickness = max((end - entry) * (inside - steep * (a * a + a * b + b * b) / 3.0), 0.0);

  // From within, the nearest wisps are those that are seen.
  float within = clamp(1.0 - dot(from, from), 0.0, 1.0);
  vec3 surface = from + way * (entry + within * min(1.5, end - entry));
  vec3 out_of_it = normalize(surface * inverse_radii);
  vec3 weight = out_of_it * out_of_it;
  weight *= weight;
  weight /= weight.x + weight.y + weight.z;
  vec3 at = surface / inverse_radii * 0.085 + vec3(phase * 0.11, -phase * 0.07, phase * 0.05);
  vec4 billow = billows_at(at, weight);
  if (quality >= 2) billow = mix(billow, billows_at(at * 2.6 + vec3(0.3, phase * 0.2, 0.7), weight), 0.42);
  billow = mix(vec4(0.5, 0.5, 0.7, 0.8), billow, detail_weight);
  // Large lumps make a cloud of the egg.
  float lump = quality >= 1 ? billows_at(at * 1.35 + 0.3, weight).w : 0.8;
  float hollow = 1.0 - mix(pow(lump, 3.0), pow(billow.w, 2.5), 0.4);
  hollow *= mix(0.4, 0.8, smoothstep(0.1, 0.6, surface.y));  // at its foot it closes the ground off
  float body = clamp((1.35 * inside - 2.3 * hollow + 0.5) / inside, 0.0, 1.1);
  float depth = density * thickness * mix(body, 0.6 + 0.5 * billow.w, within);

  vec3 bump = vec3(billow.xy * 2.0 - 1.0, 0.0);
  vec3 relief = bump.zyx * weight.x + bump.xzy * weight.y + bump.xyz * weight.z;
  vec3 facing = normalize(out_of_it + relief * 0.75);
  // Light wanders far in white smoke: its dark side is not dark.
  float sun = clamp(0.56 + 0.44 * dot(facing, frame.sun_direction.xyz), 0.0, 1.0) * (0.6 + 0.45 * billow.z);
  float sky = 0.62 + 0.38 * facing.y;
  // Against the light its thin rims shine.
  float rim = exp(-1.5 * depth) * max(dot(ray, frame.sun_direction.xyz), 0.0);
  sun = mix(sun, 0.5, within);
  vec3 tone = vec3(0.62, 0.61, 0.59) * mix(0.72, 1.06, smoothstep(0.0, 0.8, surface.y + 0.5 * billow.w - 0.35));
  look.emission = tone * (frame.sun_color.rgb * (0.85 * sun + 0.6 * rim) +
                          frame.ambient.rgb * (0.85 * sky * (0.5 + 0.5 * billow.z)) + 0.2 * frame.fog.rgb);
  look.alpha = (1.0 - exp(-depth)) * display_alpha;
}
