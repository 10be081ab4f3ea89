// What the planner of the inside does in the picture: taps, handles, and the overlay that
// follows every change.

#include <algorithm>
#include <cmath>

#include "engine/core/text.hpp"
#include "engine/ui/controls/label.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/interior_tools.hpp"

namespace tess {

using namespace InteriorLayout;

// Prefers the context of the model on show over the editor's, so that taps are tested against what
// is seen.
const DesignContext& InteriorTools::context() const {
  const VehicleModel* model = editor.space().model();
  return model ? model->body().context() : editor.context();
}

const std::vector<InteriorGeometry::ModuleBox>& InteriorTools::modules() {
  return modules_;
}

// ---- The overlay

void InteriorTools::beside(double seconds) {
  // Redrawing goes on even with another form open; redraw() then stops after the regions.
  if (planning_ && editor.interior_open) update(seconds);
}

void InteriorTools::update(double seconds) {
  constexpr double PAUSE = 0.045;  // s between two drawings
  VehicleModel* model = editor.space().model();
  if (!model) return;
  // Module boxes are computed once per model and kept. A new model also cancels a pending exchange
  // of fittings and asks for a drawing.
  if (model_ != model) {
    model_ = model;
    modules_ = InteriorGeometry::module_boxes(model->body().context());
    fittings_due_ = false;
    due_ = true;
  }
  // The pause runs down even when nothing is due, so a change after a quiet spell is drawn at
  // once. One arriving 0.01 s after a drawing waits another 0.035 s; due_ stays set meanwhile, so
  // the last change of a fast drag isn't lost.
  wait_ = std::max(0.0, wait_ - seconds);
  if (!due_ || wait_ > 0) return;
  due_ = false;
  wait_ = PAUSE;
  redraw();
}

void InteriorTools::redraw() {
  VehicleModel& model = *model_;
  // Reads and clears the flag in one step. The view is reset before the fittings are exchanged, so
  // it isn't left with marks on the old ones. This happens even if the interior is closed.
  if (std::exchange(fittings_due_, false)) {
    view.reset();
    model.exchange_fittings(editor.design);
  }
  if (!editor.interior_open) return view.reset();
  view.begin(model);
  draw_regions();
  // Regions are drawn before this test, so they stay visible beside other forms; the marks below
  // belong to this form's pages.
  if (editor.form() != this) return;
  if (page() == BOARDS) boards_.draw_gaps(selected());
  if (page() == LINERS) liners_.draw_walls();
  if (page() == INSPECTION) {
    view.filter();
    inspection_.draw_marks();
  }
  if (page() == BOARDS || page() == LINERS) mark_selected();
}

bool InteriorTools::region_shown(const Dict& region) const {
  // The region's own flag and the choice on the page must both allow it; with neither NONE nor
  // ALL, just the chosen region is left. pick_item() asks the same, so a region that isn't drawn
  // can't be tapped.
  return region.flag("visible") && shown_ != NONE && (shown_ == ALL || id_of(region) == ids_[REGIONS]);
}

void InteriorTools::draw_regions() {
  if (planning_) {
    for (const Dict& region : records(InteriorLayout::items(editor.design, GROUPS[REGIONS])))
      if (region_shown(region)) view.region(region, id_of(region) == ids_[REGIONS], names_);
  }
  if (volume_ && page() == REGIONS) {
    // This is the plain box, with nothing inside subtracted: 2 × 1.5 × 1 m gives 3.00 m³.
    const Vec3 size = selected().vec3("size");
    volume_->set_text(Text::format("几何体积 %.2f m³", size.x * size.y * size.z));
  }
}

void InteriorTools::mark_selected() {
  const auto entry = model_->interior.entries.find(ids_[page()]);
  // The chosen item may have no entry or anchor in the model, for instance when nothing is chosen;
  // then there is no mark.
  if (entry == model_->interior.entries.end() || !entry->second.anchor) return;
  const Transform pose = model_->body().world().inverse() * entry->second.anchor->world();
  view.box(pose, entry->second.bounds, rgb(0xd5be88));
}

// ---- Taps

bool InteriorTools::tap(const Vec2& at) {
  // False leaves the tap to others, true means it was used up here.
  if (!model_ || !editor.interior_open || (page() == REGIONS && !planning_)) return false;
  const Transform world = model_->body().world();
  Sightline ray = editor.space().camera.ray(at);
  // The direction is only turned, never shifted, so it skips the full inverse. The transpose
  // undoes the basis as long as that is a pure rotation.
  ray = {world.inverse() * ray.origin, glm::transpose(world.basis) * ray.direction};
  if (page() == LINERS && liners_.picking()) {
    const InteriorGeometry::HostSites sites{{host, surfaces(context(), host)}};
    const std::optional<InteriorGeometry::SurfaceHit> hit =
        InteriorGeometry::pick_surface(context(), sites, ray.origin, ray.direction);
    if (hit) liners_.toggle(hit->surface);
    // While surfaces are being picked, a miss is used up as well, so it can't select another item
    // by accident.
    return true;
  }
  if (page() == INSPECTION) {
    inspection_.inspect(ray);
    return true;
  }
  // On the regions page a tap counts only if it hits a region; on the other pages that get here
  // it's used up either way.
  bool used = page() != REGIONS;
  pick_item(ray, used);
  return used;
}

void InteriorTools::pick_item(const Sightline& ray, bool& used) {
  // Zero stands for no hit, so an item with that id could never be chosen.
  int found = 0;
  double best = INF;
  const auto test = [&](int id, const Transform& pose, const Box& box) {
    const Transform centered = pose * Transform{Basis(1.0), box.center()};
    const std::optional<RegionHit> hit = ray_turned_box(ray.origin, ray.direction, box.size(), centered);
    // Only boxes wholly behind the start are dropped. One that encloses it has a negative entry
    // and so beats those farther ahead, unlike in InteriorInspection::inspect().
    if (!hit || hit->exit < 0 || hit->entry >= best) return;
    best = hit->entry;
    found = id;
  };
  for (const Dict& item : records(items())) {
    if (page() == REGIONS) {
      if (region_shown(item))
        test(id_of(item), placement(context(), item), Box::around(Vec3(0.0), item.vec3("size")));
      continue;
    }
    const auto entry = model_->interior.entries.find(id_of(item));
    if (entry == model_->interior.entries.end() || !entry->second.anchor) continue;
    const Node3D& anchor = *entry->second.anchor;
    if (anchor.visible_in_tree())
      test(id_of(item), model_->body().world().inverse() * anchor.world(), entry->second.bounds);
  }
  if (!found) return;
  used = true;
  choose(found);
}

// ---- Handles

Component InteriorTools::component(const Component&) {
  // An empty component means no handles. That is the case while surfaces are picked or boards are
  // staged, for regions that can't be seen, and for items bound to a surface.
  const Dict item = selected();
  if (item.empty() || liners_.picking() || boards_.staged() || !editor.interior_open) return {};
  if (page() == REGIONS && (!planning_ || shown_ == NONE || !item.flag("visible"))) return {};
  if (!item.text("surface").empty()) return {};
  // Positions are stored relative to the host, while handles work in vehicle coordinates. Turning
  // uses the host's axes, moving uses the vehicle's.
  const Transform stands = WeaponLayout::host_pose(context(), int(item.whole("host")));
  return {.kind = "interior",
          .part = {},
          .point = stands * item.vec3("p"),
          .axes = editor.selection.rotating ? stands.basis : Basis(1.0),
          .own = true};
}

// Remembers point and angle at the start; drag() adds the whole movement to these, so rounding and
// clamping don't build up over a drag.
void InteriorTools::take(const Component& component, int axis) {
  start_ = component.point;
  angle_ = selected().vec3("angles")[axis];
}

void InteriorTools::drag(const Component& component, int axis, double meters, double degrees) {
  constexpr Vec3 REACH(16.0);
  Dict item = selected();
  if (editor.selection.rotating) {
    Vec3 angles = item.vec3("angles");
    // Keeps the angle within -180 to 180: 170° turned by another 30° is stored as -160°.
    angles[axis] = std::remainder(angle_ + degrees, 360.0);
    item.set("angles", numbers(angles));
  } else {
    const Transform stands = WeaponLayout::host_pose(context(), int(item.whole("host")));
    // The step is made along the vehicle's axis first and then converted back for the host. Each
    // stored coordinate is held within 16 m of it.
    const Vec3 point = stands.inverse() * (start_ + component.axes[axis] * meters);
    item.set("p", numbers(glm::clamp(point, -REACH, REACH)));
  }
  changed();
}

void InteriorTools::drop(const Component&) {
  // The form is rebuilt once, on release; during the drag changed() has to do.
  rebuild();
}

}  // namespace tess
