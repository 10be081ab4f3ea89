// What a shell leaves on a surface. An instance's colour is the stain's; its numbers are
// the opacity, the pattern and an angle of its own.

#pragma vertex
out vec4 mark;
out vec2 own;

void shape(inout Vertex vertex) {
  mark = instance_custom;
  own = vertex.uv * 2.0 - 1.0;
  // A little nearer to the eye than it lies, so that uneven ground does not swallow it.
  vec3 middle = place_of(vertex.position);
  vertex.sway = -middle * min(0.12 / max(length(middle), 0.1), 0.02);
}

#pragma fragment
in vec4 mark;
in vec2 own;

// Smooth and different for every mark; repeats around the middle.
float wobble(float angle, float seed) {
  return sin(angle * 3.0 + seed) * 0.5 + sin(angle * 7.0 - seed * 2.3) * 0.3 + sin(angle * 13.0 + seed * 4.1) * 0.2;
}

float grain(vec2 at) {
  vec2 cell = floor(at), part = fract(at);
  part *= part * (3.0 - 2.0 * part);
  vec4 corner = fract(sin(vec4(dot(cell, vec2(12.99, 78.23)), dot(cell + vec2(1.0, 0.0), vec2(12.99, 78.23)),
                               dot(cell + vec2(0.0, 1.0), vec2(12.99, 78.23)), dot(cell + 1.0, vec2(12.99, 78.23)))) * 4375.85);
  return mix(mix(corner.x, corner.y, part.x), mix(corner.z, corner.w, part.x), part.y);
}

float bell(float x) { return exp(-x * x); }

void paint(inout Look look) {
  float far = length(own), angle = atan(own.y, own.x), seed = mark.z;
  float edge = far * (1.0 + 0.16 * wobble(angle, seed));
  float rough = grain(own * 6.0 + seed * 3.0) * 0.6 + grain(own * 15.0 + seed) * 0.4;
  int pattern = int(mark.y + 0.5);

  // Scorched or scraped ground; darker towards the middle.
  float shown = (1.0 - smoothstep(0.25, 0.95, edge + 0.35 * (rough - 0.5))) * 0.85;
  vec3 tone = color.rgb;
  if (pattern == 1) {  // a crater: dark bottom, a rim of fresh soil, rays thrown outward
    float rim = bell((edge - 0.5) / 0.1);
    float rays = smoothstep(0.1, 0.7, wobble(angle * 2.0, seed * 1.7) + 0.5 * (rough - 0.4)) * smoothstep(0.45, 0.6, far) * (1.0 - smoothstep(0.6, 0.98, far));
    shown = max(shown * (1.0 - smoothstep(0.42, 0.6, edge)), max(rim * 0.9, rays * 0.55));
    tone *= mix(0.5, 1.5, clamp(rim * (0.6 + 0.8 * rough) + 0.3 * rays, 0.0, 1.0));
    look.normal = normalize(look.normal + vec3(own.x, 0.0, -own.y) * (rim * 0.4));
  } else if (pattern == 2) {  // broken out of stone: a pale, sharp hole with cracks
    float hole = 1.0 - smoothstep(0.42, 0.5, edge + 0.3 * (rough - 0.5));
    float cracks = smoothstep(0.93, 1.0, abs(sin(angle * 2.5 + seed + rough * 0.8))) * (1.0 - smoothstep(0.3, 0.95, far));
    shown = max(max(hole * 0.95, cracks * 0.8), shown * 0.35);
    tone *= mix(1.0, 0.75 + 0.9 * rough, hole);
  } else if (pattern == 3) {  // a small hole in a ring of soot
    float hole = 1.0 - smoothstep(0.12, 0.17, edge), ring = bell((edge - 0.38) / 0.2);
    shown = max(hole, ring * 0.75);
    tone *= mix(0.7, 0.15, hole);
  }
  look.albedo = pow(tone, vec3(2.2));
  look.roughness = 0.95;
  look.alpha = clamp(shown, 0.0, 1.0) * mark.x * color.a;
}
