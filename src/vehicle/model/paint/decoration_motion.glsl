// Decorations on a flexible mount: aerials, and with CLOTH flags.

uniform vec4 tint : color = vec4(1.0);
uniform float metal = 0.0;
uniform float rough = 0.85;
uniform bool use_vertex_color = true;  // linear light
uniform bool textured = false;
uniform sampler2D finish_map : color;
uniform vec4 mount_livery : color = vec4(1.0);  // white: the mount keeps its own paint
uniform bool scorched = false;

uniform vec2 flex_span = vec2(0.1, 1.0);  // m: rigid up to here, and what bends above it
uniform vec2 bend = vec2(0.0);            // of the tip along x and z, m
uniform vec2 cloth_span = vec2(0.0);      // m: where the cloth begins along x, and its width; 0 for none
uniform float airflow = 0.0;              // 0 … 1
uniform float phase = 0.0;

#pragma vertex
void shape(inout Vertex vertex) {
  float along = clamp((vertex.position.y - flex_span.x) / flex_span.y, 0.0, 1.0);
#ifdef CLOTH
  if (cloth_span.y > 0.0) {
    // Waves run from the staff to the free edge and grow on the way.
    float out_there = clamp((vertex.position.x - cloth_span.x) / cloth_span.y, 0.0, 1.0);
    float time = seconds() * mix(2.2, 9.0, airflow) + phase;
    float wave = sin(7.0 * out_there - time) + 0.35 * sin(13.0 * out_there + 4.0 * vertex.position.y - 1.7 * time);
    float reach = (0.012 + 0.07 * airflow) * cloth_span.y * sqrt(out_there);
    vertex.position.z += reach * wave;
    vertex.position.y -= 0.1 * cloth_span.y * out_there * out_there * (1.0 - airflow);
    vertex.normal = normalize(vertex.normal - vec3(cos(7.0 * out_there - time) * reach * 7.0 / cloth_span.y, 0.0, 0.0) *
                                                  sign(vertex.normal.z));
  }
#endif
  vertex.position.xz += bend * along * along;
}

#pragma fragment
void paint(inout Look look) {
  vec3 coat = tint.rgb;
  if (use_vertex_color) coat *= color.rgb;
  if (textured) coat *= texture(finish_map, uvs.xy).rgb;
  if (mount_livery.r + mount_livery.g + mount_livery.b < 2.999)
    coat = mount_livery.rgb * clamp(dot(coat, vec3(2.0)), 0.35, 1.3);
  if (scorched) coat *= vec3(0.053, 0.042, 0.036);
  look.albedo = coat;
  look.metallic = scorched ? 0.1 * metal : metal;
  look.roughness = scorched ? max(rough, 0.9) : rough;
}
