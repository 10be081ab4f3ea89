// The outline of a module, and what is cut into it or raised on it.

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/materials.hpp"
#include "workshop/editor/outline_edit.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/module_editor.hpp"

namespace tess {

// The recipe is a handle into the part, so the sliders write to it directly and then have the
// component follow, unlike the layers, which pass through apply_scheme().
void ModuleEditor::draw_shape(const Dict& part) {
  Dict recipe = part.dict("composite");
  // Shares are stored as fractions and shown as percentages: 0.35 appears as 35 and is divided by
  // 100 on the way back.
  const auto percent = [&](const char* key, const char* title, double low, double high) {
    editor_.kit.slider({.title = title,
                        .value = recipe.real(key) * 100,
                        .low = low,
                        .high = high,
                        .step = 1,
                        .unit = "%",
                        .apply = [this, recipe, key](double value) mutable {
                          recipe.set(key, value / 100);
                          editor_.selection.sync_component();
                        }});
  };
  const int shape = int(recipe.whole("shape"));
  if (shape == Composite::WEDGE) percent("taper", "楔形薄端差", 0, 82);
  if (shape == Composite::TRAPEZOID) percent("top", "顶部宽度比例", 24, 132);
  // A module marked as fit gets no bend field, even if its shape could bend.
  if (Composite::can_bend(shape) && !recipe.flag("fit")) {
    static constexpr FieldSpec BEND[]{{"bend", "弧面拱高", -0.5, 0.5, 0.01, " m"}};
    editor_.kit.fields(recipe, BEND, true);
  }
  draw_outline(part);
  draw_relief(part);
  draw_cuts(part);
}

// ---- The outline

void ModuleEditor::draw_outline(const Dict& part) {
  Column& page = editor_.sections();
  Dict recipe = part.dict("composite");
  OutlineEdit& edit = page.add<OutlineEdit>("ModuleOutline");
  edit.points = Composite::outline(part);
  // A drag opens the history once, changes the outline any number of times and closes it once, so
  // it is undone as a single step. The preview is refreshed only at the end.
  edit.begun.connect([this] { editor_.history.begin_edit(); });
  edit.changed.connect([this, part](const Polygon& points) {
    Composite::store_outline(part, points);
    editor_.selection.sync_component();
    editor_.changed();
  });
  edit.ended.connect([this] {
    editor_.history.finish_edit();
    editor_.refresh_preview();
  });
  // Corners are counted from 1 for the player and from 0 in corner_: of four points, the last is
  // shown as 4 and kept as 3. Moving this slider changes the selection, not the design.
  editor_.kit.slider({.title = "顶点／起始边",
                      .value = double(corner(part) + 1),
                      .low = 1,
                      .high = double(edit.points.size()),
                      .step = 1,
                      .apply = [this](double value) { corner_ = int(value) - 1; },
                      .edits_design = false});
  Flow& row = page.add<Flow>();
  UI::button(row, "细分边", [this, part] { change_edge(part, Edge::SPLIT); });
  UI::button(row, "倒角", [this, part] { change_edge(part, Edge::CHAMFER); });
  UI::button(row, "删除顶点", [this, part] { change_edge(part, Edge::REMOVE); });
  Button& bend = UI::button(row, "3D 顶点", [this] { set_mode(bending_, !bending_); });
  bend.set_toggles(true);
  bend.set_on(bending_);
  // An empty contour means that the module still has the outline of its blank, so there is nothing
  // to restore.
  if (recipe.array("contour").empty()) return;
  UI::button(page, "恢复母胚轮廓", [this, recipe]() mutable {
    recipe.set("contour", Array());
    update();
  });
}

// Works on a copy of the outline and stores it only when the result holds. The edge meant by a
// split runs from the selected corner to the next.
void ModuleEditor::change_edge(const Dict& part, Edge change) {
  Polygon points = Composite::outline(part);
  const std::size_t count = points.size(), at = std::size_t(corner(part));
  // Removing has to leave a triangle at least; splitting and chamfering each add one point and
  // stop at the maximum.
  if (change == Edge::REMOVE ? count <= 3 : count >= std::size_t(Composite::MAX_POINTS)) return;
  // The outline is closed, so neighbours wrap around: of four points, corner 0 has 3 before it and
  // 1 after it. Adding count before subtracting keeps the unsigned index from running below zero.
  const Vec2 here = points[at], before = points[(at + count - 1) % count], after = points[(at + 1) % count];
  const auto place = points.begin() + std::ptrdiff_t(at);
  if (change == Edge::REMOVE) {
    points.erase(place);
  } else if (change == Edge::SPLIT) {
    // For the last corner this appends at the end, which is still the middle of the closing edge.
    points.insert(place + 1, (here + after) * 0.5);
  } else {
    *place = glm::mix(here, before, 0.24);
    // The corner itself has already moved, but here is a copy of its old place, so both cuts start
    // from the same point. A corner at (0, 0) between (0, 1) and (1, 0) becomes (0, 0.24) and
    // (0.24, 0). The insertion comes last because it invalidates place.
    points.insert(place + 1, glm::mix(here, after, 0.24));
  }
  // An outline that cannot be divided into triangles is dropped, and the part keeps its old one.
  if (triangulate(points).empty()) return;
  Composite::store_outline(part, points);
  update();
}

// ---- Raised and cut places: [x, y, width, height, mm], the first four in shares of the module

void ModuleEditor::draw_feature(Array feature) {
  // Serves relief and cuts alike, since both begin with the same four shares. ROWS must keep the
  // order of the array, because i is the index in both. The array is a handle, so a slider set to
  // 25 writes 0.25 into the part.
  struct Row {
    const char* title;
    double low, high;
  };
  constexpr Row ROWS[]{
      {"左右位置", -75, 75}, {"高低位置", -75, 75}, {"相对宽度", 4, 140}, {"相对高度", 4, 140}};
  for (std::size_t i = 0; i < 4; ++i) {
    editor_.kit.slider({.title = ROWS[i].title,
                        .value = feature.real(i) * 100,
                        .low = ROWS[i].low,
                        .high = ROWS[i].high,
                        .step = 1,
                        .unit = "%",
                        .apply = [this, feature, i](double value) mutable {
                          feature.set(i, value / 100);
                          editor_.selection.sync_component();
                        }});
  }
}

void ModuleEditor::draw_relief(const Dict& part) {
  Column& page = editor_.sections();
  Dict recipe = part.dict("composite");
  if (!recipe.has("relief")) {
    UI::button(page, "添加局部挤出", [this, recipe]() mutable {
      // Starts in the middle, 48% of the width and 42% of the height, raised by 16 mm.
      recipe.set("relief", Array{0.0, 0.0, 0.48, 0.42, 16.0});
      update();
    });
    return;
  }
  Array relief = recipe.array("relief");
  UI::label(page, "局部挤出", 14, UI::ACCENT);
  draw_feature(relief);
  // Negative values make the place thinner instead of thicker.
  editor_.kit.slider({.title = "局部厚度变化",
                      .value = relief.real(4),
                      .low = -Materials::MAX_MM,
                      .high = Materials::MAX_MM,
                      .step = 1,
                      .unit = " mm",
                      .apply = [this, relief](double value) mutable {
                        relief.set(4, value);
                        editor_.selection.sync_component();
                      }});
  UI::button(page, "移除局部挤出", [this, recipe]() mutable {
    // The key itself has to go, as its presence decides whether this page shows the sliders or the
    // button to add.
    recipe.remove("relief");
    update();
  });
}

void ModuleEditor::draw_cuts(const Dict& part) {
  Column& page = editor_.sections();
  Dict recipe = part.dict("composite");
  Array cuts = recipe.array("cuts");
  UI::button(page, "添加避让开口／凹槽", [this, recipe]() mutable {
    // A new cut is centred, 26% of the module each way, and its depth of 0 means that it goes
    // right through.
    recipe.make_array("cuts").push(Array{0.0, 0.0, 0.26, 0.26, 0.0});
    update();
  }).set_disabled(int(cuts.size()) >= Composite::MAX_CUTS);
  for (std::size_t i = 0; i < cuts.size(); ++i) {
    // A handle to the stored cut, so its sliders change this one and leave the others alone.
    Array cut = cuts.array(i);
    UI::label(page, Text::format("避让开口 %d", i + 1), 14, UI::ACCENT);
    draw_feature(cut);
    editor_.kit.slider({.title = "标称切深（0 为贯通）",
                        .value = cut.real(4),
                        .low = 0,
                        .high = Materials::MAX_MM,
                        .step = 1,
                        .unit = " mm",
                        .apply = [this, cut](double value) mutable {
                          cut.set(4, value);
                          editor_.selection.sync_component();
                        }});
    UI::button(page, "移除该开口", [this, cuts, i]() mutable {
      // Later cuts move down by one: of three, removing 0 turns 1 into 0. The indices held by the
      // other buttons are therefore good only until the list changes.
      cuts.remove(i);
      update();
    });
  }
}

}  // namespace tess
