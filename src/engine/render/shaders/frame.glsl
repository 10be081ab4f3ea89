// What all shaders of one picture share. "Place" is a position in the world seen
// from the camera: its axes are the world's, its origin is the eye.

struct Light {
  vec4 place;      // w: range in metres
  vec4 color;      // linear light times energy; w: exponent of the falloff
  vec4 direction;  // the way it shines; w: cosine of a spot's edge, −2 for all around, −3 from infinitely far
};

layout(std140) uniform Frame {
  mat4 clip_from_place;
  vec4 camera;             // its position in the world; w: seconds, for what moves by itself
  vec4 camera_right;       // its axes in the world
  vec4 camera_up;
  vec4 camera_back;
  vec4 lens;               // half the width and height seen (at 1 m); 1, or 0 for a parallel view; width of lines in pixels
  vec4 viewport;           // pixels across and down, and 1 / each
  vec4 sun_direction;      // towards the sun; w: 1 when it throws shadows
  vec4 sun_color;          // linear light times energy
  vec4 ambient;            // linear light times energy; w: share of the sky in reflections
  vec4 fog;                // linear light; w: density per metre
  vec4 depth_range;        // near, far, 1 / log2(1 + far)
  vec4 shadow_splits;      // distances at which the sun's maps end, m
  vec4 shadow_texels;      // size of a map's texel in the world, m
  vec4 shadow_options;     // number of maps, share that blends into the next, bias, normal bias
  mat4 shadow_from_place[4];
  Light lights[32];
} frame;
