#include "engine/render/develop.hpp"

#include "engine/render/programs.hpp"

namespace tess {

void develop(const Texture& light) {
  auto& program = screen_program("develop");
  if (!program.ok()) return;
  program.use();
  program.set("up", Gpu::up());
  light.bind(0);
  Gpu::set({});
  Gpu::draw_corners();
}

}  // namespace tess
