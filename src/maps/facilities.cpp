/*
 * Builds the halls, gatehouses, signs, lamps, fences, road lines and crates of the proving ground
 * from boxes, cylinders and small meshes. `build_facilities` makes one `Builder`, which hangs its
 * work below a single base node and shares its materials between the pieces; buildings, signs and
 * lamps get a node of their own at their foot, with the front towards +z. The `HANGARS` table
 * drives both the building of the halls and `in_hangar`, which needs no scene. A lamp's light is
 * registered with the map apart from its geometry, so both must use the same place.
 */
#include "maps/facilities.hpp"

#include <algorithm>

#include "engine/ui/text_node.hpp"
#include "ground/ground.hpp"
#include "maps/road_paint.hpp"
#include "shapes/geometry.hpp"

namespace tess {

namespace {

using namespace Geometry;

struct Hangar {
  Vec3 at;
  double width, depth;
  std::string_view title;
  Rect booms;  // where a gun sounds as in a hall: within, and before the open door
};
// `booms` is in map coordinates, not relative to `at`, so moving a hall means moving its rectangle
// too. The first hall covers x 35.5 to 58.5 and z 10.5 to 25.5; its rectangle reaches to z 35,
// which is 9.5 m out from the door.
const Hangar HANGARS[]{{{47, 0, 18}, 23, 15, "维修车库", {{33, 6}, {60, 35}}},
                       {{-48, 0, 22}, 16, 12, "行走试验", {{-58, 12}, {-38, 35}}},
                       {{45, 0, -43}, 16, 13, "装甲实验", {{37, -52}, {54, -33}}}};

class Builder {
 public:
  explicit Builder(Landscape& map)
      : base_(map.add<Node3D>("Proving base facilities")),
        post_(map.on_post(dark_)),
        board_(map.on_post(steel_)) {}

  void aprons();
  void hangar(const Hangar& hangar);
  static void keep_cameras_out(Node3D& hangar, const Hangar& built);
  void gatehouse(const Vec3& at, std::string_view title);
  void zone_sign(const Vec3& at, std::string_view title);
  void lamp(const Vec3& at);
  void fence(double x);
  void markings();
  void crates();

 private:
  // What makes walls of boxes houses, as one mesh.
  struct Trim {
    // One surface for each material, so that a whole building's trim goes into a single mesh.
    MeshSurface footing, pillars, frames, panes, gables;
    void dress(const Transform& wall, double length, double height);
    void close_gable(const Transform& wall, double width, double eaves);
  };
  void show(Node3D& house, Trim& trim);

  Node3D& place(std::string_view name, const Vec3& at) {
    Node3D& node = base_.add<Node3D>(name);
    node.set_position(at);
    return node;
  }
  // What shots strike and vehicles pass through.
  static StaticBody& prop(Node& parent, std::string_view name, const Vec3& size, const Vec3& at,
                          const MaterialRef& paint, SurfaceKind surface) {
    StaticBody& prop = body(parent, name, size, at, paint);
    // The layer is set after `body` has made the piece, replacing whatever layer it had.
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
  // Members are initialised in the order of their declaration, and the constructor makes these two
  // from `dark_` and `steel_`. They must stay below both.
  const MaterialRef post_, board_;
  const MaterialRef glass_ = material(hex_color("a2b4ac"), 0.13);
  const MaterialRef pane_ = material(hex_color("4c5c62"), 0.3, 0.35);
  const MaterialRef crate_ = material(hex_color("726048"));
};

void Builder::aprons() {
  struct Apron {
    Vec3 at;
    Vec2 size;
  };
  for (auto& [at, size] :
       {Apron{{30, 0, -31}, {35, 25}}, Apron{{-46, 0, 25}, {22, 21}}, Apron{{44, 0, 18}, {30, 25}}}) {
    // The slab is 0.16 m thick and its middle lies 0.047 m below `at`, so its top is 0.033 m up.
    // The lab bay lines, painted at 0.045 m, rely on staying above that.
    StaticBody& apron = body(base_, "Concrete apron", {size.x, 0.16, size.y}, at - Vec3(0, 0.047, 0), stone_);
    surface_marks(apron).surface = SurfaceKind::ROAD;
    surface_marks(apron).paved = true;
  }
}

// `wall`: the middle of its foot, with z outwards. Windows stand high up between the pillars.
void Builder::Trim::dress(const Transform& wall, double length, double height) {
  constexpr double BAY = 3.8, FOOTING = 0.55, WINDOW = 0.95;  // m
  const auto add = [&](MeshSurface& surface, const Vec3& size, double along, double middle) {
    add_box(surface, size, wall * tess::at({along, middle, 0}));
  };
  // The box is centred on the foot of the wall, so half of its doubled height is below ground and
  // 0.55 m shows.
  add(footing, {length + 0.16, 2 * FOOTING, 0.16}, 0, 0);
  // The bay is stretched or shrunk to fit a whole number: 23 m gives 6 bays of 3.83 m, 15 m gives
  // 4 of 3.75 m. At least one is kept, or a short wall would divide by zero.
  const int bays = std::max(1, int(std::lround(length / BAY)));
  const double bay = length / bays;
  // One pillar more than there are bays. The clamp, half a pillar wide, pulls the end ones in so
  // that they don't stick out past the corners: on 23 m the first stands at -11.29, not -11.5.
  for (int i = 0; i <= bays; ++i)
    add(pillars, {0.42, height, 0.3}, clamp(i * bay - length / 2, -length / 2 + 0.21, length / 2 - 0.21),
        height / 2);
  for (int i = 0; i < bays; ++i) {
    // A bay must be wider than 1.3 m for a window to be left. Each pane is centred a quarter of
    // the width from the middle and is 0.06 m short of half, which leaves a 0.06 m bar between
    // them; being deeper than the frame, the panes show in front of it.
    const double middle = (i + 0.5) * bay - length / 2, wide = bay - 1.3;
    add(frames, {wide + 0.16, WINDOW + 0.16, 0.08}, middle, height - 1.25);
    for (const double side : {-0.25, 0.25})
      add(panes, {wide / 2 - 0.06, WINDOW, 0.12}, middle + side * wide, height - 1.25);
  }
}

// Between the wall and the ridge, a tenth of the width above it; seen from inside too.
void Builder::Trim::close_gable(const Transform& wall, double width, double eaves) {
  const Vec3 left(-width / 2, eaves, 0), ridge(0, eaves + 0.1 * width, 0), right(width / 2, eaves, 0);
  // The second pass swaps left and right, which turns the winding round, and flips the normal to
  // match. The sides therefore share no corners: six in all. A width of 23 m with eaves at 5.2
  // puts the ridge at 7.5.
  for (const double side : {1.0, -1.0}) {
    for (const Vec3& corner : {side > 0 ? left : right, ridge, side > 0 ? right : left}) {
      gables.indices.push_back(std::uint32_t(gables.positions.size()));
      gables.positions.push_back(wall * corner);
      gables.normals.push_back(wall.basis[2] * side);
    }
  }
}

// Empties `trim` by moving its surfaces out, so call it once, after all walls and gables have been
// added.
void Builder::show(Node3D& house, Trim& trim) {
  const MeshRef whole = Mesh::make();
  whole->add(std::move(trim.footing), stone_);
  whole->add(std::move(trim.pillars), wall_);
  whole->add(std::move(trim.frames), dark_);
  whole->add(std::move(trim.panes), pane_);
  whole->add(std::move(trim.gables), roof_);
  mesh(house, "Trim", whole, nullptr);
}

// Nothing else meets its roof.
void Builder::keep_cameras_out(Node3D& hangar, const Hangar& built) {
  constexpr double OVERHANG = 0.45, EAVES = 4.2;  // m; down to the lintel
  const double ridge = 5.4 + 0.1 * built.width;
  std::vector<Vec3> corners;
  // Five corners at each end, ten in all, span a solid block with a pitched top. It starts at 4.2
  // m, so the room below stays open to cameras.
  for (const double end : {-1.0, 1.0}) {
    const double z = end * (built.depth / 2 + OVERHANG);
    for (const double side : {-1.0, 1.0})
      for (const double y : {EAVES, 5.4}) corners.push_back({side * (built.width / 2 + OVERHANG), y, z});
    corners.push_back({0, ridge, z});
  }
  StaticBody& roof = hangar.add<StaticBody>("Roof");
  roof.set_layer(Layers::CAMERA);
  roof.set_mask(0);
  roof.add_shape(Shape::hull(corners));
}

void Builder::hangar(const Hangar& built) {
  const double w = built.width, d = built.depth;
  Node3D& hangar = place("Hangar", built.at);
  for (int side : {-1, 1}) {
    body(hangar, "Masonry side wall", {0.28, 5.24, d}, {side * w / 2, 2.62, 0}, wall_);
    // The tilt of 0.2 follows the gable, which rises 0.1 of the width over half the width. At 0.52
    // of the width each, the two slabs meet at the ridge and reach just past the side walls.
    box(hangar, "Steel roof", {0.52 * w, 0.2, d + 0.86}, {side * w / 4, 5.28 + 0.05 * w, 0}, roof_)
        .set_roll(degrees(-side * 0.2));
    // Each side piece runs from about 0.33 to 0.5 of the width, leaving an opening of some 0.66
    // between them: about 15 m in a hall 23 m wide.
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
  badge(hangar, built.title, {0, 5.18, d / 2 + 0.2}, 0.019);
  keep_cameras_out(hangar, built);

  Trim trim;
  // The offset of 0.14 is half the wall's thickness and brings the trim to its outer face; the
  // turn of 90 degrees either way points its z outwards. The rear wall does the same with 0.135
  // and 180 degrees. The front has the door and gets only a gable.
  for (const double side : {-1.0, 1.0})
    trim.dress(pose_at({side * (w / 2 + 0.14), 0, 0}, {0, side * 90, 0}), d, 5.2);
  trim.dress(pose_at({0, 0, -d / 2 - 0.135}, {0, 180, 0}), w, 5.2);
  trim.close_gable(pose_at({0, 0, d / 2 + 0.1}, {}), w, 5.2);
  trim.close_gable(pose_at({0, 0, -d / 2 - 0.1}, {0, 180, 0}), w, 5.2);
  show(hangar, trim);
}

void Builder::gatehouse(const Vec3& at, std::string_view title) {
  Node3D& office = place("Gatehouse", at);
  body(office, "Inspection office", {5.4, 2.65, 4.2}, {0, 1.325, 0}, wall_);
  body(office, "Steel canopy", {5.85, 0.18, 4.84}, {0, 2.67, 0}, roof_).set_layer(Layers::CAMERA);
  box(office, "Office door", {1.06, 1.97, 0.068}, {1.42, 1.0, 2.117}, steel_);
  // Depths are staggered so that no faces fight for the same plane: the wall ends at 2.1, the
  // frame at 2.157 and the glass at 2.185.
  for (double x : {-1.86, -0.63}) {
    box(office, "Window frame", {1.04, 0.76, 0.062}, {x, 1.55, 2.126}, dark_);
    box(office, "Office window", {0.9, 0.61, 0.044}, {x, 1.55, 2.163}, glass_);
  }
  badge(office, title, {0, 2.34, 2.15}, 0.012);
  box(office, "Footing", {5.56, 0.5, 4.36}, {0, 0.1, 0}, stone_);
  box(office, "Door step", {1.4, 0.14, 0.8}, {1.42, 0.07, 2.5}, stone_);
  for (double x : {-1.86, -0.63}) box(office, "Sill", {1.2, 0.09, 0.2}, {x, 1.13, 2.18}, stone_);
  for (double side : {-1.0, 1.0}) {
    box(office, "Window frame", {0.06, 0.76, 1.6}, {2.71 * side, 1.55, 0}, dark_);
    box(office, "Office window", {0.06, 0.61, 1.44}, {2.73 * side, 1.55, 0}, glass_);
  }
  cylinder(office, "Aerial", 0.03, 3.2, {-2.2, 4.3, -1.6}, dark_, 6);
}

void Builder::zone_sign(const Vec3& at, std::string_view title) {
  Node3D& sign = place("Sign", at);
  for (double x : {-1.06, 1.06}) box(sign, "Sign upright", {0.12, 2.5, 0.12}, {x, 1.25, 0}, post_);
  prop(sign, "Zone sign", {2.79, 0.72, 0.13}, {0, 2.35, 0}, board_, SurfaceKind::METAL);
  badge(sign, title, {0, 2.35, 0.078}, 0.014);
}

// Lies just below the lens, whose underside is at 5.575 m. `build_facilities` adds it to the foot
// to place the light, so change it together with the arm and lens in `lamp`.
constexpr Vec3 LAMP_HEAD{0, 5.5, 1.11};  // m from its foot

void Builder::lamp(const Vec3& at) {
  Node3D& lamp = place("Lamp", at);
  cylinder(lamp, "Lamp mast", 0.086, 5.8, {0, 2.9, 0}, post_, 9);
  box(lamp, "Lamp arm", {0.15, 0.14, 1.23}, {0, 5.72, 0.58}, steel_);
  box(lamp, "Lamp lens", {0.3, 0.15, 0.43}, {0, 5.65, 1.11}, glass_);
}

void Builder::fence(double x) {
  constexpr int POSTS = 15;
  constexpr double FIRST = -59, APART = 7;  // m
  MeshSurface lines;                        // from afar rails are finer than pixels
  lines.kind = MeshSurface::Kind::LINES;
  for (int i = 0; i < POSTS; ++i) {
    const double z = FIRST + APART * i;
    box(base_, "Fence upright", {0.13, 2.04, 0.13}, {x, 1, z}, steel_);
    // The last post, at z 39, ends the fence: 15 posts carry 14 spans of rails.
    if (i == POSTS - 1) break;
    for (const double y : {0.5, 1.02, 1.57}) {
      prop(base_, "Fence rail", {0.063, 0.036, APART}, {x, y, z + APART / 2}, dark_, SurfaceKind::METAL);
      // Runs through the middle of the rail, so up close the rail itself hides it.
      add_line(lines, {x, y, z}, {x, y, z + APART}, {1, 1, 1});
    }
  }
  MeshNode& afar = mesh(base_, "Distant rails", Mesh::make(std::move(lines)), dark_);
  afar.shadow = Casting::OFF;
  afar.range = {.end = 260, .end_margin = 15};
}

void Builder::markings() {
  std::vector<Rect> roads, bays;
  for (const double x : {-32.0, 32.0})
    for (int z = -18; z <= 24; z += 6) roads.push_back(Rect::at({x - 0.045, z - 1.35}, {0.09, 2.7}));
  for (const double x : {19.0, 28.0, 37.0}) {
    for (const double side : {-3.3, 3.3}) bays.push_back(Rect::at({x + side - 0.05, -32.4}, {0.1, 8.8}));
    bays.push_back(Rect::at({x - 3.33, -32.46}, {6.66, 0.12}));
  }
  paint_lines(base_, "Service road lines", roads, 0.029);
  paint_lines(base_, "Lab bay lines", bays, 0.045);
}

void Builder::crates() {
  for (int i = 0; i < 5; ++i) {
    // Three crates below and two on top. The upper row is raised by 0.8 m, exactly the height of a
    // crate, and so rests on the lower one.
    StaticBody& crate =
        prop(base_, "Timber crate", {1.1, 0.8, 0.94}, {39.6 + 1.17 * (i % 3), 0.46 + (i < 3 ? 0 : 0.8), 27.6},
             crate_, SurfaceKind::TIMBER);
    for (double x : {-0.34, 0.34}) box(crate, "Crate straps", {0.072, 0.815, 0.96}, {x, 0, 0}, steel_);
  }
}

}  // namespace

void build_facilities(Landscape& map) {
  Builder builder(map);
  builder.aprons();
  for (const Hangar& hangar : HANGARS) builder.hangar(hangar);
  builder.gatehouse({12.8, 0, 15}, "试验调度");
  builder.gatehouse({-14, 0, 13}, "车辆检查");
  builder.zone_sign({-8.3, 0, 37}, "驾驶试验区");
  builder.zone_sign({8.3, 0, 34}, "火炮射击区");
  builder.zone_sign({16.4, 0, -18}, "来弹实验区");
  for (const Vec3& at : {Vec3(-9, 0, 26), Vec3(9, 0, 26), Vec3(-53, 0, 36), Vec3(53, 0, 34), Vec3(19, 0, -20),
                         Vec3(43, 0, -20), Vec3(8.2, 0, -34)}) {
    builder.lamp(at);
    map.add_street_lamp(at + LAMP_HEAD, LAMP_HEAD.y);
  }
  for (double x : {-61.0, 62.0}) builder.fence(x);
  builder.markings();
  builder.crates();
}

bool in_hangar(const Vec2& point) {
  return std::ranges::any_of(HANGARS, [&](const Hangar& one) { return one.booms.contains(point); });
}

}  // namespace tess
