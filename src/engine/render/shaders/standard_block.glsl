// The numbers of a standard material.
layout(std140) uniform Inputs {
  vec4 albedo;    // linear light
  vec4 emission;  // w: vertex colours are 0 ignored, 1 linear light, 2 colours as seen
  vec4 finish;    // metallic, roughness, specular, strength of the normal map
  vec4 mapping;   // repeats along three axes; w: sharpness between projections
  vec4 options;   // alpha below which it is cut out; distances of no and of full presence, m; width of a soft end, m
};
