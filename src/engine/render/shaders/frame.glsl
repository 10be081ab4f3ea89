// What all shaders of one picture share. "Place" is a position in the world seen
// from the camera: its axes are the world's, its origin is the eye.

struct Light {
  vec4 place;      // w: range in metres
  vec4 color;      // linear light times energy; w: exponent of the falloff
  vec4 direction;  // the way it shines; w: cosine of a spot's edge, −2 for all around, −3 from infinitely far
  vec4 map;        // the right side of its shadow map in the world; w: half its width at 1 m
                   // or, for six maps all around: side in the texture, half width at 1 m, 0, 0
};

layout(std140) uniform Frame {
  mat4 clip_from_place;
  vec4 camera;             // its position in the world; w: seconds, for what moves by itself
  vec4 camera_right;       // its axes in the world
  vec4 camera_up;
  vec4 camera_back;
  vec4 lens;               // half the width and height seen (at 1 m); 1, or 0 for a parallel view; width of lines in pixels
  vec4 viewport;           // pixels across and down, and 1 / each
  vec4 sun_direction;      // towards the sun
  vec4 sun_color;          // linear light times energy
  vec4 ambient;            // linear light times energy
  vec4 above;              // what arrives of it from the sky,
  vec4 below;              // and from the ground, which the sun lights too
  vec4 fog;                // linear light; w: density per metre
  vec4 depth_range;        // near, far, 1 / log2(1 + far)
  // The sun's shadow maps, nearest first: a vector has a number for each of the four.
  vec4 shadow_splits;      // distances at which they end, m; far beyond for those there are not
  vec4 shadow_texels;      // size of a texel in the world, m
  vec4 shadow_options;     // distance of the last shadow, m; bias and normal bias in texels
  vec4 shadow_size;        // the side of the whole texture, texels, and 1 / it; the same for the lamps' one
  vec4 shadow_right;       // how they lie in the world; their depth runs towards the sun
  vec4 shadow_up;
  vec4 shadow_scale[3];    // from metres along these axes to a place in the texture
  vec4 shadow_shift[3];
  Light lights[32];
} frame;
