#pragma once

// The workshop's view in three dimensions: the vehicle that is being built, in its hall.
//
//   auto& space = add<WorkshopSpace>("Workshop");
//   space.preview(design);                            // shows a copy of it as it is now
//   space.camera.set_framing(stage.screen_rect());
//   if (ScenePick pick = pick_part(space, at)) …      // see picking.hpp
//   weapon_arc_preview(space, …);                     // see aids.hpp
//
// What is drawn onto the vehicle, here and by others, hangs below model()->body() and goes
// with it when the next preview comes. It is marked by `overlay()`, so that nothing takes
// it for a part of the vehicle.

#include <set>
#include <span>

#include "engine/core/value.hpp"
#include "engine/render/drawable.hpp"
#include "engine/scene/task.hpp"
#include "vehicle/design/issue.hpp"
#include "vehicle/model/common/cutaway_view.hpp"
#include "workshop/hall/scene_pick.hpp"
#include "workshop/hall/seen.hpp"
#include "workshop/hall/workshop_camera.hpp"

namespace tess {

class IndustrialHall;
class VehicleModel;

// How the vehicle is shown.
struct VehicleSight {
  bool cutaway = false;    // open, so that the inside is seen …
  CutawayView view{};      // … of these parts
  Issue issue = {};        // marked when it has an index
  bool bare_gear = false;  // without the hull's panels that hide the running gear

  bool operator==(const VehicleSight& other) const;
};

// Where a vehicle is seen, in its own space.
struct Silhouette {
  std::vector<Vec3> corners;    // of its convex hull
  std::array<Box, 2> blocks{};  // roughly: its hull, and its turrets
};

class WorkshopSpace : public Node3D {
 public:
  // A showcase only shows whole vehicles, each model kept for the next time.
  explicit WorkshopSpace(bool showcase = false);

  IndustrialHall& hall;
  WorkshopCamera& camera;

  // ---- The vehicle

  void preview(const Dict& design, const VehicleSight& sight = {});  // builds it anew
  // After changes to nothing else these are far cheaper. False: call preview() instead.
  bool refresh_external(const Dict& design, const VehicleSight& sight);     // panels in `armor`
  bool refresh_accessories(const Dict& design, const VehicleSight& sight);  // sights and decorations

  bool building() const { return display_.running(); }  // a showcase's vehicle, which takes some frames
  VehicleModel* model() const { return model_.get(); }  // null before the first preview, and in a showcase
  const Dict& design() const { return design_; }        // what is shown
  const VehicleSight& sight() const { return sight_; }  // and how
  void place_vehicle(const Transform& pose);            // on a slope, say; until the next preview

  // ---- Protection that hides what lies behind it. Keys: "composite", "skirts", "grille",
  //      "long_skirts", "side:-1", "side:0", "side:1", or Composite::key and External::key of
  //      a part. They hold until they are taken back; "all" takes back all of them.

  void set_external_hidden(const std::string& key, bool hidden);
  const std::set<std::string>& external_hidden() const { return hidden_; }

  // ---- What is planned, drawn as ghosts; an empty list takes them away

  void external_preview(const std::vector<Dict>& panels, int group = 0);  // in place of that group
  void composite_preview(const std::vector<Dict>& parts, bool inside);
  // What a change takes away from the hull or a turret, and what it adds.
  void geometry_diff(const Dict& before, const Dict& after, int host);

  void highlight(const ScenePick& selected);  // outlines it; an empty one, nothing
  // Parts that somebody is pulling at go along, until the next preview puts all in order. The
  // way, in vehicle space, begins where that preview showed them.
  struct Shift {
    ScenePick part;
    Transform way;
  };
  void carry(std::span<const Shift> parts);

  static void forget_showcase_models();  // memory runs short

 private:
  void ready() override;

  Task build_display(Dict design);
  bool differs_only_in(std::string_view list, const Dict& design, const VehicleSight& sight) const;
  void mark_gun_mounts();
  void refit_camera();
  void frame_vehicle();
  void show_protection();
  bool is_hidden(const Dict& part, const Node3D& node) const;
  void outline_structure(const ScenePick& selected);
  void outline_add_on(int index);  // of the design's `armor`
  void fill(const Node3D& node);

  const bool showcase_;
  Task display_;
  Handle<Node3D> shown_;  // the vehicle's body
  Silhouette outline_;
  Handle<VehicleModel> model_;
  Dict design_;
  VehicleSight sight_;

  std::set<std::string> hidden_;
  int planned_group_ = 0;  // of panels, whose ghosts stand in its place
  Handle<Node3D> external_ghost_, composite_ghost_;
  struct Glazed {
    Handle<Drawable> node;
    MaterialRef before;
  };
  std::vector<Glazed> filled_;  // of what is selected
  struct Carried {
    Handle<Node3D> node;
    Transform stood;  // in the world
  };
  std::vector<Carried> carried_;
};

}  // namespace tess
