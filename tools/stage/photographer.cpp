/*
 * Renders vehicle designs to images away from the screen. All pictures come from take, which
 * compiles the design, fills a temporary view, recolours it, draws it, reads the image back and
 * frees the view. The coroutines wait for a frame before each picture, while request works at once
 * and emits a texture.
 */
#include "photographer.hpp"

#include "engine/render/offscreen_view.hpp"
#include "showroom/scene.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess {

namespace {

constexpr ImageSize THUMBNAIL{480, 270};

}  // namespace

Image Photographer::take(const Dict& design, const Shot& shot, int backdrop) {
  // Indexed by backdrop, which must therefore lie between 0 and 3.
  constexpr std::uint32_t GROUNDS[] = {0x4b4f4f, 0x163347, 0x838986, 0x4b4f4f};
  const Blueprint blueprint = Compiler::compile(design, {.draft_report = true});
  if (!blueprint.report) return {};
  auto& view = add<OffscreenView>();
  view.set_size(shot.size.width, shot.size.height);
  view.view.settings.samples = 4;
  // The cast keeps the fraction: 480 by 270 gives 1.78, not 1.
  const double aspect = double(shot.size.width) / shot.size.height;
  exhibit(view, blueprint, {.from = normalize(shot.angle), .aspect = aspect, .margin = shot.margin});
  for (Drawable* floor : view.below<Drawable>("Floor"))
    floor->material = Material::make({.albedo = rgb(GROUNDS[backdrop])});
  for (EnvironmentNode* air : view.below<EnvironmentNode>())
    if (backdrop == BLUEPRINT || backdrop == LIGHT) air->environment->background = rgb(GROUNDS[backdrop]);
  view.draw();
  Image picture = view.read();
  view.free();
  return picture;
}

void Photographer::request(const Samples::Entry& vehicle) {
  produced.emit(vehicle.id, Texture::make(take(vehicle.design, {.size = THUMBNAIL}, DARK)));
}

// Design and shots come by value, since the coroutine still needs them after its caller has moved
// on.
TaskOf<std::vector<Image>> Photographer::capture_views(Dict design, std::vector<Shot> shots, int backdrop) {
  std::vector<Image> pictures;
  for (const Shot& shot : shots) {
    co_await next_frame();
    pictures.push_back(take(design, shot, backdrop));
  }
  co_return pictures;
}

TaskOf<Image> Photographer::preview(Dict design) {
  co_await next_frame();
  co_return take(design, {.size = THUMBNAIL}, DARK);
}

}  // namespace tess
