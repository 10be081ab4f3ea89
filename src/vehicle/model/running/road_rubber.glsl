// Tyres. The mesh has a radius of 0.5; its axle lies along x.

uniform vec4 rubber_tint : color = vec4(0.13, 0.13, 0.125, 1.0);
uniform float bead_radius = 0.27;  // where the rim begins
uniform bool tread_face = false;
uniform float dirt = 0.0;   // 0 clean … 1 caked
uniform float water = 0.0;  // 0 dry … 1 soaked
uniform vec2 ground = vec2(-1.0, 0.0);  // in y and z from the axle: a flat tyre lies on it

#pragma own_space
#pragma vertex

void shape(inout Vertex vertex) {
  float near = length(ground);
  vec2 down = ground / near;
  float low = dot(vertex.position.yz, down);
  vertex.position.yz -= max(low - near, 0.0) * down;
  vertex.position.x *= 1.0 + max(0.5 - near, 0.0) * 2.2 * smoothstep(0.2, 0.45, low);  // its walls give way
}

#pragma fragment

float grain(vec2 p) {
  return fract(sin(dot(floor(p), vec2(12.9898, 78.233))) * 43758.5453);
}

void paint(inout Look look) {
#ifndef DEPTH_ONLY
  float out_from_axle = length(own_position.yz), turn = atan(own_position.y, own_position.z);
  vec3 rubber = rubber_tint.rgb;
  if (tread_face) {
    rubber *= 1.18;  // worn by the road
  } else {
    // Ribs that the mould has left, and a paler ring above the bead.
    rubber *= 0.92 + 0.1 * smoothstep(0.2, 0.8, abs(fract(out_from_axle * 46.0) - 0.5) * 2.0);
    rubber *= 1.0 + 0.2 * (1.0 - smoothstep(0.0, 0.025, abs(out_from_axle - bead_radius - 0.06)));
  }
  float spots = mix(grain(vec2(turn * 19.0, own_position.x * 70.0)),
                    grain(vec2(turn * 47.0, out_from_axle * 160.0)), 0.5);
  // Mud stays between the lugs and on the shoulder; the road wears it off the tread.
  float low = tread_face ? (1.0 - smoothstep(0.47, 0.5, out_from_axle)) * 0.75 + 0.25
                         : smoothstep(0.3, 0.45, out_from_axle) * 0.6 + 0.4;
  float soil = clamp(dirt * low * (0.55 + 0.9 * spots), 0.0, 0.94);
  vec3 earth = mix(vec3(0.30, 0.245, 0.17), vec3(0.115, 0.088, 0.06), water);
  look.albedo = mix(rubber * mix(1.0, 0.7, water), earth, soil);
  look.roughness = mix(mix(0.92, 0.4, water), mix(1.0, 0.5, water), soil);
#endif
}
