#pragma once

// The whole workshop with all its pages, and hands to use them.

#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/join_forms.hpp"

namespace tess {

class Shop : public FreshStage {
 protected:
  explicit Shop(Window::Kind kind = Window::Kind::HEADLESS) : FreshStage(kind) { join_forms(); }
  ~Shop() override { Forms::entries.clear(); }

  Workshop& enter(const Dict& design, std::string_view page) {
    auto made = std::make_unique<Workshop>();
    made->design = design;
    shop = &stage.tree().top().add(std::move(made));
    stage.frames(2);
    shop->navigation.select_page(page);
    stage.frames(2);
    return *shop;
  }

  void forget_steps() {  // whatever was edited so far can't be undone
    *shop->steps = {};
    shop->history.start();
  }

  // The first part that the page edits and that has handles.
  bool choose_part() {
    const std::string_view page = shop->page, list = Pages::collection(page);
    const Array all = shop->design.array(list), parts = list == "wheels" ? all.array(0) : all;
    for (std::size_t i = 0; i < parts.size(); ++i) {
      const Dict part = parts.dict(i);
      if (list == "modules" && Design::module_spec(module_kind(part)).page != page) continue;
      if (list == "armor" && part.has("era") != (page == "reactive_armor")) continue;
      shop->selection.select(int(i));
      shop->selection.refresh();
      stage.frames(2);
      if (shop->selection.component() && length(shop->gizmo().vector(Snap::ALONG)) > 8) return true;
    }
    return false;
  }

  // By name or text, wherever the page has been scrolled to.
  void press(std::string_view what) {
    Control* control = stage.find(what);
    ASSERT_TRUE(control) << what;
    if (auto* scroll = control->above<Scroll>()) scroll->show(*control);
    stage.frames(2);
    stage.click(what);
    stage.frames(1);
  }
  void choose(std::string_view picker, int entry) {
    auto* found = dynamic_cast<OptionPicker*>(stage.find(picker));
    ASSERT_TRUE(found) << picker;
    found->select(entry);
    found->chosen.emit(entry);
    stage.frames(2);
  }
  // On the vehicle, in its own space.
  void tap(const Vec3& at) {
    const WorkshopSpace& space = shop->space();
    stage.click(space.camera.to_screen(space.model()->body().world() * at));
    stage.frames(2);
  }
  // By the handle along that axis of the vehicle; it is still held then.
  Vec2 take(int axis, double meters) {
    const WorkshopSpace& space = shop->space();
    const Vec2 way = shop->gizmo().vector(axis);
    const Vec3 stands = space.model()->body().world() * shop->selection.component().point;
    const Vec2 grip = space.camera.to_screen(stands) + normalized(way) * 35.0;
    stage.mouse_down(grip);
    stage.mouse(grip + way * meters);
    return grip + way * meters;
  }
  void pull(int axis, double meters) { stage.mouse_up(take(axis, meters)); }
  Vec3 flank(double z) const {  // on its right side
    const Shared<MountFrames> faces = ReactiveMounts::frames(shop->context());
    return ReactiveMounts::cast(*faces, {9, 0.1, z}, -RIGHT, 9)->point;
  }
  SliderRow& row(std::string_view title) { return *shop->sections().find<SliderRow>(title); }
  void expect_it_loads() {
    EXPECT_FALSE(Design::decode(shop->design.copy()).empty()) << shop->production.shown();
  }

  Workshop* shop = nullptr;
};

}  // namespace tess
