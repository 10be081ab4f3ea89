// Everything that the game loads by name is there and holds what the code looks for in
// it. A family that has not been made yet is skipped: from its first file on it has to be
// complete.

#include <gtest/gtest.h>

#include "engine/audio/clip.hpp"
#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "engine/render/model.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/crew/crew_languages.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/model/guns/assets.hpp"
#include "vehicle/model/inside/ammo_art.hpp"
#include "vehicle/model/inside/interior_art.hpp"
#include "vehicle/model/inside/powertrain_art.hpp"
#include "vehicle/model/outfit/exhaust_art.hpp"
#include "vehicle/model/running/tracks_art.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/weapons/hatch_parts.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess {
namespace {

// Each picture has to be readable and at least 64 pixels wide and high. A failure names its path
// and the rest are still checked.
void expect_pictures(const std::vector<std::string>& paths) {
  for (const std::string& path : paths) {
    const Loaded<Bytes> file = Files::read(Files::data(path));
    const auto size = file ? Image::size_of(file.content) : std::nullopt;
    EXPECT_TRUE(size && size->width >= 64 && size->height >= 64) << path;
  }
}

// The first mesh of a model; an empty one, and a failure, when there is none.
MeshRef mesh_of(const std::string& path) {
  const ModelRef model = Model::load(path);
  const MeshRef mesh = model ? model->first_mesh() : nullptr;
  EXPECT_TRUE(mesh) << path;
  // The result is never null, so callers can dereference it at once and still report their other
  // failures.
  return mesh ? mesh : Mesh::make();
}

// Adds up all surfaces, taking each as a plain list of triangles with three corners apiece.
int triangles(const Mesh& mesh) {
  int count = 0;
  for (int i = 0; i < mesh.size(); ++i) count += int(mesh.surface(i).corner_count()) / 3;
  return count;
}

// Surfaces without a material are passed over, and the name has to match in full.
bool has_material(const Mesh& mesh, std::string_view name) {
  for (int i = 0; i < mesh.size(); ++i)
    if (mesh.material(i) && mesh.material(i)->name == name) return true;
  return false;
}

// Its middle, or that of its foot, at the origin.
void expect_size(const Mesh& mesh, const Vec3& size, bool standing, const std::string& path) {
  // For a size of {1, 2, 2} the low corner is {-0.5, -1, -1} when centred and {-0.5, 0, -1} when
  // standing. Both corners are compared, so a model of the right size in the wrong place fails
  // too.
  const Vec3 low = standing ? Vec3(-size.x / 2, 0, -size.z / 2) : size * -0.5;
  EXPECT_LT(distance(mesh.bounds().low, low), 0.001) << path;
  EXPECT_LT(distance(mesh.bounds().high, low + size), 0.001) << path;
}

// Hundreds of them are drawn: from afar each is a simple block, as its maker modelled it.
void expect_coarser(const Mesh& mesh, const std::string& path) {
  const auto& forms = mesh.surface(0).reduced;
  // Guards the call of back() below. A failed ASSERT leaves only this helper, and the calling test
  // goes on.
  ASSERT_GE(forms.size(), 2u) << path;
  EXPECT_LE(forms.back().indices.size(), 20u * 3) << path;
  // The error grows along the list, so the last form is the coarsest, the one held to 20 triangles
  // above.
  EXPECT_TRUE(std::ranges::is_sorted(forms, {}, &MeshSurface::Reduced::error)) << path;
}

TEST(GameData, Decorations) {
  std::vector<std::string> cards;
  for (const std::string_view kind : Decor::kinds()) {
    const std::string path = Decor::model_file(kind);
    const MeshRef near = mesh_of(path), far = mesh_of(Decor::model_file(kind, true));
    for (const Mesh* mesh : {near.get(), far.get()}) {
      // Both levels have the same size and foot, so that the model does not jump when one takes
      // the place of the other.
      expect_size(*mesh, Addons::spec(kind)->size, true, path);
      for (int i = 0; i < mesh->size(); ++i)
        EXPECT_TRUE(mesh->material(i) && mesh->material(i)->name.starts_with("MAT_DEC")) << path;
    }
    // A far model with as many triangles as the near one would save nothing.
    EXPECT_LT(triangles(*far), triangles(*near)) << path;
    cards.push_back(Decor::card_file(kind));
  }
  expect_pictures(cards);
  // What sways is told from its mount, and the cloth of a flag from its staff.
  for (const char* flag : {"dec070", "dec071"})
    EXPECT_TRUE(has_material(*mesh_of(Decor::model_file(flag)), "MAT_DEC18")) << flag;
}

TEST(GameData, TrackLinks) {
  using enum TrackWheels::Arrangement;
  // Each profile needs a shoe for each of these four wheel arrangements.
  for (int style = 0; style < int(Tracks::PROFILES.size()); ++style) {
    for (const auto wheels : {FOLLOW_WHEELS, CENTERED, OVERLAPPING, INTERLEAVED}) {
      const std::string path = TracksArt::shoe_file(style, wheels);
      const MeshRef link = mesh_of(path);
      // The link's origin lies between its two faces: the shoe reaches up to OUTER_SHOE and the
      // web down to -INNER_WEB. A link made about another origin would sit off the track's line.
      EXPECT_NEAR(link->bounds().high.y, Tracks::OUTER_SHOE, 0.01) << path;
      EXPECT_NEAR(link->bounds().low.y, -Tracks::INNER_WEB, 0.01) << path;
      // Every surface has to carry vertex colours, not just the first.
      for (int i = 0; i < link->size(); ++i) EXPECT_FALSE(link->surface(i).colors.empty()) << path;
      expect_coarser(*link, path);
    }
  }
}

TEST(GameData, TrackWheels) {
  const std::string folder(TrackWheelCatalog::DIRECTORY);
  std::vector<std::string> cards;
  for (const TrackWheelCatalog::Model& model : TrackWheelCatalog::MODELS) {
    const std::string id(model.id);
    std::vector<std::string> files{folder + id + ".glb"};
    // A road wheel comes in two forms. The plain file is the one that the catalog describes, so a
    // paired model also needs a single wheel and an unpaired one a twin.
    if (id.starts_with(TrackWheelCatalog::PREFIXES[TrackWheelCatalog::Role::ROAD]))
      files.push_back(folder + id + (model.paired ? "-single.glb" : "-twin.glb"));
    for (const std::string& path : files) {
      const MeshRef wheel = mesh_of(path);
      // One wide and two across, which makes the radius 1, so a wheel can be scaled by its width
      // and its radius directly.
      expect_size(*wheel, {1, 2, 2}, false, path);
      EXPECT_EQ(wheel->size(), 1) << path;  // the finish goes onto the first surface
      expect_coarser(*wheel, path);
    }
    cards.push_back(folder + "thumbs/" + id + ".png");
  }
  expect_pictures(cards);
}

TEST(GameData, Sights) {
  std::vector<std::string> cards;
  for (const AccessoryKind& kind : Addons::specs()) {
    // The accessory list holds other things too, which are left to other tests.
    if (!Sights::contains(kind.kind)) continue;
    const std::string stem = std::string(Sights::PATH) + std::string(kind.kind);
    // Starts above the count allowed for the first level. After that each level has to have fewer
    // triangles than the one before it.
    int before = 1 << 20;
    for (const char* level : {".glb", "_lod1.glb", "_lod2.glb"}) {
      const MeshRef mesh = mesh_of(stem + level);
      expect_size(*mesh, Vec3(1), true, stem + level);
      EXPECT_TRUE(has_material(*mesh, "Sight enamel")) << stem << level;
      EXPECT_LT(triangles(*mesh), before) << stem << level;
      before = triangles(*mesh);
    }
    const ModelRef model = Model::load(stem + ".glb");
    // The named node has to be there in the nearest model as well as the mesh.
    EXPECT_TRUE(model && model->root().child("SightEye")) << stem;
    cards.push_back(stem + ".png");
  }
  // Guards against a filter that lets too few kinds through, for then the checks above would pass
  // without looking at them.
  EXPECT_EQ(cards.size(), 12u);
  expect_pictures(cards);
}

TEST(GameData, StowedRounds) {
  // Capturing starts before the first mesh is asked for, so that no message about a missing file
  // is missed.
  testing::internal::CaptureStderr();
  std::vector<MeshRef> meshes{AmmoArt::carousel_piece_mesh({})};
  // The loop includes SMOKE and relies on its being the last kind. A kind added after it would go
  // unchecked.
  for (int kind = 0; kind <= int(RoundKind::SMOKE); ++kind) {
    meshes.push_back(AmmoArt::round_mesh(RoundKind(kind)));
    meshes.push_back(AmmoArt::carousel_piece_mesh(RoundKind(kind)));
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");  // a missing one is replaced, and logged
  // Racks stretch them to a round's diameter and length, the tip towards −z.
  for (const MeshRef& mesh : meshes) {
    const Box box = mesh->bounds();
    // Each measures one unit along every axis, so stretching it by a round's size gives that size
    // directly.
    for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(box.size()[axis], 1, 0.05);
    EXPECT_LT(length(box.center()), 0.03);
  }
}

TEST(GameData, GunSystem) {
  // Compares both corners of the bounds with the expected box, each within 0.012.
  const auto expect = [](const std::string& name, const Box& box) {
    const std::string path = "assets/gun_system/" + name + ".glb";
    const MeshRef mesh = mesh_of(path);
    EXPECT_LT(distance(mesh->bounds().low, box.low), 0.012) << path;
    EXPECT_LT(distance(mesh->bounds().high, box.high), 0.012) << path;
    // Only the smoothbore's materials are looked up by name, so the other models are done here.
    // Each surface of a smoothbore part must have a material whose name is known.
    if (!name.starts_with("smoothbore_")) return;
    for (int i = 0; i < mesh->size(); ++i)
      EXPECT_TRUE(Assets::smoothbore_finish(mesh->material(i)->name)) << path << mesh->material(i)->name;
  };
  const Box centred{Vec3(-0.5), Vec3(0.5)};
  for (const std::string family : {"smoothbore", "howitzer"}) {
    // The barrel starts at the origin and runs towards −z with a radius of 1, so stretching it
    // moves the muzzle and leaves the rear end in place.
    expect(family + "_barrel", {{-1, -1, -1}, {1, 1, 0}});
    expect(family + "_receiver", centred);
    expect(family + "_recoil", centred);
  }
  for (const char* name :
       {"azimuth_stabilizer", "elevation_stabilizer", "carousel_carrier", "carousel_carrier_low"})
    expect(name, centred);
  // These stand on their foot at y = 0, unlike the centred parts above.
  for (const char* name : {"optical_rangefinder", "laser_rangefinder"})
    expect(name, {{-0.5, 0, -0.5}, {0.5, 1, 0.5}});
  // Projectiles fly tip first, half a unit thick.
  for (const char* name : {"flight_dart", "flight_heat", "flight_he", "flight_hesh", "flight_smoke"}) {
    const Box box = mesh_of(std::string("assets/gun_system/") + name + ".glb")->bounds();
    EXPECT_LE(box.high.x, 0.51) << name;
    // More of the body lies ahead of the origin than behind it: reaching from z = -0.7 to 0.3
    // passes, the reverse does not.
    EXPECT_GT(-box.low.z, box.high.z) << name;
  }
}

TEST(GameData, Powertrain) {
  std::vector<std::string> cards;
  // A failed ASSERT leaves this lambda only, so one missing model does not keep the others from
  // being checked, but its card is then not looked for.
  const auto expect = [&](std::string_view key, bool cylinders) {
    const std::string path = "assets/powertrain/" + std::string(key) + ".glb";
    const ModelRef model = Model::load(path);
    ASSERT_TRUE(model) << path;
    const auto mesh = [&](const char* name) {
      // The wanted part may be the root itself, so its name is compared before the children are
      // searched.
      const Model::Part* part = model->root().name == name ? &model->root() : model->root().child(name);
      return part ? part->mesh : nullptr;
    };
    ASSERT_TRUE(mesh("Core")) << path;
    for (int axis = 0; axis < 3; ++axis) EXPECT_GT(mesh("Core")->bounds().size()[axis], 0.2) << path;
    // It works both ways: a turbine, gearbox, radiator or tank that does have a Cylinder fails as
    // well.
    EXPECT_EQ(mesh("Cylinder") != nullptr, cylinders) << path;
    if (cylinders && key != "radial_gas") {
      // A cylinder is one unit long in z. The radial engine is left out of this rule.
      EXPECT_NEAR(mesh("Cylinder")->bounds().size().z, 1, 0.01) << path;
    }
    cards.push_back(PowertrainArt::card_file(std::string(key)));
  };
  for (const char* engine : {"v_gas", "v_diesel", "radial_gas", "inline_gas", "inline_diesel"})
    expect(engine, true);
  for (const char* engine : {"turbine_compact", "turbine_heavy"}) expect(engine, false);
  // These names come from the game's own tables, so an entry added there is checked without a
  // change here.
  for (const Power::Gearbox& gearbox : Power::GEARBOXES) expect(gearbox.art, false);
  for (const Power::Radiator& radiator : Power::RADIATORS) expect(radiator.art, false);
  for (const std::string_view tank : Power::TANK_ART) expect(tank, false);
  expect_pictures(cards);
}

// An engine without an outlet could not be started.
TEST(GameData, Exhausts) {
  std::vector<std::string> cards;
  for (const std::string_view kind : Addons::EXHAUSTS) {
    const std::string path = "assets/exhaust/" + std::string(kind) + ".glb";
    expect_size(*mesh_of(path), Addons::spec(kind)->size, false, path);
    // The box in which the exhaust is modelled, centred on the origin.
    const Box box = Box::around({}, Addons::spec(kind)->size);
    for (const ExhaustArt::Outlet& outlet : ExhaustArt::outlets(kind)) {
      EXPECT_TRUE(outlet.name.starts_with("Outlet_"));
      // Gas has to come out at the surface of the box or inside it, at most 0.02 away.
      EXPECT_LT(box.distance(outlet.pose.origin), 0.02) << path;
      // Nothing of it stands in the way of its own gas.
      EXPECT_FALSE(box.grown(-0.05).contains(outlet.pose * Vec3(0, 0, 0.1))) << path;
    }
    cards.push_back(ExhaustArt::card_file(kind));
  }
  expect_pictures(cards);
}

TEST(GameData, ReactiveArmor) {
  std::vector<std::string> cards;
  for (int i = 0; i < int(ERA::MODELS.size()); ++i) {
    // Every model needs a picture, even one without a file, so the card is noted before the skip.
    cards.push_back(ERA::thumbnail(i));
    const std::string path(ERA::MODELS[i].model);
    if (path.empty()) continue;
    const ModelRef model = Model::load(path);
    ASSERT_TRUE(model) << path;
    for (const char* name : {"Exterior", "Spent", "Trace"}) {
      const Model::Part* part = model->root().child(name);
      ASSERT_TRUE(part && part->mesh) << path << " " << name;
      // The spent form may have any size, while the other two must fill the model's box around its
      // middle.
      if (part->name != "Spent") expect_size(*part->mesh, ERA::MODELS[i].size, false, path);
    }
  }
  for (const Chevron& chevron : ERA::chevrons()) cards.push_back(chevron.thumbnail);
  // The models and the chevrons together make nine pictures. One added to either table needs this
  // number raised.
  EXPECT_EQ(cards.size(), 9u);
  expect_pictures(cards);
}

TEST(GameData, RoofFittings) {
  std::vector<std::string> cards;
  for (const Hatch::Model& model : Hatch::MODELS) {
    const std::string path = Text::format("assets/roof_fittings/%s.glb", model.style);
    const ModelRef file = Model::load(path);
    ASSERT_TRUE(file) << path;
    // Every style has a frame and one cover with its hardware. The lines below add what only some
    // styles have.
    std::vector<std::string> parts{"Frame", "CoverA", "HardwareA"};
    // A model without height lies flush and needs no body.
    if (model.height > 0) parts.push_back("Body");
    if (model.style == "hatch_split") parts.insert(parts.end(), {"CoverB", "HardwareB"});
    if (model.style == "cupola_open") parts.insert(parts.end(), {"ShieldA", "ShieldB"});
    for (const std::string& name : parts) {
      const Model::Part* part = file->root().child(name);
      ASSERT_TRUE(part && part->mesh) << path << " " << name;
      const Vec3 size = part->mesh->bounds().size();
      // Only the frame is measured here: for other parts 1 is compared with itself. The next line
      // does the same for all but the covers, whose thickness is 0.05.
      EXPECT_NEAR(name == "Frame" ? size.x : 1, 1, 0.001) << path;
      EXPECT_NEAR(name.starts_with("Cover") ? size.y : 0.05, 0.05, 0.001) << path;
    }
    cards.push_back(Hatch::thumbnail(model.style));
  }
  expect_pictures(cards);
}

TEST(GameData, AddonPlates) {
  std::vector<std::string> cards;
  // Kinds 0 to 6 are the ones looked for as model files here.
  for (int kind = 0; kind <= 6; ++kind) {
    const std::string path = External::model_file(kind);
    const MeshRef panel = mesh_of(path);
    EXPECT_TRUE(has_material(*panel, "Panel steel") || has_material(*panel, "Woven steel")) << path;
    const bool flexible = External::PROFILES[kind].rubber;
    // Rubber panels need both flexes, and stiff ones must have neither.
    EXPECT_EQ(panel->has_blend("Outward flex"), flexible) << path;
    EXPECT_EQ(panel->has_blend("Inward flex"), flexible) << path;
    // Seen from the front it is the outline.
    EXPECT_NEAR(panel->bounds().size().x, 1, 0.02) << path;
    // Width and height are 1, so the panel can be stretched to the plate's own size. The depth is
    // left open.
    EXPECT_NEAR(panel->bounds().size().y, 1, 0.02) << path;
    cards.push_back(External::card_file(kind));
  }
  expect_pictures(cards);
}

TEST(GameData, Liveries) {
  const std::string folder(LiveryCatalog::PATH);
  // These two belong to no single preset, so the loop below would not reach them.
  std::vector<std::string> pictures{folder + "masks/service.png", folder + "thumbnails/classic.png"};
  // An empty catalog would let the loop pass without a single check.
  EXPECT_FALSE(LiveryCatalog::presets().empty());
  for (const LiveryCatalog::Preset& livery : LiveryCatalog::presets()) {
    pictures.push_back(LiveryCatalog::thumbnail(livery.id));
    // A solid livery has no pattern, so no file is expected for it.
    if (livery.pattern != "solid") pictures.push_back(folder + "patterns/" + livery.pattern + ".png");
  }
  expect_pictures(pictures);
}

TEST(GameData, InteriorFittings) {
  std::vector<std::string> cards;
  for (const InteriorLayout::BoardKind& kind : InteriorLayout::BOARD_KINDS)
    cards.push_back(InteriorArt::card_file(kind.id));
  for (const std::string_view kind : InteriorLayout::LINER_IDS) cards.push_back(InteriorArt::card_file(kind));
  expect_pictures(cards);
}

TEST(GameData, SinglePictures) {
  expect_pictures({"assets/finish/coated-steel.png", "assets/finish/wood-grain.png",
                   "assets/finish/field-canvas.png", "assets/brand/logo.png", "assets/brand/icon.png"});
}

TEST(GameData, SampleVehicles) {
  std::vector<std::string> pictures;
  for (const Samples::Sample& sample : Samples::SAMPLES) {
    // The design has to be readable, not merely there.
    EXPECT_TRUE(Samples::read(sample.id)) << sample.stem;
    pictures.push_back(Samples::picture_file(sample));
  }
  expect_pictures(pictures);
}

TEST(GameData, Sounds) {
  const struct {
    std::vector<const char*> names;
    // The limit holds for each sound of its group: short ones for clicks, 20 for the two that
    // last.
    double longest;  // seconds
  } GROUPS[] = {
      {{"ui_click", "ui_choose", "ui_back", "ui_save", "ui_error", "dock_snap"}, 0.2},
      {{"dock_mount", "dock_remove", "confirm_hit", "confirm_damaged", "confirm_destroyed"}, 0.4},
      {{"ventilation", "yard"}, 20},
  };
  for (const auto& [names, longest] : GROUPS) {
    for (const std::string name : names) {
      const Clip clip = Clip::load("assets/audio/" + name + ".wav");
      // Stops the whole test at the first clip that does not load, since its samples are read
      // next.
      ASSERT_TRUE(clip) << name;
      EXPECT_LE(clip.seconds(), longest) << name;
      // It is heard, begins and ends without a click, and is not cut off at the top.
      const auto& samples = clip.sound()->samples;
      // The largest by magnitude, returned with its own sign, so a trough of -20000 wins over a
      // peak of 15000. That is why the checks below take the magnitude again.
      const int loudest = *std::ranges::max_element(samples, {}, [](int sample) { return std::abs(sample); });
      EXPECT_GT(std::abs(loudest), 8000) << name;
      EXPECT_LT(std::abs(loudest), 32000) << name;
      // The last sample lies near the first, so that a sound played in a loop does not jump at the
      // seam.
      EXPECT_LT(std::abs(samples.front() - samples.back()), 3000) << name;
    }
  }
}

TEST(GameData, CrewVoices) {
  for (const std::string language : CrewLanguages::IDS) {
    const std::string folder = "assets/audio/crew/" + language + "/";
    const Dict pack = Json::load(Files::data(folder + "lines.json")).content.dict();
    std::vector<std::string> ids;
    for (const auto& event : pack.dict("events")) {
      // An event may have several lines, and each needs a recording named after its id.
      for (const Value& line : event.value.array()) {
        ids.push_back(line.dict().text("id"));
        EXPECT_TRUE(Clip::load_anew(folder + ids.back() + ".ogg")) << folder << ids.back();
        // A line needs an actor from the pack's cast unless it is marked as external.
        EXPECT_TRUE(line.dict().flag("external") || pack.dict("cast").has(line.dict().text("actor")))
            << folder << ids.back();
      }
    }
    // The preview has to be one of the lines found above. This also fails for a pack without any
    // lines, which the loops would let through.
    EXPECT_NE(std::ranges::find(ids, pack.text("preview")), ids.end()) << language;
  }
}

}  // namespace
}  // namespace tess
