// Photographs battlefields for menus and for the map that drivers see: make_maps NAME …

#include "engine/render/environment.hpp"
#include "kit/families.hpp"
#include "kit/photo.hpp"
#include "maps/border_town.hpp"
#include "maps/greybay_district.hpp"
#include "maps/proving_ground.hpp"
#include "maps/shattered_frontline.hpp"
#include "settings/graphics.hpp"
#include "studio/studio.hpp"

namespace tess {

namespace {

constexpr int MINIMAP = 768, PREVIEW_WIDTH = 1280, PREVIEW_HEIGHT = 720;  // pixels

struct View {
  Vec3 from, to;
  double fov;
};

// The zone that teams fight for, as a ring on the map.
void mark_zone(Image& map, const Rect& bounds, const Vec2& middle, double radius) {
  constexpr double LINE = 0.7;  // m, to either side
  const Vec2 pixel = bounds.size() / Vec2(map.width(), map.height());
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      const double away = std::abs(distance(bounds.low + Vec2(x + 0.5, y + 0.5) * pixel, middle) - radius);
      map.set_pixel(x, y, lerp(map.pixel(x, y), rgb(0xe6bb78), 0.8 * smoothstep(LINE + 0.3, LINE, away)));
    }
  }
}

using Make = std::function<std::unique_ptr<Battlefield>()>;

// The map as its pictures show it: from straight above the bounds fill it, x to the right and
// z down, whatever their proportions. Teams have a map of their own with the zone that they fight for.
void photograph(const std::string& folder, const Make& make, const View& view) {
  Graphics::tier = Graphics::HIGH;
  Studio studio;
  SceneTree::current()->stages.draw = [] {};  // maps leave out what nobody would see
  const auto shoot = [&](int width, int height, auto aim) {
    return studio.shoot_scene(width, height, [&](Node& root) {
      auto& map = root.add(make());
      aim(root.add<Camera>("Camera"), map);
    });
  };
  const Rect bounds = make()->bounds;
  const double across = bounds.size().x, down = bounds.size().y;
  Vec2 zone(0.0);
  double radius = 0;
  const Image above = shoot(MINIMAP, int(MINIMAP * down / across), [&](Camera& camera, Battlefield& map) {
    constexpr double HEIGHT = 1500;  // m; from so far away nothing leans outwards
    map.first<EnvironmentNode>()->environment->fog_density = 1e-9;  // without any, distant things are hazy
    if (map.objective) {
      map.objective_marker->set_visible(false);
      zone = {map.objective->position().x, map.objective->position().z};
      radius = map.objective_radius();
    }
    for (auto* batch : map.below<BatchNode>()) {
      batch->set_visible(batch->range.begin == 0);  // simple trees have no width from above
      batch->range = {};
    }
    const Vec2 middle = map.bounds.center();
    camera.set_pose(pose_at({middle.x, HEIGHT, middle.y}, {-90, 0, 0}));
    camera.lens = {.fov = 2 * degrees(std::atan(down / 2 / HEIGHT)), .near = HEIGHT / 2};
  });
  Image plan = above.converted(Image::Format::RGB);
  save_output("assets/maps/" + folder + "/minimap_ffa.png", plan.png());
  mark_zone(plan, bounds, zone, radius);
  save_output("assets/maps/" + folder + "/minimap.png", plan.png());

  const Image preview = shoot(PREVIEW_WIDTH, PREVIEW_HEIGHT, [&](Camera& camera, Battlefield& map) {
    if (map.objective) map.objective_marker->set_visible(false);
    const Vec3 from = map.on_ground({view.from.x, view.from.z}) + Vec3(0, view.from.y, 0);
    camera.set_pose({facing(view.to - from), from});
    camera.lens.fov = view.fov;
  });
  save_photo("assets/maps/" + folder + "/preview.jpg", preview);
}

// There is something to fight for only in battles.
class FoughtFor : public ProvingGround {
 public:
  FoughtFor() { staged_build = true; }

 private:
  void entered() override {
    for (int step = 0; step < build_steps; ++step) build_step(step);
  }
};

void photograph_proving_ground() {
  photograph("proving_ground", [] { return std::make_unique<FoughtFor>(); },
             {.from = {13, 9, 50}, .to = {-7, 0, -30}, .fov = 52});
}

void photograph_border_town() {
  const auto plan = TownPlan::load();
  if (!plan) give_up("the border town is not whole");
  photograph("border_town", [&] { return std::make_unique<BorderTown>(plan); },
             {.from = {-82, 6, 4}, .to = {-10, 7, 13}, .fov = 48});
}

void photograph_greybay_district() {
  const auto plan = CityPlan::load();
  if (!plan) give_up("the Greybay district is not whole");
  photograph("greybay_district", [&] { return std::make_unique<GreybayDistrict>(plan); },
             {.from = {-3, 7, -62}, .to = {4, 5, 20}, .fov = 58});
}

void photograph_shattered_frontline() {
  const auto plan = FrontPlan::load();
  if (!plan) give_up("the shattered frontline is not whole");
  photograph("shattered_frontline", [&] { return std::make_unique<ShatteredFrontline>(plan); },
             {.from = {28, 6, -46}, .to = {58, 7, -16}, .fov = 56});
}

}  // namespace

}  // namespace tess

int main(int count, char** names) {
  tess::make_families(count, names,
                      {{"proving_ground", tess::photograph_proving_ground},
                       {"border_town", tess::photograph_border_town},
                       {"greybay_district", tess::photograph_greybay_district},
                       {"shattered_frontline", tess::photograph_shattered_frontline}});
}
