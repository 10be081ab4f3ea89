// Photographs battlefields for menus and for the map that drivers see: make_maps NAME …

#include "engine/render/environment.hpp"
#include "kit/families.hpp"
#include "kit/photo.hpp"
#include "maps/proving_ground.hpp"
#include "settings/graphics.hpp"
#include "studio/studio.hpp"

namespace tess {

namespace {

constexpr int MINIMAP = 768, PREVIEW_WIDTH = 1280, PREVIEW_HEIGHT = 720;  // pixels

struct View {
  Vec3 from, to;
  double fov;
};

// The map as its pictures show it: from straight above the bounds fill it, x to the right and
// z down, whatever their proportions.
template <class Map>
void photograph(const std::string& folder, const View& view) {
  Graphics::tier = Graphics::HIGH;
  Studio studio;
  const auto shoot = [&](int width, int height, auto aim) {
    return studio.shoot_scene(width, height, [&](Node& root) {
      auto& map = root.add<Map>();
      aim(root.add<Camera>("Camera"), map);
    });
  };
  const auto [across, down] = [] {
    const Vec2 size = Map().bounds.size();
    return std::pair(size.x, size.y);
  }();
  const Image above = shoot(MINIMAP, int(MINIMAP * down / across), [&](Camera& camera, Map& map) {
    constexpr double HEIGHT = 1500;  // m; from so far away nothing leans outwards
    map.template first<EnvironmentNode>()->environment->fog = false;
    for (auto* batch : map.template below<BatchNode>()) {
      batch->set_visible(batch->range.begin == 0);  // simple trees have no width from above
      batch->range = {};
    }
    const Vec2 middle = map.bounds.center();
    camera.set_pose(pose({middle.x, HEIGHT, middle.y}, {-90, 0, 0}));
    camera.lens = {.fov = 2 * degrees(std::atan(down / 2 / HEIGHT)), .near = HEIGHT / 2};
  });
  save_output("assets/maps/" + folder + "/minimap.png", above.converted(Image::Format::RGB).png());

  const Image preview = shoot(PREVIEW_WIDTH, PREVIEW_HEIGHT, [&](Camera& camera, const Map& map) {
    const Vec3 from = map.on_ground({view.from.x, view.from.z}) + Vec3(0, view.from.y, 0);
    camera.set_pose({facing(view.to - from), from});
    camera.lens.fov = view.fov;
  });
  save_photo("assets/maps/" + folder + "/preview.jpg", preview);
}

void photograph_proving_ground() {
  photograph<ProvingGround>("proving_ground", {.from = {13, 9, 50}, .to = {-7, 0, -30}, .fov = 52});
}

}  // namespace

}  // namespace tess

int main(int count, char** names) {
  tess::make_families(count, names, {{"proving_ground", tess::photograph_proving_ground}});
}
