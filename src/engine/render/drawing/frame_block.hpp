/*
 * Mirrors a shader's uniform block in memory, so that it can be copied as it stands; order and
 * size of the members have to match the shader's.
 */
#pragma once

#include "engine/render/gpu.hpp"

namespace tess::drawing {

// The numbers of shaders/frame.glsl.
struct FrameBlock {
  struct Light {
    float place[4], color[4], direction[4], map[4];
  };
  // DrawItem::lights has a bit for each light, so 32 is as many as it can name.
  static constexpr int MOST_LIGHTS = 32;

  Matrix clip_from_place;
  float camera[4], camera_right[4], camera_up[4], camera_back[4];
  float lens[4], viewport[4];
  float sun_direction[4], sun_color[4], ambient[4], above[4], below[4], fog[4];
  float depth_range[4];
  float shadow_splits[4], shadow_texels[4], shadow_options[4], shadow_size[4];
  float shadow_right[4], shadow_up[4];
  float shadow_scale[3][4], shadow_shift[3][4];
  Light lights[MOST_LIGHTS];
};

}  // namespace tess::drawing
