#include "maps/facilities.hpp"

#include "engine/ui/text_node.hpp"
#include "ground/ground.hpp"
#include "shapes/geometry.hpp"

namespace tess {

namespace {

using namespace Geometry;

class Builder {
 public:
  explicit Builder(Node& base) : base_(base) {}

  void aprons();
  void hangar(const Vec3& at, double width, double depth, std::string_view title);
  void gatehouse(const Vec3& at, std::string_view title);
  void zone_sign(const Vec3& at, std::string_view title);
  void lamp(const Vec3& at);
  void fence(double x);
  void markings();
  void crates();

 private:
  Node3D& place(std::string_view name, const Vec3& at) {
    Node3D& node = base_.add<Node3D>(name);
    node.set_position(at);
    return node;
  }
  // What shots strike and vehicles pass through.
  static StaticBody& prop(Node& parent, std::string_view name, const Vec3& size, const Vec3& at,
                          const MaterialRef& paint, SurfaceKind surface) {
    StaticBody& prop = body(parent, name, size, at, paint);
    prop.set_layer(Layers::SCENE_ONLY);
    surface_marks(prop).surface = surface;
    return prop;
  }
  static void badge(Node& parent, std::string_view text, const Vec3& at, double pixel) {
    TextNode& badge = parent.add<TextNode>("Badge");
    badge.set_position(at);
    badge.style = {.text = std::string(text),
                   .size = 30,
                   .outline = 4,
                   .pixel = pixel,
                   .color = hex_color("f1deb5"),
                   .faces_camera = false};
  }

  Node& base_;
  const MaterialRef stone_ = finish(hex_color("827d6e"), "assets/finish/concrete.png", 0.46, 0.04, 0.88);
  // Most of what one sees of walls and roofs lies in their own shade: they are as bright as
  // those of the towns.
  const MaterialRef wall_ = finish(hex_color("c9c0a8"), "assets/finish/concrete.png", 0.46, 0.04, 0.88);
  const MaterialRef roof_ = finish(hex_color("98a095"), "assets/finish/coated-steel.png", 0.74, 0.1, 0.75);
  const MaterialRef steel_ = finish(hex_color("606961"), "assets/finish/coated-steel.png", 0.74, 0.24, 0.75);
  const MaterialRef dark_ = material(hex_color("303834"), 0.12);
  const MaterialRef stripe_ = material(hex_color("beb083"));
  const MaterialRef glass_ = material(hex_color("a2b4ac"), 0.13);
  const MaterialRef crate_ = material(hex_color("726048"));
};

void Builder::aprons() {
  struct Apron {
    Vec3 at;
    Vec2 size;
  };
  for (auto& [at, size] :
       {Apron{{30, 0, -31}, {35, 25}}, Apron{{-46, 0, 25}, {22, 21}}, Apron{{44, 0, 18}, {30, 25}}}) {
    StaticBody& apron = body(base_, "Concrete apron", {size.x, 0.16, size.y}, at - Vec3(0, 0.047, 0), stone_);
    surface_marks(apron).surface = SurfaceKind::ROAD;
    surface_marks(apron).paved = true;
  }
}

void Builder::hangar(const Vec3& at, double w, double d, std::string_view title) {
  Node3D& hangar = place("Hangar", at);
  for (int side : {-1, 1}) {
    body(hangar, "Masonry side wall", {0.28, 5.24, d}, {side * w / 2, 2.62, 0}, wall_);
    box(hangar, "Steel roof", {0.52 * w, 0.2, d + 0.86}, {side * w / 4, 5.28 + 0.05 * w, 0}, roof_)
        .set_roll(degrees(-side * 0.2));
    StaticBody& door =
        body(hangar, "Garage door side", {0.17 * w, 4.2, 0.26}, {side * 0.414 * w, 2.1, d / 2}, roof_);
    surface_marks(door).surface = SurfaceKind::METAL;
    for (int i = -2; i <= 2; ++i)
      box(hangar, "Wall rib", {0.27, 5.22, 0.32}, {side * (w / 2 - 0.25), 2.61, i * 0.245 * d}, dark_);
  }
  body(hangar, "Rear masonry wall", {w, 5.24, 0.27}, {0, 2.62, -d / 2}, wall_);
  box(hangar, "Steel lintel", {w, 1.1, 0.36}, {0, 4.73, d / 2}, roof_);
  for (int i = -2; i <= 2; ++i)
    box(hangar, "Glazed transom", {0.145 * w, 0.4, 0.045}, {i * 0.19 * w, 4.63, d / 2 + 0.214}, glass_);
  badge(hangar, title, {0, 5.18, d / 2 + 0.2}, 0.019);
}

void Builder::gatehouse(const Vec3& at, std::string_view title) {
  Node3D& office = place("Gatehouse", at);
  body(office, "Inspection office", {5.4, 2.65, 4.2}, {0, 1.325, 0}, wall_);
  box(office, "Steel canopy", {5.85, 0.18, 4.84}, {0, 2.67, 0}, roof_);
  box(office, "Office door", {1.06, 1.97, 0.068}, {1.42, 1.0, 2.117}, dark_);
  for (double x : {-1.86, -0.63}) {
    box(office, "Window frame", {1.04, 0.76, 0.062}, {x, 1.55, 2.126}, dark_);
    box(office, "Office window", {0.9, 0.61, 0.044}, {x, 1.55, 2.163}, glass_);
  }
  badge(office, title, {0, 2.34, 2.15}, 0.012);
}

void Builder::zone_sign(const Vec3& at, std::string_view title) {
  Node3D& sign = place("Sign", at);
  for (double x : {-1.06, 1.06}) box(sign, "Sign upright", {0.12, 2.5, 0.12}, {x, 1.25, 0}, dark_);
  prop(sign, "Zone sign", {2.79, 0.72, 0.13}, {0, 2.35, 0}, steel_, SurfaceKind::METAL);
  badge(sign, title, {0, 2.35, 0.078}, 0.014);
}

constexpr Vec3 LAMP_HEAD{0, 5.5, 1.11};  // m from its foot

void Builder::lamp(const Vec3& at) {
  Node3D& lamp = place("Lamp", at);
  cylinder(lamp, "Lamp mast", 0.086, 5.8, {0, 2.9, 0}, dark_, 9);
  box(lamp, "Lamp arm", {0.15, 0.14, 1.23}, {0, 5.72, 0.58}, steel_);
  box(lamp, "Lamp lens", {0.3, 0.15, 0.43}, {0, 5.65, 1.11}, glass_);
}

void Builder::fence(double x) {
  for (int i = 0; i < 15; ++i) {
    const double z = -59 + 7 * i;
    box(base_, "Fence upright", {0.13, 2.04, 0.13}, {x, 1, z}, steel_);
    if (i == 14) break;
    for (double y : {0.5, 1.02, 1.57})
      prop(base_, "Fence rail", {0.063, 0.036, 7}, {x, y, z + 3.5}, dark_, SurfaceKind::METAL);
  }
}

void Builder::markings() {
  for (double x : {-32.0, 32.0})
    for (int z = -18; z <= 24; z += 6)
      box(base_, "Service road line", {0.09, 0.009, 2.7}, {x, 0.029, z}, stripe_);
  for (double x : {19.0, 28.0, 37.0}) {
    for (double side : {-3.3, 3.3})
      box(base_, "Lab bay line", {0.1, 0.012, 8.8}, {x + side, 0.041, -28}, stripe_);
    box(base_, "Lab bay stop", {6.66, 0.012, 0.12}, {x, 0.041, -32.4}, stripe_);
  }
}

void Builder::crates() {
  for (int i = 0; i < 5; ++i) {
    StaticBody& crate =
        prop(base_, "Timber crate", {1.1, 0.8, 0.94}, {39.6 + 1.17 * (i % 3), 0.46 + (i < 3 ? 0 : 0.8), 27.6},
             crate_, SurfaceKind::TIMBER);
    for (double x : {-0.34, 0.34}) box(crate, "Crate straps", {0.072, 0.815, 0.96}, {x, 0, 0}, steel_);
  }
}

}  // namespace

void build_facilities(Landscape& map) {
  Node3D& base = map.add<Node3D>("Proving base facilities");
  Builder builder(base);
  builder.aprons();
  builder.hangar({47, 0, 18}, 23, 15, "维修车库");
  builder.hangar({-48, 0, 22}, 16, 12, "行走试验");
  builder.hangar({45, 0, -43}, 16, 13, "装甲实验");
  builder.gatehouse({12.8, 0, 15}, "试验调度");
  builder.gatehouse({-14, 0, 13}, "车辆检查");
  builder.zone_sign({-8.3, 0, 37}, "驾驶试验区");
  builder.zone_sign({8.3, 0, 34}, "火炮射击区");
  builder.zone_sign({16.4, 0, -18}, "来弹实验区");
  for (const Vec3& at : {Vec3(-9, 0, 26), Vec3(9, 0, 26), Vec3(-53, 0, 36), Vec3(53, 0, 34), Vec3(19, 0, -20),
                         Vec3(43, 0, -20), Vec3(8.2, 0, -34)}) {
    builder.lamp(at);
    map.add_street_lamp(at + LAMP_HEAD);
  }
  for (double x : {-61.0, 62.0}) builder.fence(x);
  builder.markings();
  builder.crates();
}

}  // namespace tess
