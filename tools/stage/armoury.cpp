// Weapons and machinery side by side, each as large as its field: `--subject` is one of the
// shelves below, or one thing from it: guns:5.

#include "engine/core/text.hpp"
#include "engine/render/camera.hpp"
#include "engine/ui/text_node.hpp"
#include "pages.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "vehicle/model/armor/reactive_art.hpp"
#include "vehicle/model/guns/assets.hpp"
#include "vehicle/model/guns/autocannon_art.hpp"
#include "vehicle/model/guns/gun_art.hpp"
#include "vehicle/model/guns/machine_gun_art.hpp"
#include "vehicle/model/inside/autoloader_art.hpp"
#include "vehicle/model/inside/powertrain_art.hpp"
#include "vehicle/model/outfit/exhaust_art.hpp"
#include "vehicle/model/running/track_wheel_art.hpp"
#include "vehicle/outside/addon_catalog.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"

namespace tess {

namespace {

// Lays a shelf of parts out in a grid before a parallel camera, each turned, scaled to its own
// field and labelled, and prints its triangles. A shelf names a function that lists items; an item
// is a label and a closure, which builds the part only when show() hands it a node. The page picks
// the shelf by the word before the colon, and show() then builds, measures and places one item
// after the other. The closures run after the listing function has returned, so they must hold
// copies, or refer only to things that outlive it.
struct Exhibited {
  std::string label;
  std::function<void(Node3D&)> build;
};
// The number of rows isn't kept here: show() works it out from the columns and the items that the
// function returns.
struct Shelf {
  const char* name;
  int columns;
  Angles turned;  // what the camera sees of each
  // A plain function pointer, not a std::function, so that SHELVES can be constexpr.
  std::vector<Exhibited> (*items)();
};

Metals metals() {
  return {
      .steel = Geometry::finish(Geometry::VEHICLE_PAINT, "assets/finish/coated-steel.png", 1.7, 0.22, 0.74),
      .edge = Geometry::material(hex_color("949884"), 0.42, 0.53),
      .dark = Geometry::material(hex_color("3c4440"), 0.42, 0.62)};
}

// A rifled gun keeps the defaults, as no template is laid over it. The profile is an index into
// Arms::PATTERNS.
Dict main_gun(int profile, GunFamily family = GunFamily::RIFLED, double mm = 75, double calibers = 38) {
  Dict gun = Arms::gun_defaults();
  gun.merge({{"id", 1.0}, {"size", mm}, {"calibers", calibers}, {"profile", double(profile)}});
  if (family != GunFamily::RIFLED) Arms::set_template(gun, family);
  // Merged once more so that the size and length asked for have the last word, whatever the
  // template has set.
  gun.merge({{"size", mm}, {"calibers", calibers}});
  return gun;
}

// The barrel, with breech and recoil gear in their places.
void whole_gun(Node3D& root, const Dict& gun) {
  const Metals paints = metals();
  GunArt::barrel(root.add<Node3D>("Slide"), gun, {}, paints);
  const Design::GunPieces pieces = Design::weapon_parts(gun, {});
  auto& breech = root.add<Node3D>("Breech");
  // The node carries the place on the gun. breeches() calls the same art without it, since a piece
  // shown alone needs no place.
  breech.set_position(pieces.breech.center);
  GunArt::breech(breech, pieces.breech, paints);
  auto& cradle = root.add<Node3D>("Cradle");
  cradle.set_position(pieces.recoil_unit.center);
  GunArt::recuperator(cradle, pieces.recoil_unit, paints);
}

std::vector<Exhibited> guns() {
  std::vector<Exhibited> all;
  const auto add = [&](const std::string& name, const Dict& gun) {
    // [=] stores a Dict of its own instead of the reference: the caller's gun is a temporary, gone
    // long before the closure runs.
    all.push_back({name, [=](Node3D& root) { whole_gun(root, gun); }});
  };
  for (int profile = 0; profile < int(Arms::PATTERNS.size()); ++profile)
    add(std::string(Arms::PATTERNS[profile].name), main_gun(profile));
  add("滑膛炮", main_gun(0, GunFamily::SMOOTHBORE, 120, 44));
  add("榴弹炮", main_gun(0, GunFamily::HOWITZER, 122, 23));
  return all;
}

std::vector<Exhibited> muzzles() {
  std::vector<Exhibited> all;
  // Patterns 0 to 4 are rifled guns; 5 and 6 stand for the smoothbore and the howitzer, both with
  // profile 0, 105 mm and 30 calibers. Each gets every device in turn from NO_BRAKE to
  // RING_OF_PORTS.
  for (int pattern = 0; pattern < 7; ++pattern) {
    for (int device = GunArt::NO_BRAKE; device <= GunArt::RING_OF_PORTS; ++device) {
      Dict gun = pattern < 5
                     ? main_gun(pattern)
                     : main_gun(0, pattern == 5 ? GunFamily::SMOOTHBORE : GunFamily::HOWITZER, 105, 30);
      gun.set("muzzle_device", double(device));
      // For the last two the family is pattern - 4: 5 gives 1 and 6 gives 2. These must be the
      // values of SMOOTHBORE and HOWITZER for the label to fit the gun.
      const std::string name = pattern < 5 ? std::string(Arms::PATTERNS[pattern].name)
                                           : std::string(Arms::FAMILY_NAMES[GunFamily(pattern - 4)]);
      all.push_back({name + " " + std::string(GunArt::MUZZLE_DEVICES[device]), [gun](Node3D& root) {
                       // The last half metre alone.
                       GunArt::barrel(root.add<Node3D>("Slide"), gun, {}, metals());
                       // The muzzle lies towards negative z, so a barrel of 2.85 m is cut at 0.5 -
                       // 2.85 = -2.35, and what has its centre behind that is hidden.
                       const double cut = 0.5 - Arms::barrel_length(gun);
                       for (MeshNode* node : root.below<MeshNode>()) {
                         const Box box = transformed(node->bounds(), node->relative_to(root));
                         // A mesh goes or stays as a whole, by its centre. Hiding is enough to
                         // have the muzzle fill its field, because extent() passes over hidden
                         // meshes.
                         if (box.center().z > cut) node->set_visible(false);
                       }
                     }});
    }
  }
  return all;
}

std::vector<Exhibited> breeches() {
  std::vector<Exhibited> all;
  for (int style = 0; style < 3; ++style) {
    // The share by which the breech is open: 0 is shut, 1 is fully open. Each style thus stands
    // twice, side by side.
    for (const double open : {0.0, 1.0}) {
      all.push_back({std::string(Arms::BREECHES[style]) + (open > 0 ? " 开" : ""), [=](Node3D& root) {
                       Dict gun = main_gun(0);
                       gun.set("breech_variant", double(style));
                       const Design::GunPiece piece = Design::weapon_parts(gun, {}).breech;
                       const GunArt::Breech made = GunArt::breech(root, piece, metals());
                       // The moving part is a node of its own, so it can be opened after it is
                       // built; its travel depends on the style and size that build chose.
                       made.action->set_pose(GunArt::breech_travel(made.style, made.size, open));
                     }});
    }
  }
  for (int style = 0; style < 3; ++style) {
    all.push_back({std::string(Arms::RECUPERATORS[style]), [=](Node3D& root) {
                     Dict gun = main_gun(0);
                     gun.set("recoil_unit_variant", double(style));
                     GunArt::recuperator(root, Design::weapon_parts(gun, {}).recoil_unit, metals());
                   }});
  }
  for (const GunFamily family : {GunFamily::SMOOTHBORE, GunFamily::HOWITZER}) {
    // Worked out while listing and copied into both closures below, so breech and recoil gear come
    // from the same gun.
    const Design::GunPieces pieces = Design::weapon_parts(main_gun(0, family, 105, 30), {});
    const std::string name(Arms::FAMILY_NAMES[family]);
    all.push_back({name + " 炮闩", [=](Node3D& root) { GunArt::breech(root, pieces.breech, metals()); }});
    all.push_back(
        {name + " 后坐机", [=](Node3D& root) { GunArt::recuperator(root, pieces.recoil_unit, metals()); }});
  }
  // The carriage takes two nodes. Nothing has to move here, so the root serves for both.
  all.push_back({"榴弹炮座", [](Node3D& root) {
                   GunArt::howitzer_carriage(root, root, main_gun(0, GunFamily::HOWITZER, 105, 23), 0,
                                             metals());
                 }});
  all.push_back({"方向机", [](Node3D& root) { GunArt::traverse_motor(root, {0.24, 0.2, 0.26}, metals()); }});
  all.push_back({"高低机", [](Node3D& root) { GunArt::elevation_motor(root, {0.21, 0.2, 0.24}, metals()); }});
  return all;
}

std::vector<Exhibited> autocannons() {
  std::vector<Exhibited> all;
  // Three feeds for each pattern and three columns on the shelf: one row is one pattern.
  for (int pattern = 0; pattern < 4; ++pattern) {
    for (int feed = 0; feed < 3; ++feed) {
      Dict gun = main_gun(pattern, GunFamily::RIFLED, 30, 60);
      Dict settings = Auto::defaults();
      // Feed 1 makes any pattern twin, and pattern 3 is twin with every feed. Feed 2 opens the
      // mount, so pattern 3 with feed 2 is both twin and open.
      settings.merge({{"twin", feed == 1 || pattern == 3}, {"open", feed == 2}, {"feed", double(feed)}});
      gun.set("auto", settings);
      all.push_back(
          {std::string(Auto::PATTERNS[pattern]) + " " + std::string(Auto::FEEDS[feed]), [gun](Node3D& root) {
             // Both counts are at capacity, so the gun is shown with all its ammunition. The root
             // stands in for all three nodes, as nothing turns.
             const std::array<int, 2> rounds{Auto::capacity(gun), Auto::capacity(gun)};
             AutocannonArt::build(gun, root, root, root, rounds, metals());
           }});
    }
  }
  return all;
}

std::vector<Exhibited> machine_guns() {
  std::vector<Exhibited> all;
  for (int model = 0; model < 5; ++model) {
    // 4 is used in this function alone, for a roof gun on the cupola, beside the two mounts named
    // from MG.
    for (const int mount : {int(MG::ROOF), int(MG::COAX), 4}) {
      Dict gun = main_gun(0);
      gun.set("mg", MG::defaults());
      // The model is changed only after the defaults are in the gun, and the mount is set last, so
      // that neither of them can undo it.
      MG::change_model(gun, model);
      // 4 % 4 stores mount 0 for the cupola. Label, bracket and the last argument of build() still
      // go by 4, so they must test the loop's value and not the stored one.
      gun.dict("mg").set("mount", double(mount % 4));
      const std::string place(mount < 4 ? MG::MOUNTS[mount] : "指挥塔");
      all.push_back({std::string(MG::MODELS[model].name) + " " + place, [=](Node3D& root) {
                       auto& yaw = root.add<Node3D>("Yaw");
                       if (mount == 4)
                         MachineGunArt::cupola_bracket(gun, root, yaw, {0, -0.3, 0.3}, metals());
                       MachineGunArt::build(gun, {root, yaw, yaw, mount == 4}, 120, metals());
                     }});
    }
  }
  return all;
}

std::vector<Exhibited> devices() {
  std::vector<Exhibited> all;
  // The name is both label and key of the asset, so it can't be reworded for the picture alone.
  // The size is the room that the asset is mounted in.
  const auto add = [&](std::string name, const Vec3& size) {
    all.push_back({name, [=](Node3D& root) { Assets::mount(root, name, size); }});
  };
  add("azimuth_stabilizer", {0.3, 0.2, 0.24});
  add("elevation_stabilizer", {0.2, 0.2, 0.26});
  add("optical_rangefinder", {0.74, 0.23, 0.28});
  add("laser_rangefinder", {0.31, 0.2, 0.24});
  for (const char* kind : {"flight_dart", "flight_heat", "flight_he", "flight_hesh", "flight_smoke"})
    add(kind, {1, 1, kind == std::string("flight_dart") ? 3.3 : 2.5});
  for (const bool compact : {false, true}) {
    const std::string detail = compact ? " 战斗" : "";
    all.push_back({"转盘装弹机" + detail, [=](Node3D& root) {
                     AutoloaderArt::build(root, ModuleKind::CAROUSEL_LOADER, {1.3, 0.34, 1.3}, compact);
                   }});
    all.push_back({"尾舱装弹机" + detail, [=](Node3D& root) {
                     AutoloaderArt::build(root, ModuleKind::BUSTLE_LOADER, {0.9, 0.4, 0.9}, compact);
                   }});
  }
  return all;
}

std::vector<Exhibited> tiles() {
  std::vector<Exhibited> all;
  // Each tile is listed twice, whole and then spent. Six columns keep such a pair in one row,
  // three pairs to each; an odd number would tear some apart.
  const auto add = [&](int model, int skin, const char* name) {
    for (const bool spent : {false, true})
      all.push_back(
          {std::string(ERA::MODELS[model].asset_id) + " " + name + (spent ? " 用过" : ""), [=](Node3D& root) {
             ReactiveArt::draw(root, {.model = model, .skin = skin, .spent = spent}, {});
           }});
  };
  for (int model = 0; model < int(ERA::MODELS.size()); ++model) add(model, 0, "");
  for (const int model : {1, 2}) add(model, 4, "〈型");
  add(1, 2, "侧板");
  add(1, 3, "侧包");
  return all;
}

std::vector<Exhibited> wheels() {
  std::vector<Exhibited> all;
  for (const TrackWheelCatalog::Model& model : TrackWheelCatalog::MODELS) {
    // The reference is to the catalogue's own entry, not to something of this loop, so it still
    // holds when the closure runs.
    all.push_back({std::string(model.id), [&model](Node3D& root) {
                     const Dict record{{"model", model.id}};
                     // The mesh is made from a record that has no size, and the scale gives it
                     // one: x is the width, y and z the radius.
                     Geometry::mesh(root, "Wheel", TrackWheelArt::mesh_for(record), {})
                         .set_scale({model.width, model.radius, model.radius});
                   }});
  }
  // One with its discs apart and a thick tyre, one with a thin one.
  for (const double share : {0.18, 0.48}) {
    all.push_back(
        {Text::format("RW11 %.2f", share), [=](Node3D& root) {
           // Gap and rubber grow together: 0.18 goes with 0.432 and 0.48 with 1.152.
           const Dict record{
               {"model", "RW11"}, {"disc_layout", "twin"}, {"gap", share}, {"rubber", share * 2.4}};
           Geometry::mesh(root, "Wheel", TrackWheelArt::mesh_for(record), {}).set_scale({0.4, 0.35, 0.35});
         }});
  }
  return all;
}

std::vector<Exhibited> powertrain() {
  std::vector<Exhibited> all;
  const auto add = [&](const std::string& name, const Dict& part, const Vec3& size) {
    all.push_back({name, [=](Node3D& root) { PowertrainArt::build(root, part, size); }});
  };
  for (const std::string_view family : Power::ENGINE_KEYS) {
    for (const bool diesel : {false, true}) {
      // Diesel is shown for the inline family alone; the other families appear once.
      if (diesel && family != "inline") continue;
      Dict engine = Power::engine_config(family, 1, diesel);
      // The type must be in the record before it is added, since the closure passes on nothing but
      // record and size. Gearboxes, radiators and tanks carry theirs in the same way.
      engine.set("type", "engine");
      add(std::string(Power::engine(engine).art), engine, Power::engine(engine).size);
    }
  }
  for (int i = 0; i < 3; ++i)
    add(std::string(Power::GEARBOXES[i].art), {{"type", "gearbox"}, {"gearbox_model", double(i)}},
        Power::GEARBOXES[i].size);
  for (int i = 0; i < 2; ++i)
    add(std::string(Power::RADIATORS[i].art), {{"type", "radiator"}, {"radiator_model", double(i)}},
        Power::RADIATORS[i].size);
  // The tanks differ in shape only and share one size.
  for (int i = 0; i < 3; ++i)
    add(std::string(Power::TANK_ART[i]), {{"type", "fuel"}, {"tank_shape", double(i)}}, Power::TANK_SIZE);
  return all;
}

std::vector<Exhibited> exhausts() {
  std::vector<Exhibited> all;
  for (const std::string_view kind : Addons::EXHAUSTS) {
    // build() returns the outlets as nodes, and the arrow hangs on them: 0.1 long with its centre
    // at 0.05, it begins at the outlet and points along the outlet's own z. A wrongly turned
    // outlet shows at once.
    all.push_back({std::string(Addons::spec(kind)->name), [=](Node3D& root) {
                     // An arrow of smoke at each outlet.
                     for (const auto& outlet : ExhaustArt::build(root, kind))
                       Geometry::box(*outlet, "Smoke", {0.012, 0.012, 0.1}, {0, 0, 0.05},
                                     Geometry::material(hex_color("c0453a")));
                   }});
  }
  return all;
}

// The first shelf is also the one shown without a subject, so the order matters. The turn is given
// as tilt, yaw and roll in degrees; show() uses the first two.
constexpr Shelf SHELVES[] = {{"guns", 2, {12, -62, 0}, guns},
                             {"muzzles", 7, {12, -138, 0}, muzzles},
                             {"breeches", 5, {22, 38, 0}, breeches},
                             {"autocannons", 3, {22, -52, 0}, autocannons},
                             {"machine_guns", 3, {20, -58, 0}, machine_guns},
                             {"devices", 5, {24, -142, 0}, devices},
                             {"tiles", 6, {14, -28, 0}, tiles},
                             {"wheels", 7, {12, -62, 0}, wheels},
                             {"powertrain", 5, {26, -142, 0}, powertrain},
                             {"exhausts", 4, {22, -28, 0}, exhausts}};

// Hidden meshes count too, so a muzzle prints the triangles of its whole barrel. Nodes without a
// mesh add nothing.
int triangles(const Node3D& root) {
  int count = 0;
  for (const MeshNode* node : root.below<MeshNode>())
    for (int i = 0; node->mesh && i < node->mesh->size(); ++i)
      count += int(node->mesh->surface(i).corner_count()) / 3;
  return count;
}

// The box round all visible points as root is posed at the time, so the caller must turn it first.
// Going point by point keeps the box tight; turning a finished box would make it larger than the
// part.
Box extent(const Node3D& root) {
  Box box;
  for (const MeshNode* node : root.below<MeshNode>()) {
    if (!node->mesh || !node->visible()) continue;
    const Transform pose = node->relative_to(root);
    for (int i = 0; i < node->mesh->size(); ++i)
      for (const Vec3& point : node->mesh->surface(i).positions) box.add(root.pose() * (pose * point));
  }
  return box;
}

void show(Node3D& root, const Shelf& shelf, std::optional<std::int64_t> single) {
  std::vector<Exhibited> items = shelf.items();
  // A number out of range takes the nearest item: -1 gives the first, 99 the last.
  if (single) items = {items[std::clamp<std::int64_t>(*single, 0, std::ssize(items) - 1)]};
  // Rounded up, so that a last row that isn't full still gets its place: 16 items in 5 columns
  // need (16 + 4) / 5 = 4 rows.
  const int columns = single ? 1 : shelf.columns, rows = (int(items.size()) + columns - 1) / columns;
  // The grid covers 16 by 9 units, the height that the camera's lens is set to below. Both must
  // change together.
  const Vec2 field(16.0 / columns, 9.0 / rows);
  // Here the wish is read as angles and not as a place, since the camera itself stays where it is.
  const Angles turned = wish.from ? Angles{wish.from->x, wish.from->y, wish.from->z} : shelf.turned;
  const auto world = Geometry::paint_world(root, true);
  world.surroundings.environment->background = hex_color("8b9496");
  world.surroundings.environment->ambient_energy = 0.6;
  world.sun.set_angles({-46, 34, 0});
  world.sun.energy = 1.25;
  for (int i = 0; i < int(items.size()); ++i) {
    // Items run from left to right and then down, from the top left corner at (-8, 4.5). With 3
    // columns and 4 rows a field is 5.33 by 2.25, and item 4 lands in column 1, row 1, at (0,
    // 1.125).
    const Vec3 middle((i % columns + 0.5) * field.x - 8, 4.5 - (i / columns + 0.5) * field.y, 0);
    auto& item = root.add<Node3D>(items[i].label);
    items[i].build(item);
    std::printf("%6d triangles  %s\n", triangles(item), items[i].label.c_str());
    // Yaw comes first and tilt after it, so the tilt is about the picture's own horizontal,
    // however far the part is turned.
    const Basis view = rotation(RIGHT, radians(turned.tilt)) * rotation(UP, radians(turned.yaw));
    // Turned but neither scaled nor moved yet, because the box measured next has to give scale and
    // offset.
    item.set_pose({view, {}});
    const Box box = extent(item);
    // The tighter direction decides. A box of 4 by 1 in a field of 5.33 by 2.25 allows 1.33 across
    // and 1.98 upwards, so the scale is 0.86 * 1.33 = 1.15. The extra 0.88 on the height leaves
    // room for the label.
    const double scale = 0.86 * std::min(field.x / box.size().x, 0.88 * field.y / box.size().y);
    // Taking off the scaled centre of the box puts the part's middle, not its origin, in the
    // field, raised a little above the label.
    item.set_pose({view * scale, middle + UP * (0.05 * field.y) - box.center() * scale});
    auto& label = root.add<TextNode>("Label");
    label.style = {.text = items[i].label, .size = 30, .pixel = 0.0055, .color = hex_color("20242a")};
    // Well in front of the parts, so that none hides it; with a parallel lens the nearness doesn't
    // make it larger.
    label.set_position({middle.x, middle.y - 0.45 * field.y, 8});
  }
  auto& camera = root.add<Camera>("Camera");
  camera.lens.parallel = true;
  camera.lens.height = 9;
  camera.lens.far = 60;
  camera.set_position({0, 0, 25});
}

const Page ARMOURY{"armoury",
                   "weapons and machinery: --subject guns, muzzles, breeches, autocannons, machine_guns, "
                   "devices, tiles, wheels, powertrain, exhausts",
                   [](Stage& stage) {
                     const auto parts = Text::split(wish.subject, ":");
                     // The first match ends the search: no subject gives the guns, and an unknown
                     // name builds nothing. Items count from 0, so guns:5 is the sixth.
                     for (const Shelf& shelf : SHELVES)
                       if (parts[0] == shelf.name || parts[0].empty())
                         return show(stage.add<Node3D>("Armoury"), shelf,
                                     parts.size() > 1 ? Text::to_whole(parts[1]) : std::nullopt);
                   }};

}  // namespace

}  // namespace tess
