// The material layers of a module, from the vehicle's outside to its inside.

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/unwritten.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/materials.hpp"
#include "vehicle/design/record.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/composite_form.hpp"
#include "workshop/pages/module_editor.hpp"

namespace tess {

// Every control here builds a changed scheme and passes it to apply_scheme(), instead of writing
// into the stored one. The callbacks read layer_ when they run, not when they are made.
void ModuleEditor::draw_layers(const Dict& part) {
  Column& page = editor_.sections();
  const Dict scheme = part.dict("composite").dict("scheme");
  const Array layers = scheme.array("layers");
  // The selection outlives a change of part or a deletion: index 4 becomes 3 once only four layers
  // are left. A scheme needs at least one layer, or the upper bound would be -1.
  layer_ = std::clamp(layer_, 0, int(layers.size()) - 1);
  UI::notice(page, "层序从车外到车内。钢制外壳为前后两片，各计入厚度与重量。");
  std::vector<std::string> names;
  for (const Dict& layer : records(layers)) {
    // The size is read before the push, so numbering starts at 1. Each layer's material has to be
    // a known key, as the result of find() is used directly.
    names.push_back(Text::format("%d  %s · %.1f mm", names.size() + 1,
                                 Materials::find(layer.text("material"))->name, layer.real("mm")));
  }
  UI::options(page, names, layer_, [this](int layer) {
    layer_ = layer;
    editor_.rebuild_form();
  });
  const auto current = std::ranges::find(Materials::TYPES, layers.dict(std::size_t(layer_)).text("material"),
                                         &Materials::Material::key);
  const int chosen = int(current - Materials::TYPES.begin());
  UI::options(page, UI::names(Materials::TYPES), chosen, [this, part, scheme](int entry) {
    // The copy comes first because array() and dict() reach into the record they are called on,
    // and set() would otherwise alter the part's own scheme.
    const Dict next = scheme.copy();
    next.array("layers").dict(std::size_t(layer_)).set("material", Materials::TYPES[entry].key);
    apply_scheme(part, next);
  });
  UI::options(page, {"单层变化带动总厚度", "锁定总厚度并分配余量"}, keep_size_,
              [this](int keep) { keep_size_ = keep == 1; });

  // The change argument turns millimetres into a whole new scheme. The rebuild waits for the end
  // of the edit and then renews the thicknesses in the layer list.
  const auto millimeters = [&](const char* title, double value, double low, double high, auto change) {
    editor_.kit.slider({.title = title,
                        .value = value,
                        .low = low,
                        .high = high,
                        .step = 1,
                        .unit = " mm",
                        .apply = [this, part, change](double mm) { apply_scheme(part, change(mm)); },
                        .on_change = [] {},  // it is done already
                        .after_edit = [this] { editor_.rebuild_form(); }});
  };
  millimeters("选中层厚度", layers.dict(std::size_t(layer_)).real("mm"), Materials::MIN_MM, Materials::MAX_MM,
              [this, part](double mm) {
                // The scheme is read from the part at each step, so that a drag builds on what its
                // earlier steps stored.
                return Materials::change_layer(part.dict("composite").dict("scheme"), layer_, mm, keep_size_);
              });
  draw_layer_actions(part);
  // The value is for one plate and counts twice: 5 mm adds 10 mm to the module. Zero leaves the
  // shell out.
  millimeters("外壳单片厚度", scheme.real("shell"), 0, Materials::MAX_SHELL_MM, [part](double mm) {
    Dict next = part.dict("composite").dict("scheme").copy();
    next.set("shell", mm);
    return next;
  });

  const std::vector<Dict> saved = CompositeForm::schemes();
  std::vector<std::string> titles{"载入材料方案"};
  for (const Dict& other : saved) titles.push_back(other.text("name"));
  UI::options(page, titles, 0, [this, part, saved](int entry) {
    // Entry 0 is only the caption, so entry 1 loads saved[0].
    if (entry > 0) apply_scheme(part, saved[entry - 1]);
  });
  UI::button(page, "保存为材料方案", [this, part] { save_scheme(part); });
}

void ModuleEditor::draw_layer_actions(const Dict& part) {
  const Dict scheme = part.dict("composite").dict("scheme");
  const int count = int(scheme.array("layers").size());
  const bool full = count >= Materials::MAX_LAYERS;
  Flow& row = editor_.sections().add<Flow>();
  const auto move = [&](const char* title, int way) {
    // The selection moves along with the layer, so repeated presses carry the same one further.
    // With three layers and the last selected, only the way up is open, since 2 + 1 reaches the
    // count.
    UI::button(row, title, [this, part, scheme, way] {
      const Dict next = scheme.copy();
      next.array("layers").exchange(std::size_t(layer_), std::size_t(layer_ + way));
      layer_ += way;
      apply_scheme(part, next);
    }).set_disabled(layer_ + way < 0 || layer_ + way >= count);
  };
  move("上移", -1);
  move("下移", 1);
  UI::button(row, "复制层", [this, part, scheme] {
    // Without copy() both places in the list would hold one record, and a later edit would change
    // the two together.
    insert_layer(part, scheme.array("layers").dict(std::size_t(layer_)).copy());
  }).set_disabled(full);
  // Blocked at one layer, which keeps the list from becoming empty. If the last entry goes, the
  // clamp in draw_layers() brings layer_ back.
  UI::button(row, "删除层", [this, part, scheme] {
    const Dict next = scheme.copy();
    next.array("layers").remove(std::size_t(layer_));
    apply_scheme(part, next);
  }).set_disabled(count == 1);
  Flow& more = editor_.sections().add<Flow>();
  const auto add = [&](const char* title, const char* material) {
    UI::button(more, title, [this, part, material] {
      insert_layer(part, Dict{{"material", material}, {"mm", 8.0}});
    }).set_disabled(full);
  };
  add("添加材料", "rolled");
  add("插入空气", "air");
}

// Puts the layer right behind the selected one, towards the inside, and selects it. The index
// moves on only for a valid scheme, so a refused one leaves the selection on the old layer.
void ModuleEditor::insert_layer(const Dict& part, const Dict& layer) {
  const Dict next = part.dict("composite").dict("scheme").copy();
  next.array("layers").insert(std::size_t(layer_ + 1), layer);
  if (Materials::valid(next)) ++layer_;
  apply_scheme(part, next);
}

void ModuleEditor::save_scheme(const Dict& part) {
  const Dict scheme = part.dict("composite").dict("scheme");
  UI::vehicle_name_dialog(
      editor_.overlay_layer(), scheme.text("name"),
      [this, scheme](const std::string& name) {
        // The scheme is the one captured when the dialog was opened. The form is rebuilt whatever
        // the outcome, so a newly saved scheme appears in the list to load.
        const FileError error = Materials::save(scheme, name);
        editor_.rebuild_form();
        editor_.message(error == FileError::NONE ? Text::format("已保存材料方案「%s」。", name)
                                                 : UI::unwritten(error, "材料方案写入失败。"));
      },
      {.title = "保存装甲材料方案", .placeholder = "输入方案名称", .limit = Materials::MAX_NAME});
}

}  // namespace tess
