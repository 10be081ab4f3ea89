/*
 * Builds the rows for resizing a structure, reshaping a hull end and remaking a turret from a
 * standard form. The controls write into a small shared value, and the button passes that value
 * through Plan to get a new shape, which is then staged as a proposal. Until the button is pressed
 * the design is only read.
 */
#include "workshop/shaping/quick_shape.hpp"

#include <algorithm>
#include <array>
#include <memory>

#include "engine/core/text.hpp"
#include "engine/ui/controls/number_field.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess {

namespace {

// The order width, height, length matches x, y, z, so an index here is also a component of the
// Vec3 of sizes. The keys are those read from the structure.
constexpr std::array<FieldSpec, 3> HULL_SIZE{{{"width", "车体宽度", 1.5, 4.6, 0.01, " m"},
                                              {"height", "车体高度", 0.95, 2.8, 0.01, " m"},
                                              {"length", "车体长度", 2.8, 8.5, 0.01, " m"}}};
constexpr std::array<FieldSpec, 3> TURRET_SIZE{{{"width", "宽度", 0.95, 3.6, 0.01, " m"},
                                                {"height", "高度", 0.45, 1.45, 0.01, " m"},
                                                {"length", "长度", 0.9, 3.8, 0.01, " m"}}};

void propose(Workshop& editor, int host, const Plan::Shaped& shaped) {
  // A shape that could not be made leaves just its error message; nothing is presented.
  if (!shaped) return editor.message(shaped.error);
  editor.proposal.present(Plan::stage(editor.context(), host, shaped.shape, shaped.motion));
}

// A slider that only prepares something.
void wish(Workshop& editor, const FieldSpec& field, double value, std::function<void(double)> apply) {
  SliderSpec spec = field.slider(value);
  // The value goes to `apply` alone, so sliding does not count as a change of the design.
  spec.edits_design = false;
  spec.apply = std::move(apply);
  editor.kit.slider(std::move(spec));
}

}  // namespace

std::string_view free_structure_name(const Dict& structure) {
  return structure.dict("engineering").has("mesh") ? "自由装甲结构" : "多截面结构";
}

void draw_overall_size(Workshop& editor, int host) {
  const Dict structure = editor.context().structure(host);
  Column& page = editor.sections();
  UI::notice(page, std::string(free_structure_name(structure)) +
                       " · 先设定尺寸，再点下方「预览尺寸调整」使其生效。");
  const std::array<FieldSpec, 3>& fields = host == 0 ? HULL_SIZE : TURRET_SIZE;
  Vec3 now;
  for (int axis = 0; axis < 3; ++axis) now[axis] = structure.real(fields[axis].key);
  // Shared, because the controls and the button outlive this function and must all see the same
  // wishes.
  const auto wanted = std::make_shared<Vec3>(now);
  // Only the order of the rows differs: length, width, height for a hull, and width, height,
  // length for a turret.
  constexpr std::array HULL_ORDER{2, 0, 1}, TURRET_ORDER{0, 1, 2};
  for (const int axis : host == 0 ? HULL_ORDER : TURRET_ORDER) {
    const FieldSpec& field = fields[axis];
    const auto apply = [wanted, axis](double value) { (*wanted)[axis] = value; };
    if (host == 0)
      wish(editor, field, now[axis], apply);
    else
      editor.kit.number(field, now[axis], apply);
  }
  UI::prominent(
      UI::button(editor.navigation.below_sections(), "预览尺寸调整", [&editor, host, structure, now, wanted] {
        // Plan::resize() gets factors per axis, not sizes: a width of 3.0 m set to 3.3 m gives
        // 1.1, and an untouched axis gives 1.
        propose(editor, host, Plan::resize(structure, host, *wanted / now));
      }));
}

void draw_hull_end(Workshop& editor, bool front) {
  const Dict hull = editor.design.dict("hull");
  Column& page = editor.sections();
  const std::string_view name = front ? "车首" : "车尾";
  UI::notice(page, Text::format("先设定%s轮廓，再点下方「预览%s调整」。确认前可查看对装甲和安装面的影响。",
                                name, name));
  // An end may move by 14% of the hull's length, at most 0.7 m: 0.56 m for a hull of 4 m, and the
  // cap from 5 m on.
  const double travel = std::min(0.7, 0.14 * hull.real("length"));
  const auto end = std::make_shared<Plan::HullEnd>();
  end->front = front;
  // The member pointer says which number of the shared end a row reads at first and writes later.
  const auto row = [&](const FieldSpec& field, double Plan::HullEnd::*value) {
    wish(editor, field, (*end).*value, [end, value](double next) { (*end).*value = next; });
  };
  row({"", "端部前后延伸", -travel, travel, 0.01, " m"}, &Plan::HullEnd::extension);
  row({"", "上部宽度倍率", 0.68, 1.32, 0.02, "×"}, &Plan::HullEnd::upper);
  row({"", "下部宽度倍率", 0.68, 1.32, 0.02, "×"}, &Plan::HullEnd::lower);
  row({"", "端部倾角调整", -24, 24, 1, "°"}, &Plan::HullEnd::rake);
  UI::prominent(UI::button(editor.navigation.below_sections(), Text::format("预览%s调整", name),
                           [&editor, hull, end] { propose(editor, 0, Plan::reshape_end(hull, *end)); }));
}

void draw_turret_remake(Workshop& editor, const Dict& turret) {
  // Entry 0 is the original shape and the names follow from 1, so the chosen index is itself the
  // form number.
  std::vector<std::string> names{"原始形状"};
  for (int i = 1; i <= 8; ++i) names.emplace_back(Hull::turret_name(i));
  const auto form = std::make_shared<int>(int(turret.whole("form")));
  UI::options(editor.sections(), names, *form, [form](int chosen) { *form = chosen; });
  UI::button(editor.sections(), "预览重建为上述母胚", [&editor, turret, form] {
    // Works on a copy, so the turret in the design stays as it is while the proposal is open. The
    // free geometry under "engineering" and the open panels go before the form is applied, as they
    // belong to the shape being replaced.
    Dict next = turret.copy();
    next.remove("engineering");
    next.remove("open_panels");
    WeaponLayout::turret_form(next, *form);
    editor.proposal.present(Plan::stage(editor.context(), id_of(turret), next, {.rebuilt = true}),
                            "重建会替换当前炮塔的手工几何。");
  });
}

}  // namespace tess
