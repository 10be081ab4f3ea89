/*
 * Plans a row of copies of one installed tile and installs them once confirmed. The controls that
 * draw() builds store the count, the gap or the direction and then ask the form to refresh.
 * refresh() lays the row out, keeps it in copies_, draws it as ghosts and words the readout.
 * commit() inserts just what copies_ holds, so the design gets the row as it was last laid out.
 */
#include "workshop/pages/reactive/reactive_series.hpp"

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/reactive/reactive_form.hpp"
#include "workshop/pages/reactive/tile_ghosts.hpp"

namespace tess {

// Looked up by id on each call instead of being kept, since the tile may go while the row is
// planned. An empty Dict makes draw() and refresh() stop early.
Dict ReactiveSeries::source() const {
  return open() ? WeaponLayout::find(editor_.design.array("armor"), source_) : Dict();
}

// The count, the gap and the direction stay as they are, so the next series starts with the last
// ones used.
void ReactiveSeries::reset() {
  source_ = 0;
  copies_.clear();
}

// ---- The page

bool ReactiveSeries::draw() {
  const Dict tile = source();
  if (tile.empty()) return false;
  Column& page = editor_.sections();
  UI::notice(page, ERA::label(tile), UI::ACCENT);
  UI::options(page, {"向右排列", "向左排列", "向上排列", "向下排列"}, direction_, [this](int entry) {
    direction_ = ReactiveLayout::Direction(entry);
    form_.refresh();
  }).set_name("Direction");
  editor_.kit.slider({.title = "复制数量",
                      .value = double(count_),
                      .low = 1,
                      .high = 12,
                      .step = 1,
                      .unit = " 块",
                      .apply = [this](double value) { count_ = int(value); },
                      .edits_design = false,
                      .after_edit = [this] { form_.refresh(); }});
  editor_.kit.slider({.title = "模块间距",
                      .value = gap_,
                      .low = 0,
                      .high = 0.25,
                      .step = 0.002,
                      .unit = " m",
                      .apply = [this](double value) { gap_ = value; },
                      .edits_design = false,
                      .after_edit = [this] { form_.refresh(); }});
  readout_ = &UI::notice(page, "", UI::ACCENT);
  Row& row = FormKit::answers(page);
  UI::prominent(UI::button(row, "确认复制", [this] { commit(); })).expand();
  UI::button(row, "取消预览", [this] { cancel(); }).expand();
  form_.refresh();
  return true;
}

// ---- The row

void ReactiveSeries::refresh() {
  const Dict tile = source();
  // Until draw() has made the readout there is nothing to write to.
  if (tile.empty() || !readout_) return;
  const Shared<MountFrames> frames = ReactiveMounts::frames(editor_.context());
  const auto row = [&](bool mirror) {
    return ReactiveLayout::repeat_line(tile, *frames, count_, gap_, direction_, mirror,
                                       editor_.design.array("turrets"));
  };
  copies_ = row(editor_.mirror_enabled);
  TileGhosts::draw(TileGhosts::layer(editor_.space()), copies_, *frames, TileGhosts::SOUND);

  std::string text =
      Text::format("预览 %d 块 · %.1f kg", copies_.size(), ERA::mass(tile) * double(copies_.size()));
  const auto free =
      std::ranges::count_if(copies_, [](const Dict& copy) { return copy.dict("mount").flag("free"); });
  if (free > 0) text += Text::format("\n%d 块自由安装，可在确认后单独调整。", free);
  // Counted without mirroring, because count_ is the length of one row and mirror images would
  // hide a shortfall. With 5 asked for and 3 that fit, 2 are reported as left out.
  if (const auto fitting = int(row(false).size()); fitting < count_)
    text += Text::format("\n%d 块超出装甲面，不会安装。", count_ - fitting);
  readout_->set_text(text);
}

void ReactiveSeries::commit() {
  // Copied so that the size is still there for the message after form_.reset(), whatever becomes
  // of copies_.
  const std::vector<Dict> done = copies_;
  if (done.empty() || !editor_.kit.has_room("armor", done.size())) return;
  // Has to be read before the inserts: with 6 entries in the array, the first copy is looked for
  // at place 6.
  const int first = int(editor_.design.array("armor").size());
  for (const Dict& copy : done) WeaponLayout::insert(editor_.design, "armor", copy);
  if (editor_.mirror_enabled) pair_tiles(editor_.design, done, *ReactiveMounts::frames(editor_.context()));
  editor_.selection.select(first);
  form_.reset();
  editor_.installed(Text::format("已复制 %d 块爆反。", done.size()), "mount");
}

void ReactiveSeries::cancel() {
  form_.reset();
  editor_.rebuild_form(true);
  form_.refresh();
  editor_.selection.refresh();
  editor_.message("已取消连续复制。");
}

}  // namespace tess
