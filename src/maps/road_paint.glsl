// A line of paint, on a sheet that reaches `margin` beyond it on all sides.
#pragma matt

uniform vec4 tint : color = vec4(1.0);
uniform float margin = 0.4;  // m

#pragma vertex
void shape(inout Vertex vertex) {
  vec3 middle = place_of(vec3(0.0));
  vec2 sheet = vec2(length(place_of(vec3(1.0, 0.0, 0.0)) - middle), length(place_of(vec3(0.0, 0.0, 1.0)) - middle));
  vertex.uv = (vertex.uv - 0.5) * sheet;  // m from the middle
  vertex.uv2 = 0.5 * sheet - margin;
}

#pragma fragment
void paint(inout Look look) {
  vec2 at = uvs.xy, half_size = uvs.zw, pixel = fwidth(at) + 0.0001;
  vec2 covered = (min(at + 0.5 * pixel, half_size) - max(at - 0.5 * pixel, -half_size)) / pixel;
  covered = clamp(covered, 0.0, 1.0);
  look.albedo = tint.rgb;
  look.alpha = 0.9 * covered.x * covered.y;
}
