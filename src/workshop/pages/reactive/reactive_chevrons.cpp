/*
 * Previews a chevron of reactive tiles as ghosts and installs it once the player confirms. start()
 * puts the form into placing, stage() receives the tile for the chosen spot, and commit() hands it
 * to the form; until then it is held in staged_ and not added to the design here. refresh() brings
 * the buttons, ghosts and readout in line with staged_, so it has to follow each change of that
 * tile. With mirroring on, pieces() may add a twin for the other side, which counts for the
 * preview and the overlap test.
 */
#include "workshop/pages/reactive/reactive_chevrons.hpp"

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/reactive/reactive_form.hpp"
#include "workshop/pages/reactive/tile_ghosts.hpp"
#include "workshop/planning/reactive_layout.hpp"

namespace tess {

// ---- The page

void ReactiveChevrons::draw() {
  Column& page = editor_.sections();
  form_.draw_thumbnail(page, ERA::chevron_for(form_.model)->thumbnail);
  if (form_.mode == ReactiveForm::Mode::CHEVRON_FREE) {
    const std::vector<int> hosts = editor_.kit.turret_ids(true);
    // The turret chosen earlier may be gone, and then the choice falls back to host 0. The search
    // for active below counts on the host being in the list.
    if (std::ranges::find(hosts, form_.host) == hosts.end()) form_.host = 0;
    std::vector<std::string> titles;
    for (const int host : hosts)
      titles.push_back("空处依附" + WeaponLayout::label(editor_.design, "turrets", host));
    const int active = int(std::ranges::find(hosts, form_.host) - hosts.begin());
    UI::options(page, titles, active, [this, hosts](int entry) {
      form_.host = hosts[entry];
      form_.refresh();  // what is covered is told of this one
    }).set_name("Host");
  }
  pick_ = &UI::button(page, "点选组合位置", [this] { start(); });
  readout_ = &UI::notice(page, "", UI::ACCENT);
  Row& row = UI::row(page);
  install_ = &UI::button(row, "安装", [this] { commit(false); });
  install_->expand();
  install_more_ = &UI::button(row, "安装并继续", [this] { commit(true); });
  install_more_->expand();
  cancel_ = &UI::button(page, "取消预览", [this] { cancel(); });
}

void ReactiveChevrons::start() {
  form_.start_placing(form_.mode == ReactiveForm::Mode::CHEVRON_SMART ? "点选车体或炮塔表面预览。"
                                                                      : "点选模型表面或空处预览。");
  editor_.selection.refresh();
}

// A second spot simply replaces the first, so the player can tap around before confirming.
void ReactiveChevrons::stage(const Dict& tile) {
  staged_ = tile;
  form_.refresh();
  editor_.message("已预览两翼。可点选新位置或确认安装。");
}

// ---- The preview

std::vector<Dict> ReactiveChevrons::pieces(const MountFrames& frames) const {
  // A chevron closer than 2.5 cm to the middle would be mirrored onto itself, so it stays alone.
  // One that already has a pair is mirrored even there.
  constexpr double MIDDLE = 0.025;  // m
  std::vector<Dict> pieces{staged_};
  const bool aside = staged_.has("pair") || std::abs(Plate::pose(staged_, frames).origin.x) >= MIDDLE;
  if (!editor_.mirror_enabled || !aside) return pieces;
  const Dict twin = staged_.copy();
  // The twin of a chevron on a turret belongs on that turret's counterpart, not on the same one.
  const int opposite = WeaponLayout::paired_id(editor_.design.array("turrets"), mount_host(staged_));
  ReactiveMounts::reflect(staged_, twin, frames, opposite);
  pieces.push_back(twin);
  return pieces;
}

bool ReactiveChevrons::overlaps(const std::vector<Dict>& pieces, const MountFrames& frames) const {
  using ReactiveLayout::chevron_overlap;
  // The two previewed chevrons are compared with each other first, since the twin isn't in the
  // armour list that is searched below.
  if (pieces.size() > 1 && chevron_overlap(pieces[0], Array{pieces[1]}, frames)) return true;
  // When an installed chevron is moved with mirroring on, its counterpart follows. Both ids go
  // along, so that their old places don't count as neighbours.
  const int pair = editor_.mirror_enabled ? int(staged_.whole("pair")) : 0;
  return std::ranges::any_of(pieces, [&](const Dict& piece) {
    return chevron_overlap(piece, editor_.design.array("armor"), frames, form_.moving(), pair);
  });
}

void ReactiveChevrons::refresh() {
  // The widgets used below are made in draw(), so there is nothing to update before that.
  if (!readout_) return;
  const std::string_view next = "PrimaryAction";  // only what leads on stands out
  pick_->set_variation(staged_.empty() ? next : "");
  install_->set_variation(staged_.empty() ? "" : next);
  install_->set_disabled(staged_.empty());
  // Going on with another one makes sense only for new chevrons, not while an installed one is
  // moved.
  install_more_->set_disabled(staged_.empty() || form_.moving() > 0);
  cancel_->set_visible(form_.placing());
  readout_->set_text(form_.placing() ? "点选要放置〈型组合的位置。" : "");
  if (staged_.empty()) return;

  const Shared<MountFrames> frames = ReactiveMounts::frames(editor_.context());
  const std::vector<Dict> shown = pieces(*frames);
  const bool overlap = overlaps(shown, *frames);
  // Drawn even if it overlaps, only in another colour. The overlap is a warning and doesn't
  // disable the install buttons.
  TileGhosts::draw(TileGhosts::layer(editor_.space()), shown, *frames, overlap ? "ffc265b2" : "59baaeac");
  // The mass is that of one chevron times the number shown: 30 kg with a twin reads 60 kg.
  readout_->set_text(Text::format("%s · %.1f kg%s", shown.size() > 1 ? "左右各一组 · 4 块" : "一组 · 两块",
                                  ERA::mass(staged_) * double(shown.size()),
                                  overlap ? "\n可能与相邻装甲重叠。可换位置或安装后微调。" : ""));
}

// ---- The end of it

void ReactiveChevrons::commit(bool again) {
  // Only the staged tile is handed on, not the twin. The local handle keeps it at hand even if
  // staged_ is cleared on the way.
  const Dict tile = staged_;
  if (tile.empty()) return;
  const Shared<MountFrames> frames = ReactiveMounts::frames(editor_.context());
  // Asks for another round only if nothing is being moved, the same rule that disables the button
  // in refresh().
  form_.accept(tile, Plate::frame_for(*frames, tile.dict("mount")), again && form_.moving() == 0);
}

void ReactiveChevrons::cancel() {
  // The form is reset before the refresh, so that the buttons and the readout show the state after
  // placing has ended.
  form_.reset();
  form_.refresh();
  editor_.selection.refresh();
  editor_.message("已取消〈型安装预览。");
}

}  // namespace tess
