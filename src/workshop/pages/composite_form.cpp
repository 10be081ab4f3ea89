/*
 * Draws the pages for layered armour modules and carries a new or relocated module from tapped
 * faces into the design. Settings and picked faces go through prepare(), which makes a trial part
 * and a layout for each face; summarize() and the scene preview read those two parallel lists, and
 * commit() writes the parts. A tap is offered to the plain plate editor first, then to placing,
 * then to the grips of the selected module. reset() ends any placing under way, while changes to
 * an installed module are left to ModuleEditor.
 */
#include "workshop/pages/composite_form.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/materials.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/pages/armor_choices.hpp"
#include "workshop/pages/module_editor.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

namespace {

// In the order of the enum Tool, since the chosen entry is stored as tool_. The last two are the
// ones with a shape and size of their own, which is what tool_ >= FITTED tests.
constexpr std::string_view TOOLS[]{"单面覆盖", "多面覆盖", "曲面贴合", "自由建造"};
// The same number as the initial coverage_, so that width and height apply unchanged until the
// coverage slider is moved; see proposed().
constexpr double USUAL_COVERAGE = 0.78;
constexpr int ARC = 3, PLAIN_PLATE = 3;  // a shape; a scheme

// What the vehicle fills from above: its armour, and the modules on it.
Box outline(const Workshop& editor) {
  const DesignContext& context = editor.context();
  Box box;
  for (const int host : context.hosts()) {
    const Transform pose = WeaponLayout::host_pose(context, host);
    for (const Shared<ArmorSolid>& solid : Hull::solids(context, host))
      for (const Vec3& corner : solid->points) box.add(pose * corner);
  }
  // A module without a usable form has a null layout. One that reserves space is counted as volume
  // in summarize() instead, so it does not widen the outline.
  for (const auto& [id, layout] : *Composite::collect(context))
    if (layout && layout->reserved == 0) box.add(transformed(layout->bounds, layout->pose));
  return box;
}

}  // namespace

CompositeForm::CompositeForm(Workshop& workshop)
    : Form(workshop), module_(std::make_unique<ModuleEditor>(workshop, *this)) {}
// Defined here because the header only declares ModuleEditor, and the unique_ptr needs the
// complete type to delete it.
CompositeForm::~CompositeForm() = default;

// The presets come first, so their indices stay the same however many schemes the player saves.
// scheme_ and PLAIN_PLATE are indices into this joined list.
std::vector<Dict> CompositeForm::schemes() {
  std::vector<Dict> all = Materials::presets();
  const std::vector<Dict> saved = Materials::library();
  all.insert(all.end(), saved.begin(), saved.end());
  return all;
}

// Empty on the page of saved schemes and for an armour part without a "composite" record, so
// callers test for empty before they use it.
Dict CompositeForm::selected() const {
  const Dict part = editor.page != "armor_schemes" ? editor.selection.part("armor") : Dict();
  return part.has("composite") ? part : Dict();
}

// The scene preview is withdrawn while placing_ still tells that there is one. Tool, shape, size,
// coverage and gap are kept, so the next module starts from the last settings.
void CompositeForm::reset() {
  if (placing_) editor.space().composite_preview({}, false);
  adding_ = placing_ = false;
  moving_ = -1;
  shown_ = 0;
  picked_.clear();
  candidates_.clear();
  layouts_.clear();
  module_->reset();
  plates_.reset();
}

void CompositeForm::stepped() {
  // reset() resets the plate editor too, so the flag is saved before it and put back afterwards.
  const bool among_plates = plates_.open;
  reset();
  plates_.open = among_plates;
}

// ---- The page

void CompositeForm::draw() {
  if (editor.page == "armor_schemes") return draw_saved();
  Column& page = editor.sections();
  const bool plain = editor.page == "add_armor";
  if (plain) {
    UI::button(page, plates_.open ? "返回装甲模块" : "传统装甲板", [this] { show_plates(!plates_.open); });
    if (plates_.open) return plates_.draw();
  } else {
    draw_thickness_switch(editor);
  }
  Flow& row = page.add<Flow>();
  Button& add = UI::button(row, plain ? "新建装甲模块" : "新建装甲", [this] { start_adding(!adding_); });
  add.set_toggles(true);
  add.set_on(adding_);
  const bool hidden = editor.space().external_hidden().contains("composite");
  UI::button(row, hidden ? "显示外置" : "隐藏外置", [this, hidden] {
    editor.space().set_external_hidden("composite", !hidden);
    editor.selection.refresh();
    editor.rebuild_form();
  });
  // reseat() sets placing_ without adding_, so either flag alone has to lead to the placing
  // controls.
  if (adding_ || placing_)
    draw_placement();
  else
    draw_list();
}

void CompositeForm::show_plates(bool shown) {
  // Comes before the flag is set, as it also resets plates_ and would otherwise undo the switch.
  reset();
  plates_.open = shown;
  editor.rebuild_form(true);
  editor.refresh_preview();
}

void CompositeForm::start_adding(bool on) {
  reset();
  adding_ = on;
  if (on) {
    // An index into schemes(): the plain page starts with the fourth entry, the others with the
    // first.
    scheme_ = editor.page == "add_armor" ? PLAIN_PLATE : 0;
    inside_ = false;
    // Zero stands for the scheme's own thickness, so nothing is scaled until the slider is moved.
    thickness_ = 0;
  }
  editor.rebuild_form();
  editor.selection.refresh();
}

void CompositeForm::draw_list() {
  // A module stays while it is edited, though its new gap or layers belong on another page.
  const Dict part = editor.kit.part_list("armor", [this](const Dict& each, int index) {
    const bool own = editor.selection.direct || id_of(each) == shown_;
    const bool picked = own && index == editor.selected;
    const bool listed = each.has("composite") && (picked || Composite::page(each) == editor.page);
    // An empty label marks a part that does not belong in this list.
    return listed ? Composite::label(each) : std::string();
  });
  // Remembered by id for the next drawing, where it lets the module stay listed after its page has
  // changed.
  shown_ = id_of(part);
  if (!part.empty()) return module_->draw(part);
  const std::string_view button = editor.page == "add_armor" ? "新建装甲模块" : "新建装甲";
  UI::notice(editor.sections(), Text::format("选择「%s」，再点按车体或炮塔安装。", button));
}

void CompositeForm::draw_saved() {
  Column& page = editor.sections();
  if (Materials::library().empty())
    UI::notice(page, "在任意装甲模块的「材料层」中保存方案，之后可在其他车辆上调用。");
  for (const Dict& scheme : schemes()) {
    std::vector<std::string> materials;
    for (const Dict& layer : records(scheme, "layers"))
      materials.emplace_back(Materials::find(layer.text("material"))->name);
    UI::label(page, scheme.text("name"), 16, UI::ACCENT);
    UI::notice(page, Text::format("%.1f mm · %s", Materials::thickness(scheme), Text::join(materials, "、")));
  }
}

// ---- Placing

void CompositeForm::draw_placement() {
  Column& page = editor.sections();
  // A module that moves keeps its layers, shape and thickness, so there is nothing to choose for
  // it.
  if (moving_ < 0) draw_choices();
  UI::notice(page, moving_ < 0 && tool_ == FACES ? "继续点选多个相邻装甲面，再一次确认。"
                                                 : "点按基础装甲面，查看实际模块后确认。");
  // Kept in a handle, so that summarize() can rewrite the text after each tap without a rebuild of
  // the form.
  summary_ = &UI::notice(page, "先选择安装面。", UI::ACCENT);
  Row& row = FormKit::answers(editor.navigation.below_sections());  // however many warnings there are
  if (placing_) {
    confirm_ = &UI::prominent(UI::button(row, "确认安装", [this] { commit(); }));
    confirm_->expand();
    UI::button(row, "取消", [this] { back(); }).expand();
  } else {
    // This button is optional: with adding_ set, a tap on armour starts the placing by itself, see
    // tap().
    UI::prominent(UI::button(row, "选择安装面", [this] {
      placing_ = true;
      editor.message("点按车体或炮塔的基础装甲面。");
      editor.rebuild_form();
    })).expand();
  }
  // A rebuild during placing makes a new label and a new button; this gives them the text and the
  // state of the faces already picked.
  summarize();
}

void CompositeForm::draw_choices() {
  Column& page = editor.sections();
  const bool spaced = editor.page == "spaced_armor", shaped = tool_ >= FITTED;
  // These sliders change the settings of the form, not the design, hence edits_design is false.
  // Each step runs prepare(), so the preview and the figures follow the slider.
  const auto number = [&](const char* title, double value, double low, double high, double step,
                          const char* unit, std::function<void(double)> take) {
    editor.kit.slider({.title = title,
                       .value = value,
                       .low = low,
                       .high = high,
                       .step = step,
                       .unit = unit,
                       .apply =
                           [this, take = std::move(take)](double next) {
                             take(next);
                             prepare();
                           },
                       .edits_design = false});
  };
  UI::options(page, TOOLS, tool_, [this](int tool) {
    tool_ = tool;
    // The faces picked with one tool are not carried to another: FACES may hold several, the other
    // tools hold one. The rebuild then shows or hides the shape and size controls.
    picked_.clear();
    prepare();
    editor.rebuild_form();
  });
  // Spaced armour has no such choice; proposed() ignores inside_ on that page.
  if (!spaced) {
    UI::options(page, {"外置安装", "内置安装"}, inside_, [this](int inside) {
      inside_ = inside == 1;
      prepare();
    });
  }
  if (shaped) {
    constexpr Vec2 least = ModuleEditor::LEAST, most = ModuleEditor::MOST;
    UI::options(page, Composite::SHAPES, shape_, [this](int shape) {
      shape_ = shape;
      prepare();
    });
    number("基础宽度", width_, least.x, most.x, 0.01, " m", [this](double value) { width_ = value; });
    number("基础高度", height_, least.y, most.y, 0.01, " m", [this](double value) { height_ = value; });
  }
  const std::vector<Dict> all = schemes();
  // Keeps the index within the list before it is used here and in prepare(). With only three
  // schemes, a PLAIN_PLATE start of 3 becomes 2.
  scheme_ = std::clamp(scheme_, 0, int(all.size()) - 1);
  std::vector<std::string> names;
  for (const Dict& scheme : all) names.push_back(scheme.text("name"));
  UI::options(page, names, scheme_, [this](int scheme) {
    scheme_ = scheme;
    // A thickness set for the former scheme would scale the new one, whose lower limit may differ.
    thickness_ = 0;
    prepare();
    editor.rebuild_form();
  });
  const Dict& scheme = all[scheme_];
  number("总厚度", thickness_ > 0 ? thickness_ : Materials::thickness(scheme),
         ModuleEditor::least_thickness(scheme), Materials::MAX_MM, 1, " mm",
         [this](double value) { thickness_ = value; });
  // Shown in percent but stored as a fraction: 78 on the slider is 0.78 in coverage_.
  number("覆盖比例", coverage_ * 100, 22, 100, 1, "%", [this](double value) { coverage_ = value / 100; });
  if (spaced)
    number("离基础装甲", gap_, 0.01, Composite::MAX_GAP, 0.01, " m", [this](double value) { gap_ = value; });
}

void CompositeForm::reseat() {
  placing_ = true;
  // From here on this index makes prepare(), proposed() and commit() work on the existing part.
  // The design keeps the old place until commit().
  moving_ = editor.selected;
  editor.rebuild_form();
}

// Tells whether there was a placing to cancel. With adding_ alone it returns false and changes
// nothing.
bool CompositeForm::back() {
  if (!placing_) return false;
  reset();
  editor.rebuild_form();
  editor.message("已取消装甲安装。");
  return true;
}

bool CompositeForm::tap(const Vec2& at) {
  if (plates_.tap(at)) return true;
  if (!placing_ && adding_ && pick_armor(editor.space(), at)) {  // there is no need to ask for it
    placing_ = true;
    editor.rebuild_form();
  }
  if (placing_) return pick(at);
  const Dict part = selected();
  return !part.empty() && module_->grip(part, at);
}

// Returns true on a miss as well, so while placing no tap goes on to change the selection.
bool CompositeForm::pick(const Vec2& at) {
  const ScenePick hit = pick_armor(editor.space(), at);
  if (!hit) {
    editor.message("这里没有可用的基础装甲面。");
    return true;
  }
  // Taken once for the first face and kept for the later ones. The picks are compared by their
  // frame below, so all of them must come from the same set.
  if (picked_.empty()) frames_ = Plate::frames(editor.context());
  const std::optional<MountSpot> spot = Composite::frame_at(
      *frames_, {.host = hit.turret, .face = hit.face, .point = hit.point, .normal = hit.normal});
  if (!spot) {
    editor.message("此处没有有效的安装面。");
    return true;
  }
  if (tool_ == FACES && moving_ < 0) {
    const auto same = std::ranges::find(picked_, spot->frame, &MountSpot::frame);
    if (same != picked_.end()) {
      // A second tap on a picked face takes it out again.
      picked_.erase(same);
      prepare();
      return true;
    }
  } else {
    // The other tools, and a module that moves, have one face at a time: the new pick replaces the
    // old one.
    picked_.clear();
  }
  picked_.push_back(*spot);
  prepare();
  return true;
}

// Builds candidates_ and layouts_ anew from picked_, with the same index in both. It has to run
// after every change of a setting or a pick, because commit() installs just what lies here.
void CompositeForm::prepare() {
  candidates_.clear();
  layouts_.clear();
  Dict scheme = schemes()[scheme_];
  if (thickness_ > 0 && moving_ < 0) scheme = Materials::scaled(scheme, thickness_);
  if (!scheme.empty()) {
    for (const MountSpot& spot : picked_) {
      Dict part = proposed(spot, scheme);
      // Trial ids are negative and differ from one another: three faces get -1, -2 and -3. For a
      // module that moves this covers its real id, which commit() puts back.
      part.set("id", -1 - int(candidates_.size()));
      // Null where the outline finds no usable form; the entry is kept, so that installable() can
      // refuse the whole set.
      layouts_.push_back(Composite::layout(editor.context(), part));
      candidates_.push_back(part);
    }
  }
  refresh();
}

Dict CompositeForm::proposed(const MountSpot& spot, const Dict& scheme) const {
  if (moving_ >= 0) {
    // Works on a copy, so the design does not change while the player tries places.
    Dict part = editor.design.array("armor").dict(std::size_t(moving_)).copy();
    Plate::attach(part, *spot.frame, spot.point, true, 0);
    return part;
  }
  const bool spaced = editor.page == "spaced_armor", shaped = tool_ >= FITTED;
  // Fitting to a curve makes no sense with the first shape, so FITTED turns 0 into ARC. Shape 2
  // stays 2, and FREE keeps even 0.
  const int shape = !shaped ? 0 : tool_ == FITTED && shape_ == 0 ? ARC : shape_;
  Dict part = Composite::make(scheme, shape, inside_ && !spaced, tool_ != FREE);
  if (shaped) {
    // Coverage scales the size around its usual value: at 39% the factor is 0.5, so 1.35 × 0.56 m
    // becomes 0.675 × 0.28 m, before the limits of ModuleEditor are applied.
    const Vec2 size = glm::clamp(Vec2(width_, height_) * (coverage_ / USUAL_COVERAGE), ModuleEditor::LEAST,
                                 ModuleEditor::MOST);
    part.set("width", size.x);
    part.set("height", size.y);
    Plate::attach(part, *spot.frame, spot.point, true, 0);
  } else {
    // Without a shape of its own the module takes its outline from the face, reduced to the
    // coverage.
    Composite::from_face(part, *spot.frame, coverage_);
  }
  if (spaced) part.dict("composite").set("gap", gap_);
  return part;
}

// All or nothing: one face without a layout blocks the whole set. The test for empty is needed
// because all_of is true for an empty list.
bool CompositeForm::installable() const {
  return !layouts_.empty() && std::ranges::all_of(layouts_, [](const auto& layout) { return bool(layout); });
}

void CompositeForm::summarize() {
  if (!placing_ || !summary_) return;
  if (confirm_) confirm_->set_disabled(!installable());
  // Also guards the loop below, which dereferences every layout.
  if (!installable())
    return summary_->set_text(picked_.empty() ? "先选择安装面。" : "此轮廓没有可安装的实体区域。");
  double mass = 0, space = 0, before_mass = 0;
  const Box before = outline(editor);
  // Starts from the present outline and only grows, so the change shown is zero or more.
  Box after = before;
  std::vector<std::string> warnings;
  for (std::size_t i = 0; i < layouts_.size(); ++i) {
    const Composite::Layout& layout = *layouts_[i];
    mass += layout.mass;
    space += layout.reserved;
    if (layout.reserved == 0) after.add(transformed(layout.bounds, layout.pose));
    for (const std::string& warning : Clearance::composite_warnings(editor.context(), candidates_[i], layout))
      if (std::ranges::find(warnings, warning) == warnings.end()) warnings.push_back(warning);
  }
  // For a module that moves, only the difference counts towards the vehicle: 110 kg at the new
  // place against 120 kg at the old one reads as -10.0 kg. A new module, or an old one without a
  // layout, subtracts nothing.
  if (moving_ >= 0) {
    const Shared<Composite::Laminate> old = Composite::collect(editor.context());
    const auto found = old->find(id_of(editor.design.array("armor").dict(std::size_t(moving_))));
    if (found != old->end() && found->second) before_mass = found->second->mass;
  }
  const Vec3 wider = after.size() - before.size();
  std::string text =
      Text::format("%d 个模块 · %.1f kg（整车 %+.1f kg）\n占用 %.3f m³ · 外廓宽／长变化 %+.2f／%+.2f m",
                   layouts_.size(), mass, mass - before_mass, space, wider.x, wider.z);
  for (const std::string& warning : warnings) text += "\n" + warning;
  summary_->set_text(text);
}

void CompositeForm::refresh() {
  if (plates_.open) return plates_.refresh();
  if (placing_) {
    summarize();
    const bool inside = !candidates_.empty() && candidates_[0].dict("composite").flag("inside");
    // An incomplete set sends an empty list, which takes the earlier preview away. The first
    // candidate can speak for all, as they are made with the same inside setting.
    editor.space().composite_preview(installable() ? candidates_ : std::vector<Dict>(), inside);
    return;
  }
  const Dict part = selected();
  if (!part.empty()) module_->refresh(part);
}

void CompositeForm::commit() {
  // Room is asked for only with new parts, since a module that moves replaces its own entry.
  if (!installable() || (moving_ < 0 && !editor.kit.has_room("armor", candidates_.size()))) return;
  const Dict design = editor.design;
  Array armor = editor.design.make_array("armor");
  int first = moving_;
  if (moving_ >= 0) {
    const Dict before = armor.dict(std::size_t(moving_));
    candidates_[0].set("id", before["id"]);
    armor.set(std::size_t(moving_), candidates_[0]);
    if (editor.mirror_enabled) Edit::sync_part(design, "armor", moving_, before);
  } else {
    first = int(armor.size());
    for (const Dict& part : candidates_) WeaponLayout::insert(design, "armor", part);
    // insert() has written to the same array, so its size gives the end of the new parts. It is
    // read before mirroring, lest twins that are added meanwhile be mirrored in turn.
    const int end = int(armor.size());
    for (int i = first; editor.mirror_enabled && i < end; ++i) Edit::sync_part(design, "armor", i);
  }
  const Dict part = armor.dict(std::size_t(first));
  // Clears moving_ and candidates_, so the index and the part are taken out before this.
  reset();
  // The page is turned before the selection, because draw_list() lists modules by the page they
  // belong to.
  editor.turn_to(Composite::page(part));
  editor.selection.select(first);
  // A module inside the hull would be out of sight in the closed view.
  if (part.dict("composite").flag("inside") && !editor.interior_open) editor.show_interior(true);
  editor.navigation.refresh();
  editor.installed("已安装装甲模块。", "mount");
}

// ---- Handles of the selected module

Component CompositeForm::component(const Component& usual) {
  // With the plate editor open the usual handles hold. Otherwise a part that is not a composite
  // gets an empty component, hence no handles.
  if (plates_.open) return usual;
  return usual.part.has("composite") ? module_->component(usual.part, usual) : Component();
}
ShapeOverlay CompositeForm::overlay() {
  const Dict part = selected();
  // The handles of the old module would be in the way while a place is picked.
  return placing_ || part.empty() ? ShapeOverlay() : module_->overlay(part);
}
void CompositeForm::take(const Component& component, int axis) {
  module_->take(component.part, axis);
}
void CompositeForm::drag(const Component& component, int axis, double meters, double) {
  module_->drag(component.part, axis, meters);
}
// The drag itself goes to ModuleEditor; the form and the preview are rebuilt once, when it ends.
void CompositeForm::drop(const Component&) {
  editor.rebuild_form();
  editor.refresh_preview();
}
void CompositeForm::transform_chosen() {
  module_->transform_chosen();
}

}  // namespace tess
