/*
 * Takes the small pictures of parts that are shown as cards, one function for each family of
 * parts. Each opens a single Studio for its family, then goes through a catalog: it loads or
 * builds a model, puts it on the stage, shoots it from a fixed angle and saves the PNG under the
 * name that the catalog or art class gives. Models read from files pass through dressed_model()
 * and stand(), while art classes build straight onto the stage. None of the functions takes a
 * model off the stage itself between two cards. The models must exist before the cards are made.
 */
#include "cards/cards.hpp"

#include "engine/core/text.hpp"
#include "kit/outputs.hpp"
#include "models/reactive/boxes.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "vehicle/model/inside/interior_art.hpp"
#include "vehicle/model/inside/powertrain_art.hpp"
#include "vehicle/model/outfit/exhaust_art.hpp"
#include "vehicle/model/outfit/hatch_art.hpp"
#include "vehicle/model/running/road_wheel_art.hpp"
#include "vehicle/outside/addon_catalog.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

void make_decoration_cards() {
  Studio studio;
  for (const std::string_view kind : Decor::kinds()) {
    const std::string stem = Decor::stem(kind);
    // Skipped before anything is put on the stage, so nothing of it can show in the next card.
    if (kind == "dec073" || kind == "dec074") continue;  // they show another one's card
    stand(studio, dressed_model(Decor::model_file(kind)));
    // Helmets are shot from a lower angle and from nearly the opposite side, 218 instead of 33
    // degrees.
    const bool helmet = kind == "dec013" || kind == "dec014" || kind == "dec015";
    const Bytes card = studio.shoot({.from = {helmet ? -12.0 : -24.0, helmet ? 218.0 : 33.0, 0}}).png();
    save_output("assets/decorations/cards/" + stem + ".png", card);
    // Some kinds have their icon under another name than their own stem; the same picture is then
    // saved a second time there.
    if (const std::string icon = Decor::card_file(kind); !icon.ends_with(stem + ".png"))
      save_output(icon, card);
  }
}

void make_wheel_cards() {
  Studio studio;
  for (const TrackWheelCatalog::Model& wheel : TrackWheelCatalog::MODELS) {
    const std::string folder(TrackWheelCatalog::DIRECTORY), id(wheel.id);
    // The width goes along x and the radius along both y and z, so the wheel stays round whatever
    // its width.
    stand(studio, dressed_model(folder + id + ".glb"), scaled({wheel.width, wheel.radius, wheel.radius}));
    save_output(folder + "thumbs/" + id + ".png", studio.shoot({.from = {-12, 62, 0}}).png());
  }
}

void make_tire_cards() {
  Studio studio;
  const RoadWheelArt::Rim& rim = RoadWheelArt::rim(0);
  for (int kind = 0; kind < int(RoadLayout::TIRES.size()); ++kind) {
    const RoadWheelArt::Tire& tire = RoadWheelArt::tire(kind);
    // Wall and tread are separate meshes with one effect, and `tread_face` tells it which of them
    // it draws. Each therefore needs a material of its own.
    for (const bool tread : {false, true}) {
      const MaterialRef rubber = Material::make(Effect::named("vehicle/model/running/road_rubber"));
      rubber->set("rubber_tint", hex_color("4a4842"));
      rubber->set("bead_radius", RoadWheelArt::RIM_RADIUS);
      rubber->set("tread_face", tread);
      studio.stage().add<MeshNode>("Rubber", tread ? tire.tread : tire.wall, rubber);
    }
    // Rim and hub are those of rim 0 for each tire, so the cards differ in the rubber alone.
    studio.stage().add<MeshNode>("Rim", rim.painted, Geometry::material(hex_color("777d63"), 0.42, 0.72));
    studio.stage().add<MeshNode>("Hub", rim.bare, Geometry::material(hex_color("5b5d55"), 0.5, 0.55));
    save_output(Text::format("assets/wheeled/%s.png", RoadLayout::TIRES[kind].file),
                studio.shoot({.from = {-12, 52, 0}}).png());
  }
}

void make_sight_cards() {
  Studio studio;
  for (const AccessoryKind& kind : Addons::specs()) {
    if (!Sights::contains(kind.kind)) continue;
    // Without an ending, as the model and its picture lie side by side and differ only in that.
    const std::string file = std::string(Sights::PATH) + std::string(kind.kind);
    stand(studio, dressed_model(file + ".glb"), scaled(kind.size));
    save_output(file + ".png", studio.shoot({.from = {-16, 212, 0}}).png());
  }
}

void make_plate_cards() {
  Studio studio;
  // The same number indexes the profiles and the assets, so both must have entries 0 to 6 in the
  // same order.
  for (int kind = 0; kind <= 6; ++kind) {
    const External::Profile& profile = External::PROFILES[kind];
    const std::string& file = External::asset(kind).file;
    const std::string folder(External::DIRECTORY);
    // The thickness is given in millimetres and the stage is in metres: a plate of 80 mm is scaled
    // to 0.08.
    stand(studio, dressed_model(folder + file + ".glb"), scaled({profile.size, profile.mm * 0.001}));
    save_output(folder + "cards/" + file + ".png", studio.shoot({.from = {-14, 28, 0}}).png());
  }
}

void make_roof_fitting_cards() {
  Studio studio;
  const MaterialRef coat =
      Geometry::finish(Geometry::VEHICLE_PAINT, "assets/finish/coated-steel.png", 1.17, 0.3, 0.61, false);
  const MaterialRef dark = Geometry::material(hex_color("3c4440"), 0.42, 0.62);
  for (const Hatch::Model& model : Hatch::MODELS) {
    Dict hatch = Hatch::defaults(model.style);
    const bool open_ring = model.style == "cupola_open";
    // Both keys are written for each style, so the card doesn't depend on what the defaults say
    // about them: the open cupola has its shield and bracket 3, the others have neither.
    hatch.merge({{"shield", open_ring}, {"bracket", open_ring ? 3.0 : 0.0}});
    HatchArt::Station station =
        HatchArt::build(studio.stage().add<Node3D>("Fitting"), Hatch::on_flat_armor(hatch), coat, dark);
    // A cover is addressed by the number of its shape and not by its place in the list.
    for (const HatchArt::Station::Cover& cover : station.covers) station.move_cover(cover.shape.number, 0.42);
    save_output(Hatch::thumbnail(model.style), studio.shoot({.from = {-28, 212, 0}}).png());
  }
}

void make_interior_cards() {
  Studio studio;
  const auto shoot = [&](std::string_view group, std::string_view kind, const Dict& item) {
    const auto fitting = InteriorLayout::resolve(Dict(), group, item);
    // Stops here, before the empty result is read, and names the kind that failed.
    if (!fitting) give_up("cannot build " + std::string(kind));
    InteriorArt::build(studio.stage(), *fitting);
    save_output(InteriorArt::card_file(kind), studio.shoot({.from = {-14, 30, 0}}).png());
  };
  for (const InteriorLayout::BoardKind& kind : InteriorLayout::BOARD_KINDS)
    shoot(InteriorLayout::BOARDS, kind.id, InteriorLayout::board(kind.id, 0));
  for (const std::string_view kind : InteriorLayout::LINER_IDS)
    shoot(InteriorLayout::LINERS, kind, InteriorLayout::liner(kind, 0));
}

void make_powertrain_cards() {
  Studio studio;
  // The part is taken by value because the type is written into it. That has to come before
  // key_for(), which derives the file's name from the finished part.
  const auto shoot = [&](Dict part, std::string_view type, const Vec3& size) {
    part.set("type", type);
    PowertrainArt::build(studio.stage(), part, size);
    save_output(PowertrainArt::card_file(PowertrainArt::key_for(part)),
                studio.shoot({.from = {-24, 38, 0}}).png());
  };
  for (const std::string_view family : Power::ENGINE_KEYS) {
    for (const bool diesel : {false, true}) {
      // Only the inline family has a diesel card; the others are shot once.
      if (diesel && family != "inline") continue;
      shoot(Power::engine_config(family, 1, diesel), "engine", Power::engine_spec(family, diesel).size);
    }
  }
  // Gearboxes and tanks share the loop because there are three of each. Tanks differ in shape but
  // are all built to one size.
  for (int i = 0; i < 3; ++i) {
    shoot({{"gearbox_model", double(i)}}, "gearbox", Power::GEARBOXES[i].size);
    shoot({{"tank_shape", double(i)}}, "fuel", Power::TANK_SIZE);
  }
  for (int i = 0; i < 2; ++i) shoot({{"radiator_model", double(i)}}, "radiator", Power::RADIATORS[i].size);
}

void make_exhaust_cards() {
  Studio studio;
  for (const std::string_view kind : Addons::EXHAUSTS) {
    ExhaustArt::build(studio.stage(), kind);
    save_output(ExhaustArt::card_file(kind), studio.shoot({.from = {-20, 32, 0}}).png());
  }
}

void make_reactive_cards() {
  Studio studio;
  const Studio::Shot shot{.from = {-16, 30, 0}};
  for (int model = 0; model < int(ERA::MODELS.size()); ++model) {
    Form box;
    reactive_box(box, model);
    box.shade(0.6, false);
    // The form goes through dressed(), which recognises the casing by its material's name and
    // gives it the vehicle's paint.
    stand(studio, dressed(box));
    save_output(ERA::thumbnail(model), studio.shoot(shot).png());
  }
  for (const Chevron& chevron : ERA::chevrons()) {
    Form wing;
    chevron_wing(wing, chevron.finish_kind);
    // One mesh serves all the poses of the chevron. They are worked out from the size of the box
    // with the same finish, so the wings fit together as they would on a vehicle.
    const MeshRef mesh = dressed(wing);
    for (const Transform& pose :
         chevron.poses(ERA::MODELS[chevron.finish_kind].size, {chevron.width, chevron.height}))
      stand(studio, mesh, pose);
    save_output(chevron.thumbnail, studio.shoot({.from = {-12, 42, 0}}).png());
  }
}

}  // namespace tess
