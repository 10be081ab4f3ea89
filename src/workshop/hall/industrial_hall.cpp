/*
 * Builds the surroundings in which the vehicle stands: models placed by a JSON layout, spare
 * parts, lamps and, unless the hall is still, moving machinery and distant sounds. ready() runs
 * the add functions once, and they leave behind what later calls work on: polished materials for
 * mirror(), a hidden lamp for set_inspection(), fans and a hook for frame(). Before that these are
 * empty, so mirror() and set_inspection() do nothing. Shaders, lamps and shadows are chosen by
 * graphics level while building, whereas frame() asks for its level each time.
 */
#include "workshop/hall/industrial_hall.hpp"

#include <array>

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "engine/core/random.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/instance_set.hpp"
#include "engine/render/model.hpp"
#include "settings/graphics.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/running/running_side.hpp"
#include "vehicle/model/running/tracks_art.hpp"

namespace tess {

namespace {

constexpr const char* ASSETS = "assets/workshop/";

// Few entries, and near enough for any camera: more would be a broken file.
constexpr int MOST_ENTRIES = 512;

struct Layout {
  struct Thing {
    std::string asset;
    Transform stands;
    // The asset is a bare name: "floor" becomes assets/workshop/floor.glb. add_models() compares
    // the same name to pick out special models, so renaming one in the layout changes how it is
    // treated.
    ModelRef load() const { return Model::load(ASSETS + asset + ".glb"); }
  };
  std::vector<Thing> things;
  std::vector<Vec3> obstacles;
};

// A file that gives nothing is logged once and yields an empty layout: the hall then still gets
// its lights and stock, but no models and no obstacles.
Layout read_layout() {
  const Dict file = Json::load(Files::data(ASSETS + std::string("layout.json"))).content.dict();
  if (file.empty()) Log::error_once("hall layout", "cannot read the layout of the workshop's hall");
  Layout layout;
  for (const Value& entry : file.array("obstacles")) {
    const Array triple = entry.array();
    // An entry without exactly three values is skipped silently and doesn't count towards the
    // limit; those after the 512th kept are ignored.
    if (triple.size() == 3 && std::ssize(layout.obstacles) < MOST_ENTRIES)
      layout.obstacles.push_back({triple[0].real(), triple[1].real(), triple[2].real()});
  }
  for (const Dict& entry : records(file, "instances")) {
    if (std::ssize(layout.things) == MOST_ENTRIES) break;
    layout.things.push_back({entry.text("asset"), pose_at(entry.vec3("at"), {0, entry.real("yaw"), 0})});
  }
  return layout;
}

TextureRef load_mineral() {
  return Texture::load("assets/finish/concrete.png", {Texture::Filter::MIPMAPS, true});
}

TextureRef load_sunshine() {
  return Texture::load(ASSETS + std::string("floor-sun.png"), {.filter = Texture::Filter::MIPMAPS});
}

// What the hall is painted with, by the beginnings of its surfaces' names.
struct Finishes {
  MaterialRef painted, floor, deck;
  std::vector<std::pair<const char*, MaterialRef>> special;

  // The first matching beginning wins, so a longer name must stand before a shorter one that it
  // starts with. No match, or an empty name, gives the painted finish. The answer refers into this
  // object and must not outlive it.
  const MaterialRef& of(const std::string& name) const {
    const auto found =
        std::ranges::find_if(special, [&](const auto& entry) { return name.starts_with(entry.first); });
    return found == special.end() ? painted : found->second;
  }
};

Finishes make_finishes() {
  const int quality = Graphics::level(Graphics::TERRAIN);
  // The phone variant swaps the floor's shader, gives it a baked occlusion texture and lets the
  // concrete walls share the painted material instead of making another.
  const bool simplified = RunFacts::has("android") && quality <= 2;
  const TextureRef mineral = load_mineral();
  const auto made = [&](const char* effect) {
    const MaterialRef material = Material::make(Effect::named(effect, quality));
    material->set("mineral", mineral);
    return material;
  };
  Finishes all{.painted = made("workshop/hall/painted"),
               .floor = made(simplified ? "workshop/hall/simple_floor" : "workshop/hall/concrete_floor"),
               .deck = made("workshop/hall/concrete_deck")};
  all.special = {{"Poured assembly deck", all.deck},
                 {"Board-formed concrete", simplified ? all.painted : made("workshop/hall/concrete_wall")},
                 {"Window panes", made("workshop/hall/panes")},
                 {"Wall sheets", made("workshop/hall/sheets")}};
  all.floor->set("sunny", load_sunshine());
  if (simplified)
    all.floor->set("baked_occlusion", Texture::load(ASSETS + std::string("bay-occlusion.png"), {}));
  return all;
}

// Replaces what the model file brought, surface by surface. On the floor model the surface names
// don't matter; elsewhere a surface without a material counts as nameless and is painted.
void finish(MeshNode& node, const Finishes& finishes, bool floor) {
  node.shadow = Casting::OFF;
  for (int i = 0; node.mesh && i < node.mesh->size(); ++i) {
    const MaterialRef& built = node.mesh->material(i);
    node.set_surface_material(i, floor ? finishes.floor : finishes.of(built ? built->name : ""));
  }
}

struct Spot {
  const char* name;
  Vec3 from, to;
  double energy;
  const char* color;
  int quality, phone_quality;  // the least that has it
};
// The order counts, since add_lights() lets only the first entry cast shadows. At level 1 the rim
// lamp is lit on a desktop but not on android, where it needs 2.
constexpr std::array SPOTS{
    Spot{"Bay key", {-4.4, 8.25, -3.9}, {0, 0, 0}, 4.1, "ffe9c8", 0, 0},
    Spot{"Bay rim", {4.8, 7.15, 4.8}, {0, 1.1, 0.6}, 2.8, "dfeaf5", 1, 2},
    Spot{"Fabrication aisle", {-11.3, 6.8, 4}, {-11.4, 0, 3.8}, 1.6, "ffe9c8", 2, 3},
    Spot{"Stock room", {10.7, 6.5, -12.8}, {9.4, 0, -15}, 1.4, "ffe9c8", 3, 3},
};

}  // namespace

// Goes through the same layout as add_models(), so both ask for the same model files.
std::vector<TextureRef> IndustrialHall::load_ahead() {
  for (const Layout::Thing& thing : read_layout().things) thing.load();
  return {load_mineral(), load_sunshine()};
}

void IndustrialHall::ready() {
  add_models();
  add_stock();
  add_lights();
  // frame() uses cues_ without a test. That holds because a still hall, which has no player,
  // doesn't listen for frames either.
  if (!still_) {
    cues_ = &add<SoundPlayer>("Work elsewhere");
    cues_->set_position({-11.7, 1.22, -5.7});
    cues_->set_bus("Environment");
    cues_->set_reach(2.8, 31);
    cues_->set_volume(-25);
  }
  listen(FRAME, !still_);
}

void IndustrialHall::add_models() {
  const Layout layout = read_layout();
  obstacles_ = layout.obstacles;
  const Finishes finishes = make_finishes();
  // Kept so that mirror() can go on changing these two materials after the local finishes are
  // gone.
  polished_ = {finishes.floor, finishes.deck};
  for (const Layout::Thing& thing : layout.things) {
    const std::string& asset = thing.asset;
    const ModelRef model = thing.load();
    if (!model) continue;  // it is in the log
    Node3D& placed = add(model->make_nodes());
    // The layout's pose goes in front of the model's own, so an offset or turn in the model's root
    // is kept.
    placed.set_pose(thing.stands * placed.pose());
    // The root may be a mesh itself, so it is finished apart from the nodes below it.
    if (auto* own = dynamic_cast<MeshNode*>(&placed)) finish(*own, finishes, asset == "floor");
    for (MeshNode* part : placed.below<MeshNode>()) finish(*part, finishes, asset == "floor");
    if (asset == "vent_rotor") fans_.push_back(placed);
    // Fans are collected, but there is one hook: a second one in the layout would take its place
    // and the first would hang still.
    if (asset == "hoist_hook") hook_ = placed;
  }
}

// Spare parts.
void IndustrialHall::add_stock() {
  Node3D& stand = add<Node3D>("Spare wheels");
  stand.set_pose({rotation(UP, -0.17), {-7.35, 0.17, -13.83}});
  for (const double z : {-0.37, 0.0, 0.37})
    RunningSide::build_wheel(stand, "Road wheel", {0, 0.33, z}, 0.33, 0.14, 1, false, 1);
  RunningSide::build_wheel(stand, "Drive sprocket", {-0.57, 0.41, -0.31}, 0.41, 0.22, 1, true, 0);

  const InstanceSetRef links = InstanceSet::make(TracksArt::shoe_mesh(0));
  links->resize(18);
  for (int i = 0; i < links->size(); ++i) {
    // Integer division stacks the links three by three in two layers. Link 14 has column 2, layer
    // 1 and row 5 / 3 = 1, so it lies at (-8.78, 0.41, 14.94).
    const Vec3 place{-9.7 + i % 3 * 0.46, 0.35 + i / 9 * 0.06, 14.76 + i % 9 / 3 * 0.18};
    links->set_pose(i, at(place) * scaled({0.43, 0.046, 0.17}));
  }
  add<BatchNode>("Spare links", links);
  // Only the wheels are reached below; the links hang from the hall and not from the stand, so
  // their shadow setting stays as it was.
  if (Graphics::level(Graphics::SHADOWS) > 1) return;
  for (Drawable* part : stand.below<Drawable>()) part->shadow = Casting::OFF;
}

void IndustrialHall::add_lights() {
  const int quality = Graphics::level(Graphics::WORKSHOP);
  const EnvironmentRef air = Environment::make();
  air->background = hex_color("87929a");
  air->ambient_color = hex_color("c6ced4");
  // At level 0 the first of SPOTS is the only one lit, and the ambient light is stronger.
  air->ambient_energy = quality == 0 ? 0.53 : 0.45;
  air->sky_reflections = false;
  air->glow = Graphics::level(Graphics::GLOW) > 0;
  air->glow_intensity = 0.14;
  air->glow_bloom = 0.015;
  add<EnvironmentNode>("Air", air);

  SunNode& day = add<SunNode>("High window daylight");
  day.set_angles({-29, -68, -10});
  day.color = hex_color("cfe0ee");
  day.energy = 0.46;
  for (const Spot& spot : SPOTS) {
    if (quality < (RunFacts::has("android") ? spot.phone_quality : spot.quality)) continue;
    LampNode& lamp = add<LampNode>(spot.name);
    lamp.set_pose({facing(spot.to - spot.from), spot.from});
    lamp.color = hex_color(spot.color);
    lamp.energy = spot.energy;
    lamp.range = 21;
    lamp.cone = 52;
    lamp.falloff = 0.74;
    lamp.shadows = &spot == &SPOTS[0] && Graphics::level(Graphics::SHADOWS) > 0;
  }
  fill_ = add<LampNode>("Interior inspection fill");
  fill_->set_position({1.25, 3.1, -0.77});
  fill_->energy = 0.91;
  fill_->range = 6.6;
  fill_->set_visible(false);
}

void IndustrialHall::mirror(const std::array<Box, 2>& blocks) {
  std::vector<Vec4> corners;
  // Each block gives two corners, low then high, so the shaders get four entries whatever happens.
  // An empty block becomes two zero points instead of its meaningless bounds.
  for (const Box& block : blocks)
    for (const Vec3& corner : {block.low, block.high})
      corners.emplace_back(block.empty() ? Vec3(0.0) : corner, 0);
  for (const MaterialRef& material : polished_) material->set("vehicle", corners);
}

void IndustrialHall::set_inspection(bool active) {
  if (fill_) fill_->set_visible(active);
}

void IndustrialHall::frame(double seconds) {
  elapsed_ += seconds;
  if (Graphics::level(Graphics::WORKSHOP) >= 2) {
    // The turn is multiplied on the right, so each fan spins about its own axis, and it grows with
    // the time passed, so the speed doesn't depend on the frame rate.
    for (const Handle<Node3D>& fan : fans_)
      if (fan) fan->set_pose(fan->pose() * Transform{rotation(BACK, 0.77 * seconds), {}});
    // The swing is worked out from the total time rather than added up, so it can't drift. It
    // reaches about 1.5 degrees one way and 1.2 the other, with periods of some 9 and 15 seconds;
    // the yaw is left alone.
    if (hook_)
      hook_->set_angles({degrees(0.026 * std::sin(0.68 * elapsed_)), hook_->angles().yaw,
                         degrees(0.021 * std::sin(0.41 * elapsed_))});
  }
  if (elapsed_ < next_cue_) return;
  Random& chance = Random::common();
  // Counted from now, not from the time that was due: a cue played at 12.0 that draws 15 is
  // followed by one at 27.0.
  next_cue_ = elapsed_ + chance.real(13, 26);
  cues_->set_clip(Clip::load(chance.chance(0.5) ? "assets/audio/dock_mount.wav" : "assets/audio/shift.wav"));
  cues_->set_pitch(chance.real(0.72, 0.86));
  cues_->play();
}

}  // namespace tess
