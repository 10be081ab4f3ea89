// What belongs to one call that draws.
layout(std140) uniform Draw {
  vec4 node_x;      // a pose for all its instances, by rows
  vec4 node_y;
  vec4 node_z;
  vec4 options;     // share shown by dithering (negative: the other pixels), opacity (negative: nothing shines
                    // through), number of lights, of those with shadows
  ivec4 lights[4];  // which of the frame's lights reach it
} draw;
