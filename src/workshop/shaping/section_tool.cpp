/*
 * Edits a structure as a row of cross-sections held in a draft. Drawing fills the draft from the
 * design if it is empty; fields and handles then change the draft alone, and the overlay shows it
 * at once. propose() stages the whole draft, so several sections can be changed before one
 * preview. A reset empties the draft, and the next drawing reads the design again.
 */
#include "workshop/shaping/section_tool.hpp"

#include <algorithm>

#include "engine/core/kind_table.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/section_drafts.hpp"

namespace tess {

namespace {

// These number the entries of FIELDS and of fields_, so all three must keep the same order.
enum Field { Z, TOP, BOTTOM, UPPER, LOWER, CENTER, LEAN, LEFT, RIGHT_SIDE };
constexpr PerKind<Field, FieldSpec> FIELDS({{"z", "前后位置", -8, 8, 0.01, " m"},
                                            {"top", "顶部高度", -2, 4, 0.01, " m"},
                                            {"bottom", "底部高度", -3, 2, 0.01, " m"},
                                            {"upper", "上部宽度", 0.16, 7, 0.01, " m"},
                                            {"lower", "下部宽度", 0.16, 7, 0.01, " m"},
                                            {"center", "左右中心", -2, 2, 0.01, " m"},
                                            {"lean", "上部横向偏移", -1.5, 1.5, 0.01, " m"},
                                            {"left", "左侧上缘调整", -1.1, 1.1, 0.01, " m"},
                                            {"right", "右侧上缘调整", -1.1, 1.1, 0.01, " m"}});
// By handle, one for each axis: sideways moves the center, up the top, and lengthwise the section
// itself.
constexpr std::array HANDLES{CENTER, TOP, Z};

}  // namespace

void SectionTool::draw() {
  Column& page = editor.sections();
  const Dict structure = piece.structure();
  if (draft_.empty()) draft_ = structure.dict("engineering").array("sections").copy();
  // Without stored sections the page offers only to derive them from the present envelope, which
  // fills the draft and proposes it in one step.
  if (draft_.empty()) {
    UI::notice(page, "可沿当前包络建立独立截面。预览后确认，原蓝图保持可撤销。");
    UI::prominent(UI::button(page, "按当前包络生成截面", [this] {
      draft_ = Plan::seed_sections(piece.structure(), piece.host);
      propose();
    }));
    return;
  }
  if (structure.dict("engineering").has("mesh"))
    UI::notice(page, "截面重建会替换当前局部加工。可先预览，也可返回高级几何继续加工。", UI::WARN);

  const int count = int(draft_.size());
  // The index may be stale after a deletion: removing the last of five leaves 4, which becomes 3
  // here.
  current_ = std::clamp(current_, 0, count - 1);
  std::vector<std::string> names;
  for (const Dict& one : records(draft_))
    names.push_back(Text::format("截面 %d · Z %.2f m", int(names.size()) + 1, one.real("z")));
  UI::options(page, names, current_, [this](int chosen) {
    current_ = chosen;
    editor.rebuild_form();
  }).set_name("Section");
  Row& row = UI::row(page);
  Button& add = UI::button(row, "插入", [this] { insert(false); });
  Button& copy = UI::button(row, "复制", [this] { insert(true); });
  Button& remove = UI::button(row, "删除", [this] {
    draft_.remove(std::size_t(current_));
    editor.rebuild_form();
  });
  for (Button* button : {&add, &copy, &remove}) button->expand();
  for (Button* button : {&add, &copy}) button->set_disabled(count >= Free::MAX_SECTIONS);
  // Two sections must remain, one for each end of the body.
  remove.set_disabled(count <= 2);

  draw_numbers();
  UI::options(page, Free::JOINS, int(section().whole("join")),
              [section = section()](int join) mutable { section.set("join", join); });
  UI::prominent(UI::button(editor.navigation.below_sections(), "预览截面变更", [this] { propose(); }));
}

void SectionTool::draw_numbers() {
  const Dict shown = section();
  for (int i = 0; i < int(FIELDS.size()); ++i) {
    const FieldSpec& field = FIELDS[i];
    // The callback holds the section drawn now; choosing another one rebuilds the form and so
    // renews it.
    fields_[i] = &editor.kit.number(field, shown.real(field.key),
                                    [this, i, shown](double value) { change(i, shown, value); });
  }
}

// Takes the Dict by value but still writes to the draft, since copies refer to the same record.
// That is why take() keeps a shallow() copy, which these writes leave alone.
void SectionTool::change(int field, Dict section, double value) {
  section.set(FIELDS[field].key, value);
  // With mirroring on, the left and right upper edges share one value: setting the left to 0.2
  // sets the right to 0.2 as well. The other fields have no counterpart.
  if (!editor.mirror_enabled || (field != LEFT && field != RIGHT_SIDE)) return;
  const std::size_t other = field == LEFT ? RIGHT_SIDE : LEFT;
  section.set(FIELDS[other].key, value);
  if (fields_[other]) fields_[other]->set_value(value);
}

void SectionTool::insert(bool copy) {
  // Follows the new section, but never steps back if a lower index is returned.
  current_ = std::max(current_, Plan::insert_section(draft_, current_, copy));
  editor.rebuild_form();
}

void SectionTool::propose() {
  editor.proposal.present(Plan::stage_sections(editor.context(), piece.host, draft_));
}

// ---- The picture

ShapeOverlay SectionTool::overlay() const {
  if (draft_.empty()) return {};
  const std::array<Vec3, 4> outline = Free::section_outline(section(), section().real("z"));
  return {.wire = {outline.begin(), outline.end()}};
}

std::optional<Vec3> SectionTool::grip() const {
  if (draft_.empty()) return {};
  // Taken from the outline of the draft, so the handle moves along with the section being dragged.
  return Free::center(overlay().wire);
}

void SectionTool::drag(int handle, const Vec3&, double meters) {
  const int field = HANDLES[handle];
  const FieldSpec& spec = FIELDS[field];
  // Counts from the value at take(), so calls do not add up: a top of 1.2 m dragged by 0.3 m is
  // 1.5 m, while 3.9 m stops at the limit of 4 m.
  const double value = std::clamp(start_.real(spec.key) + meters, spec.low, spec.high);
  change(field, section(), value);
  if (fields_[field]) fields_[field]->set_value(value);
}

void SectionTool::drop() {
  // Unlike the geometry tool, letting go proposes nothing; the draft waits for the preview button.
  editor.message("截面参数已更新。点击预览确认。");
}

}  // namespace tess
