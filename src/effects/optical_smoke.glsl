// Smoke screens that touch, drawn as one wall. Each cloud is an egg of smoke, densest in its
// middle, and billows make its surface. The inner faces of a box around them are drawn, so that
// they also surround whoever stands in them.
#pragma reads_depth
uniform int quality = 3;
uniform int count = 0;
uniform vec4 centers[16];            // w: density per metre in the middle
uniform vec4 inverse_radii[16];
uniform float phase = 0.0;          // the billows drift with it
uniform float detail_weight = 1.0;  // 0: without small ones
uniform sampler2D billows;

#pragma fragment
#pragma unshaded
// Each picture is also moved by what it can't see, or a steep place would be streaked.
vec4 billows_at(vec3 at, vec3 weight) {
  return texture(billows, at.zy + 0.6 * at.x) * weight.x + texture(billows, at.xz + 0.6 * at.y) * weight.y +
         texture(billows, at.xy + 0.6 * at.z) * weight.z;
}

void paint(inout Look look) {
  look.albedo = vec3(0.0);
  vec3 ray = frame.lens.z > 0.0 ? normalize(place) : -frame.camera_back.xyz;
  vec3 eye = (frame.lens.z > 0.0 ? vec3(0.0) : place - ray * dot(place, ray)) + frame.camera.xyz;
  float behind = ahead_behind() / max(-dot(frame.camera_back.xyz, ray), 0.01);

  // What all clouds together put into the way, and where one sees its surface: they share it by
  // how much of each is seen, so that there is no seam between them.
  float depth = 0.0, heart = 0.0, within = 0.0, nearest = 1e6, shares = 0.0, entrance = 0.0;
  vec3 outward = vec3(0.0);
  for (int i = 0; i < count; ++i) {
    // In the cloud's own space it is a ball of radius 1.
    vec3 from = (eye - centers[i].xyz) * inverse_radii[i].xyz, way = ray * inverse_radii[i].xyz;
    float steep = dot(way, way), middle = -dot(from, way) / steep;
    float inside = 1.0 - dot(from + way * middle, from + way * middle);
    float half_way = sqrt(max(inside, 0.0) / steep);
    float entry = max(0.0, middle - half_way), end = min(behind, middle + half_way);
    float a = entry - middle, b = end - middle;
    float passed = centers[i].w * (end - entry) * (inside - steep * (a * a + a * b + b * b) / 3.0);
    if (inside <= 0.0 || end <= entry || passed <= 0.0) continue;
    depth += passed;
    heart += inside * inside;
    within = max(within, 1.0 - dot(from, from));
    float nearer = min(nearest, entry), kept = exp(0.4 * (nearer - nearest));
    float share = min(passed, 2.0) * exp(0.4 * (nearer - entry));
    vec3 at = from + way * entry;
    outward = outward * kept + normalize(at * inverse_radii[i].xyz) * share;
    entrance = entrance * kept + entry * share;
    shares = shares * kept + share;
    nearest = nearer;
  }
  if (depth <= 0.0) {
    look.alpha = 0.0;
    return;
  }
  // From within one sees the wisps that are near, and where the light comes from.
  vec3 surface = eye + ray * (entrance / shares + 4.0 * within);
  outward = normalize(mix(outward / shares, ray, within) + vec3(0.0, 0.001, 0.0));

  vec3 weight = outward * outward;
  weight *= weight;
  weight /= weight.x + weight.y + weight.z;
  vec3 at = surface * 0.085 + vec3(phase * 0.11, -phase * 0.07, phase * 0.05);
  vec4 lump = quality >= 1 ? billows_at(at * 0.6 + 0.3, weight) : vec4(0.5, 0.5, 0.6, 0.7), billow = billows_at(at, weight);
  if (quality >= 2) billow = mix(billow, billows_at(at * 2.6 + vec3(0.3, phase * 0.2, 0.7), weight), 0.35);
  billow = mix(vec4(0.5, 0.5, 0.7, 0.8), billow, detail_weight);
  // Large lumps break its outline.
  float hollow = 1.0 - mix(lump.w, billow.w, 0.35);
  float body = smoothstep(0.0, 0.3, sqrt(heart) - 1.5 * hollow + 0.1);
  depth *= mix(2.0 * body, 0.6 + 0.5 * billow.w, within);

  vec3 bump = vec3(1.2 * lump.xy + billow.xy - 1.1, 0.0);
  vec3 relief = bump.zyx * weight.x + bump.xzy * weight.y + bump.xyz * weight.z;
  vec3 facing = normalize(outward + relief * 0.55);
  float open = 0.5 * (lump.z + billow.z);
  // Light wanders far in white smoke: its dark side is not dark, but little of it gets to the foot.
  float sun = clamp(0.5 + 0.5 * dot(facing, frame.sun_direction.xyz), 0.0, 1.0) * (0.35 + 0.8 * open);
  float sky = 0.6 + 0.4 * facing.y;
  // Against the light its thin rims shine.
  float rim = exp(-1.5 * depth) * max(dot(ray, frame.sun_direction.xyz), 0.0);
  sun = mix(sun, 0.1 + 0.25 * (lump.w + billow.w) + 0.1 * ray.y, within);
  vec3 tone = vec3(0.62, 0.61, 0.59) * (0.7 + 0.3 * smoothstep(-0.6, 0.9, outward.y + 0.5 * lump.w));
  look.emission = tone * (frame.sun_color.rgb * (0.95 * sun + 0.6 * rim) +
                          frame.ambient.rgb * (0.85 * sky * (0.4 + 0.65 * open)) + 0.2 * frame.fog.rgb);
  look.alpha = 1.0 - exp(-depth);
}
