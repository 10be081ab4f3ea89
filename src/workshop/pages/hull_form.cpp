/*
 * Builds the hull page and writes its edits straight into the design's "hull" record, which copies
 * of a Dict share. draw() chooses between a hull without parameters, the outline from above and
 * the parameter sliders; with parameters, section_ decides which sliders appear and what a profile
 * handle means. Sliders and handles change the same keys, so their limits have to agree. A drag is
 * worked out from start_, a copy taken when the handle is grabbed, and refresh() brings the
 * derived numbers on the page up to date.
 */
#include "workshop/pages/hull_form.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/structure/hull.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/outline_forms.hpp"
#include "workshop/planning/structural_plan.hpp"
#include "workshop/shaping/assistance.hpp"
#include "workshop/shaping/quick_shape.hpp"

namespace tess {

namespace {

// These also cap the angles in drag_profile(), so a handle can't pull a plate past the end of its
// slider.
constexpr double FRONT_MAX = Hull::FRONT_MAX_ANGLE, REAR_MAX = 62;
constexpr FieldSpec FRONT_ANGLES[]{{"front_upper", "首上装甲倾角", 0, FRONT_MAX, 1, "°"},
                                   {"front_lower", "首下装甲倾角", 0, FRONT_MAX, 1, "°"}};
// The height range of 0.95 to 2.8 stands again in drag_profile() and has to be changed in both
// places.
constexpr FieldSpec BODY[]{{"length", "基础车长", 2.8, 8.5, 0.05, " m"},
                           {"height", "车体高度", 0.95, 2.8, 0.05, " m"},
                           {"width", "基准车宽", 1.5, 4.6, 0.02, " m"},
                           {"roof", "车顶收窄", 0, 0.33, 0.01}};
constexpr FieldSpec STEP[]{{"recess", "下部车体内收 / 单侧", 0, 0.85, 0.01, " m"},
                           {"shoulder", "车体台阶高度比例", 0.22, 0.68, 0.01}};
constexpr FieldSpec REAR[]{{"rear_shift", "车尾长度偏移", -0.75, 0.75, 0.01, " m"},
                           {"rear_upper", "尾上装甲倾角", 0, REAR_MAX, 1, "°"},
                           {"rear_lower", "尾下装甲倾角", 0, REAR_MAX, 1, "°"}};

constexpr double NARROWEST = 0.4, WIDEST = 5.6;  // m, of roof and floor at the middle
constexpr const char *ROOF_WIDTH = "上部车体宽度", *FLOOR_WIDTH = "下部基准宽度";

// Stored is a difference from the hull's own width, not the width itself. Callers count on the
// width at the center growing by just the meters added here. The Dict comes by value, yet the
// change reaches the design.
void widen(Dict hull, bool upper, double meters) {
  const char* key = upper ? "upper_delta" : "lower_delta";
  hull.set(key, hull.real(key) + meters);
}

// Roof and floor follow the hull's width only as far as they may.
void limit_widths(const Dict& hull) {
  for (const bool upper : {true, false}) {
    // A roof of 5.9 m is allowed 5.6, so its delta drops by 0.3; a width within the limits leaves
    // the record untouched.
    const double width = Hull::width_at_center(hull, upper), allowed = clamp(width, NARROWEST, WIDEST);
    if (allowed != width) widen(hull, upper, allowed - width);
  }
}

}  // namespace

void HullForm::draw() {
  // Each early return below leaves the rest of the page undrawn. A free hull is tested before
  // outline_, so that flag has no effect on it.
  if (draw_tools(0)) return;
  Dict hull = editor.design.dict("hull");
  draw_assistance(editor, guide_);
  if (Free::active(hull)) return draw_free(hull);
  Column& page = editor.sections();
  // The page has to be rebuilt because draw() alone decides which controls exist; refresh() only
  // updates those already there.
  UI::button(page, outline_ ? "返回参数编辑" : "高级轮廓 · 俯视", [this] {
    outline_ = !outline_;
    editor.rebuild_form(true);
    editor.refresh_preview();
  });
  draw_volume();
  if (outline_) return draw_outline(editor, hull, false);

  draw_sections();
  draw_profile(hull, true);
  switch (section_) {
    case ProfileView::FRONT:
      editor.kit.fields(hull, FRONT_ANGLES);
      // The record holds a fraction and the slider shows percent: 0.5 appears as 50, and 55 is
      // stored as 0.55. A missing value counts as 0.5, as it does in drag_profile().
      editor.kit.slider(
          {.title = "首上占车首高度",
           .value = hull.real("front_upper_share", 0.5) * 100,
           .low = 100 * Hull::FRONT_UPPER_MIN,
           .high = 100 * Hull::FRONT_UPPER_MAX,
           .step = 1,
           .unit = " %",
           .apply = [hull](double value) mutable { hull.set("front_upper_share", value * 0.01); }});
      end_taper(hull, "nose", "车首平面收窄");
      UI::notice(page, "竖直为 0°。拖动车首中间控制点可移动首上与首下的交界。");
      break;
    case ProfileView::MIDDLE:
      body_fields(hull);
      center_width(hull, true, ROOF_WIDTH);
      center_width(hull, false, FLOOR_WIDTH);
      editor.kit.fields(hull, STEP);
      break;
    case ProfileView::REAR:
      editor.kit.fields(hull, REAR);
      end_taper(hull, "tail", "车尾平面收窄");
      break;
  }
}

// The profile can only be looked at here, since there are no angles or widths to set. The outline
// is reached through build level 2 and the camera from above instead of outline_.
void HullForm::draw_free(const Dict& hull) {
  UI::button(editor.sections(), "高级轮廓 · 俯视", [this] {
    editor.set_build_level(2);
    editor.space().camera.geometry_view(WorkshopCamera::Geometry::TOP);
  });
  draw_volume();
  draw_sections();
  draw_profile(hull, false);
  if (section_ == ProfileView::MIDDLE) return draw_overall_size(editor, 0);
  draw_hull_end(editor, section_ == ProfileView::FRONT);
}

void HullForm::draw_volume() {
  // The notice starts empty and refresh() fills it, so volume_ must be set before that call.
  volume_ = &UI::notice(editor.sections(), "", UI::ACCENT);
  refresh();
}

void HullForm::draw_sections() {
  Row& row = UI::row(editor.sections());
  constexpr std::string_view TITLES[]{"车首", "车体中段", "车尾"};
  for (int i = 0; i < 3; ++i) {
    Button& button = UI::button(row, TITLES[i], [this, i] {
      // The index becomes the section, so the titles must stay in the order of
      // ProfileView::Section.
      section_ = ProfileView::Section(i);
      editor.rebuild_form(true);
    });
    button.expand();
    button.set_toggles(true);
    button.set_on(i == section_);
  }
}

// Its width and the roof's taper change how wide roof and floor are.
void HullForm::body_fields(Dict hull) {
  const Dict blank = Design::blank().dict("hull");
  for (const FieldSpec& field : BODY) {
    SliderSpec spec = field.slider(hull.real(field.key));
    // The value to go back to comes from a blank design, not from the hull as it was when the page
    // opened.
    spec.restore = blank.real(field.key);
    spec.apply = [hull, key = field.key](double value) mutable {
      hull.set(key, value);
      // Must follow the set(), because the widths are measured with the new value in place.
      limit_widths(hull);
    };
    editor.kit.slider(std::move(spec));
  }
}

// ---- Widths that keep the middle of the hull as it is

void HullForm::center_width(const Dict& hull, bool upper, const char* title) {
  editor.kit.slider({.title = title,
                     .value = Hull::width_at_center(hull, upper),
                     .low = NARROWEST,
                     .high = WIDEST,
                     .unit = " m",
                     .apply = [hull, upper](double value) {
                       // The width is measured again at each change, as other sliders may have
                       // moved it since this one was drawn. From 3.0 m to a chosen 3.2 m, the
                       // delta grows by 0.2.
                       widen(hull, upper, value - Hull::width_at_center(hull, upper));
                     }});
}

void HullForm::end_taper(Dict hull, const char* key, const char* title) {
  editor.kit.slider({.title = title,
                     .value = hull.real(key),
                     .low = 0,
                     .high = 0.36,
                     .apply = [hull, key](double value) mutable {
                       // Tapering one end takes half of that taper off the middle, so roof and
                       // floor get it back. With a width of 3 m, going from 0.10 to 0.20 adds 0.1
                       // * 3 * 0.5 = 0.15 m to both. The old taper is read here, so it may be
                       // overwritten only afterwards.
                       const double wider = (value - hull.real(key)) * hull.real("width") * 0.5;
                       widen(hull, true, wider);
                       widen(hull, false, wider);
                       hull.set(key, value);
                     }});
}

// ---- The profile

void HullForm::draw_profile(const Dict& hull, bool editable) {
  ProfileView& profile = editor.sections().add<ProfileView>("Profile", editable);
  profile.set_minimum_size({0, 150});
  profile.setup(hull, section_);
  profile.drag_started.connect([this, hull] {
    // A copy of its own is needed: the drag writes to hull, and a shared record would move the
    // starting point along with it. The edit in the history opens before the first change and is
    // finished when the drag ends.
    start_ = hull.shallow();
    editor.history.begin_edit();
  });
  profile.dragged.connect([this](int handle, const Vec2& meters) { drag_profile(handle, meters); });
  profile.drag_ended.connect([this] { finish_shape_drag(editor); });
  profile_ = &profile;
}

// The meters count from where the handle was taken, not from the last event. New values therefore
// come from start_, and repeated events don't add up.
void HullForm::drag_profile(int handle, const Vec2& meters) {
  Dict hull = editor.design.dict("hull");
  const double share = start_.real("front_upper_share", 0.5), height = start_.real("height");
  if (section_ == ProfileView::MIDDLE && handle == 2) {
    // y grows downward, and the section grows to both sides, hence the doubled step: 0.1 m upward
    // turns a height of 1.6 m into 1.8 m.
    hull.set("height", std::clamp(height - 2 * meters.y, 0.95, 2.8));
  } else if (section_ == ProfileView::MIDDLE) {
    // The edge follows the pointer, the section stays in the middle.
    const char* key = handle == 0 ? "upper_delta" : "lower_delta";
    const double width = Hull::width_at_center(start_, handle == 0);
    // The whole width is clamped, then turned back into a change of the delta. A width of 3.0 m
    // pulled out by 0.1 m becomes 3.2, so 0.2 is added to the delta at the start.
    hull.set(key, start_.real(key) + std::clamp(width + 2 * meters.x, NARROWEST, WIDEST) - width);
  } else if (section_ == ProfileView::FRONT && handle == 2) {
    hull.set("front_upper_share",
             std::clamp(share + meters.y / height, Hull::FRONT_UPPER_MIN, Hull::FRONT_UPPER_MAX));
  } else {
    const bool front = section_ == ProfileView::FRONT, upper = handle == 0;
    const char* key = front ? (upper ? "front_upper" : "front_lower") : (upper ? "rear_upper" : "rear_lower");
    // Front and rear lean in opposite directions, so the sign is turned to make a positive value
    // mean more slope at either end.
    const double back = front ? -meters.x : meters.x;
    const double of_upper = front ? share : 0.5;
    const double plate = height * (upper ? of_upper : 1 - of_upper);
    // Angles are measured from the vertical, so the tangent is the lean divided by the plate's
    // height. A rear plate 1 m high at 45° has slope 1; pulled in by 0.5 m it has 1.5, which is
    // about 56°. Leaning the other way ends at 0°.
    const double slope = std::tan(radians(start_.real(key))) + back / plate;
    hull.set(key, std::clamp(degrees(std::atan(slope)), 0.0, front ? FRONT_MAX : REAR_MAX));
  }
  editor.changed();
  if (profile_) profile_->setup(hull, section_);
}

void HullForm::refresh() {
  const Dict hull = editor.design.dict("hull");
  if (profile_) profile_->setup(hull, section_);
  for (const bool upper : {true, false}) {
    // The sliders are found by their titles, which is why draw() uses the same constants. Both
    // exist only in the middle section; elsewhere the search finds nothing and is passed over.
    SliderRow* row = editor.sections().find<SliderRow>(upper ? ROOF_WIDTH : FLOOR_WIDTH);
    if (row) row->show(Hull::width_at_center(hull, upper));
  }
  if (!volume_) return;
  volume_->set_text(Text::format("有效舱室 %.2f m³", std::max(0.0, Plan::stats(editor.context(), 0).volume)));
}

void HullForm::begin_anew(bool by_template) {
  outline_ = false;
  // Without a template the section last looked at stays chosen.
  if (by_template) section_ = ProfileView::FRONT;
}

void HullForm::opened(const ScenePick&) {
  // A pick in any other mode also closes an outline left open earlier.
  outline_ = editor.selection.mode() == PickMode::VERTEX;
  if (outline_) edit_vertices();
}

}  // namespace tess
