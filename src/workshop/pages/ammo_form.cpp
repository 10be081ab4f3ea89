/*
 * Builds the editor pages for stored ammunition: racks and single rounds, and autoloaders, which
 * share the load section. Drawing reads the selected part, and the controls set fields on it, then
 * sync the component, rebuild the form or apply the edit. The readout label is created empty near
 * the top of draw_load and filled at its end by refresh_readout, which refresh also calls on its
 * own. Hanging a round on a wall takes two steps: a button arms the picking, and the next tap that
 * hits a usable face moves the round there and disarms it.
 */
#include "workshop/pages/ammo_form.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/pages/model_preview.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

namespace {

constexpr int STEP_UNDERSIDE = 8;  // a face that no round hangs on

bool is_mix(const Dict& part) {
  return part.text("round_type") == Arms::MIX;
}

// What a round of that kind does, from that gun.
std::string performance(const Dict& gun, RoundKind kind) {
  // The figures come from the profile of this gun, so the same kind of round can read differently
  // for another gun.
  const Round round = Arms::round_profile(Arms::gun_profile(gun), kind);
  std::string text = Text::format("\n参考初速 %.0f m/s", round.speed);
  // The burst, smoke and scab families get words only. The jet family and the default both print
  // round.pen, and differ just in whether it is called chemical or kinetic penetration.
  switch (Arms::terminal_family(kind)) {
    case Arms::TerminalFamily::BURST:
      return text + " · 高爆与破片";
    case Arms::TerminalFamily::SMOKE:
      return text + " · 产生烟幕";
    case Arms::TerminalFamily::SCAB:
      return text + " · 适用装甲背面剥落";
    case Arms::TerminalFamily::JET:
      return text + Text::format("\n参考化学能穿深 %.0f mm", round.pen);
    default:
      return text + Text::format("\n参考动能穿深 %.0f mm", round.pen);
  }
}

}  // namespace

// ---- Adding

void AmmoForm::draw_header() {
  pick_host("安装舱位", editor.kit.turret_ids(true));
}

// ---- The load

void AmmoForm::draw_part(Dict part) {
  draw_load(part);
}

void AmmoForm::draw_load(Dict part) {
  const ModuleKind kind = module_kind(part);
  const bool single = kind == ModuleKind::ROUND, loader = is_autoloader(kind);
  const Dict gun = WeaponLayout::served_gun(editor.design, part);
  const std::vector<RoundKind> supported = Arms::ammo_types(gun);

  draw_round_type(part, supported);
  if (!loader) draw_served_gun(part);
  // The label is made here so that it stands above the sample. It has to exist before
  // refresh_readout below, which returns at once without it.
  readout_ = &UI::notice(editor.sections(), "", UI::ACCENT);
  draw_sample(part, supported);
  refresh_readout();

  // Without a served gun the player picks the stored calibre himself. Rebuilding is left to
  // after_edit, because the rebuilt form includes this very slider and must not replace it while
  // it is dragged.
  if (gun.empty()) {
    editor.kit.slider({.title = "储存口径",
                       .value = Ammo::caliber(editor.design, part),
                       .low = 20,
                       .high = Arms::MAIN_GUN_MAX_MM,
                       .step = 1,
                       .unit = " mm",
                       .apply =
                           [this, part](double value) mutable {
                             part.set("caliber", value);
                             editor.selection.sync_component();
                           },
                       .after_edit = [this] { editor.rebuild_form(); }});
  }
  // A single round has no count, mix or rack size, so wall mounting is all that is left to offer.
  if (single) return draw_wall(part);

  // A limit of 0 leaves no range to slide in, so the slider is left out. The value is capped for
  // display only: with a capacity of 60 and a limit of 40 the slider shows 40, while the part
  // keeps 60 until the slider is moved.
  const int limit = Ammo::storage_limit(part, Ammo::caliber(editor.design, part), gun);
  if (limit > 0) {
    editor.kit.slider({.title = is_mix(part) && part.has("load_mix") ? "装填总量上限" : "装填数量",
                       .value = std::min(part.real("capacity"), double(limit)),
                       .low = 0,
                       .high = double(limit),
                       .step = 1,
                       .unit = " 发",
                       .apply = [this, part](double value) mutable {
                         part.set("capacity", value);
                         editor.selection.sync_component();
                       }});
  }
  // Each kind's slider ends at the loader's own limit or, for a rack, at the general maximum. The
  // sum of the kinds is not checked here.
  if (is_mix(part)) draw_mix(part, supported, loader ? WeaponLayout::loader_limit(kind) : Ammo::MAX_LOAD);
  if (!loader) draw_rack_size(part);
}

// Keys and names run in parallel, so the index of an option finds its key. A rack whose gun takes
// two kinds gets the mix at 0 and the kinds at 1 and 2; a single round has no mix, so its kinds
// start at 0.
void AmmoForm::draw_round_type(Dict part, const std::vector<RoundKind>& supported) {
  const bool single = module_kind(part) == ModuleKind::ROUND;
  std::vector<std::string> keys, names;
  if (!single) keys.emplace_back(Arms::MIX);
  for (const RoundKind round : supported) keys.emplace_back(Arms::key(round));
  for (const std::string& key : keys) names.emplace_back(Arms::ammo_name(key));
  // What is loaded now stays in the list, whether the gun can fire it or not.
  const std::string current = part.text("round_type");
  auto active = std::ranges::find(keys, current);
  if (active == keys.end()) {
    keys.push_back(current);
    names.push_back(std::string(Arms::ammo_name(current)) + "（不兼容）");
    // The push_back may have moved the storage and made the old iterator invalid, so active is
    // taken again from the new end.
    active = keys.end() - 1;
  }
  UI::notice(editor.sections(), "装填弹种");
  UI::options(editor.sections(), names, int(active - keys.begin()), [this, part, keys](int entry) mutable {
    part.set("round_type", keys[entry]);
    apply("已更新弹种。");
  }).set_name(single ? "StoredShell" : "RackLoad");
}

void AmmoForm::draw_served_gun(Dict part) {
  std::vector<int> ids = editor.kit.gun_ids();
  // An id of 0 stands for no gun and is shown with zero_text. It goes first, ahead of the real
  // guns.
  ids.insert(ids.begin(), 0);
  editor.kit.station_picker(editor.sections(),
                            {.list = "guns",
                             .ids = ids,
                             .chosen = int(part.whole("gun_id")),
                             .prefix = "配属",
                             .zero_text = "未配属"},
                            [this, part](int id) mutable {
                              // Without a gun it goes on holding rounds of that calibre.
                              part.set("caliber", Ammo::caliber(editor.design, part));
                              // This must follow the line that stores the calibre. Ammo::caliber
                              // works from the part and the design, so it has to run while the old
                              // assignment still stands.
                              part.set("gun_id", id);
                              apply("已更新弹药配属。");
                            });
}

// Shows one round with its model and figures. A rack of one kind shows that kind; a mix adds a row
// of options to choose which of its rounds to look at.
void AmmoForm::draw_sample(const Dict& part, const std::vector<RoundKind>& supported) {
  Column& page = editor.sections();
  const Dict gun = WeaponLayout::served_gun(editor.design, part);
  // Text that names no kind of round falls back to AP. For a mix this value is replaced just
  // below.
  RoundKind sample = Arms::round_kind(part.text("round_type")).value_or(RoundKind::AP);
  if (is_mix(part)) {
    const std::optional<RoundKind> wanted = Arms::round_kind(inspected_);
    const auto found = wanted ? std::ranges::find(supported, *wanted) : supported.end();
    // The first supported kind is shown when nothing has been inspected yet, or when the gun now
    // assigned does not take the kind that was looked at before.
    const int active = found == supported.end() ? 0 : int(found - supported.begin());
    sample = supported[active];
    std::vector<std::string> names;
    for (const RoundKind round : supported) names.emplace_back(Arms::ammo_name(round));
    UI::options(page, names, active, [this, supported](int entry) {
      // The choice is kept in the form and not in the part, so looking at another round leaves the
      // load as it is.
      inspected_ = Arms::key(supported[entry]);
      editor.rebuild_form();
    });
  }

  const bool carousel = module_kind(part) == ModuleKind::CAROUSEL_LOADER;
  const double mm = Ammo::caliber(editor.design, part);
  const Vec3 size = Ammo::dimensions(mm, sample);
  if (carousel)
    show_carousel_pair(page, sample, mm);
  else
    show_round(page, sample, size);
  // This is false for a kind that draw_round_type keeps in its list as incompatible.
  const bool fits = std::ranges::find(supported, sample) != supported.end();
  // Sizes are held in metres and shown in millimetres, so 0.105 reads as 105.
  std::string text =
      Text::format("%s · %.0f mm · %.1f kg/发\n占位 %.0f × %.0f × %.0f mm\n%s", Arms::ammo_name(sample), mm,
                   Ammo::mass(mm, sample), size.x * 1000, size.y * 1000, size.z * 1000,
                   gun.empty() ? "待配属火炮"
                   : fits      ? "与配属火炮兼容"
                               : "与当前配属火炮不兼容");
  // Performance needs both a gun to fire from and a round which that gun takes. Otherwise the text
  // ends with the line on compatibility.
  if (!gun.empty() && fits) text += performance(gun, sample);
  if (carousel) text += "\n每组包含一枚弹头与一具发射药。";
  UI::notice(page, text);
}

void AmmoForm::draw_mix(Dict part, const std::vector<RoundKind>& supported, int most) {
  // The presence of load_mix is the switch itself: with it the counts are the player's, without it
  // the default mix applies.
  const bool custom = part.has("load_mix");
  Button& button = UI::button(editor.sections(), custom ? "恢复默认混装" : "自定义混装数量",
                              [this, part, custom]() mutable {
                                if (custom) {
                                  part.remove("load_mix");
                                } else {
                                  Dict mix;
                                  // A custom mix starts from what is stowed now, counted by kind,
                                  // so that switching over keeps the load. Three rounds of one
                                  // kind and two of another give counts of 3 and 2.
                                  for (const StowedRound& round : Ammo::contents(editor.design, part)) {
                                    const std::string_view kind = Arms::key(round.kind);
                                    mix.set(kind, mix.real(kind) + 1);
                                  }
                                  part.set("load_mix", mix);
                                }
                                apply("已更新混装方式。");
                              });
  button.set_tooltip("载弹总量受弹架尺寸和数量上限限制。");
  // The default mix has no counts to edit.
  if (!custom) return;
  Dict mix = part.dict("load_mix");
  for (const RoundKind round : supported) {
    editor.kit.slider({.title = std::string(Arms::ammo_name(round)),
                       .value = mix.real(Arms::key(round)),
                       .low = 0,
                       .high = double(most),
                       .step = 1,
                       .unit = " 发",
                       .apply =
                           [this, mix, round](double value) mutable {
                             // Rounded so that the mix holds whole rounds: 4.6 is stored as 5.
                             mix.set(Arms::key(round), std::round(value));
                             editor.selection.sync_component();
                           },
                       .after_edit = [this] { editor.rebuild_form(); }});
  }
}

void AmmoForm::draw_rack_size(Dict part) {
  constexpr const char* TITLES[]{"架宽", "架高", "架深"};
  const Vec3 size = Ammo::rack_size(part);
  for (int axis = 0; axis < 3; ++axis) {
    // The range ends at 1.8 m, or at the present size if that is larger. A rack 2.3 m wide
    // therefore opens at 2.3 instead of being pressed down to 1.8.
    editor.kit.slider({.title = TITLES[axis],
                       .value = size[axis],
                       .low = 0.18,
                       .high = std::max(1.8, size[axis]),
                       .unit = " m",
                       .apply =
                           [this, part, axis](double value) mutable {
                             // The size is read anew instead of captured, so that changing one
                             // axis does not bring back older values of the other two.
                             Vec3 next = Ammo::rack_size(part);
                             next[axis] = value;
                             part.set("rack_size", numbers(next));
                             editor.selection.sync_component();
                           },
                       .after_edit = [this] { editor.rebuild_form(); }});
  }
}

void AmmoForm::refresh_readout() {
  const Dict part = selected_part();
  // Refresh may come when this page has no label or when something else is selected, so all of
  // that is tested before the part is read as ammunition.
  if (!readout_ || part.empty() || !is_ammunition(module_kind(part))) return;
  const ModuleKind kind = module_kind(part);
  const double mm = Ammo::caliber(editor.design, part);
  // A single round reports its length and whether it hangs on a wall. It has no count, so the
  // magazine is not asked for.
  if (kind == ModuleKind::ROUND) {
    const RoundKind round = Arms::round_kind(part.text("round_type")).value_or(RoundKind::AP);
    readout_->set_text(Text::format("%.0f mm · 弹长 %.2f m\n%s", mm, Ammo::dimensions(mm, round).z,
                                    part.has("wall") ? "已附着内壁" : "自由安装"));
    return;
  }
  const Magazine rounds = Ammo::contents(editor.design, part);
  std::string text =
      Text::format("%.0f mm · 已装 %d / %d %s", mm, rounds.size(),
                   Ammo::storage_limit(part, mm, WeaponLayout::served_gun(editor.design, part)),
                   kind == ModuleKind::CAROUSEL_LOADER ? "组" : "发");
  if (is_mix(part) && !rounds.empty()) {
    // A list of pairs instead of a map keeps the kinds in the order in which they first appear in
    // the magazine. Rounds A, B, A give A 2, then B 1.
    std::vector<std::pair<RoundKind, int>> counts;
    for (const StowedRound& round : rounds) {
      const auto known = std::ranges::find(counts, round.kind, &std::pair<RoundKind, int>::first);
      if (known == counts.end())
        counts.emplace_back(round.kind, 1);
      else
        ++known->second;
    }
    std::vector<std::string> parts;
    for (const auto& [round, count] : counts)
      parts.push_back(Text::format("%s %d", Arms::ammo_name(round), count));
    text += "\n" + Text::join(parts, " · ");
  }
  readout_->set_text(text);
  // An empty rack or loader is shown in the warning colour.
  readout_->set(Look::TEXT, rounds.empty() ? UI::WARN : UI::ACCENT);
}

// ---- Single rounds on walls

void AmmoForm::draw_wall(Dict part) {
  Row& row = UI::row(editor.sections());
  UI::button(row, "点选内壁", [this] {
    // From here on waits_for_tap answers true, and the next tap goes through the wall branch of
    // tap. Calling reset ends this without a change to the part.
    picking_wall_ = true;
    editor.show_interior(true);
    editor.refresh_preview();
    editor.message("点选车体或炮塔内壁安装炮弹。");
  }).expand();
  if (!part.has("wall")) return;
  UI::button(row, "解除附着", [this, part]() mutable {
    // The position is worked out while the wall is still recorded and stored as p before the wall
    // is removed, so the detached round stays where it was.
    const Vec3 at = Design::part_local(editor.context(), part).origin;
    part.set("p", numbers(at));
    part.remove("wall");
    apply("已解除内壁附着。");
  }).expand();
}

// False means that no wall was being picked and the tap is not ours. While picking, the answer is
// true even if the tap changed nothing.
bool AmmoForm::tap(const Vec2& at) {
  if (!picking_wall_) return false;
  Dict part = selected_part();
  // The selection may have changed since the button was pressed. Only a single round can hang on a
  // wall, so picking ends here.
  if (module_kind(part) != ModuleKind::ROUND) {
    picking_wall_ = false;
    return true;
  }
  const ScenePick hit =
      pick_armor(editor.space(), at, {.cutaway = true, .view = CutawayView(editor.interior_view)});
  // A miss or an unusable face leaves picking armed, so the player can simply tap again.
  if (!hit || hit.face == STEP_UNDERSIDE) return true;
  picking_wall_ = false;
  part.set("turret_id", hit.turret);
  part.set("zone", hit.turret ? "turret" : "hull");
  // The hit is in the outer frame and p in that of the host, hence the inverse pose. For a host
  // moved up by 1.5 and not turned, a hit at (0.4, 1.9, 0) is stored as (0.4, 0.4, 0).
  part.set("p", numbers(WeaponLayout::host_pose(editor.context(), hit.turret).rigid_inverse() * hit.point));
  // The round is snapped last, once its turret, zone and position describe the new host.
  Design::snap_round(editor.design, part, hit.face);
  apply("炮弹已吸附到内壁。", "snap");
  return true;
}

// ---- Autoloaders

std::vector<int> AutoloaderForm::guns(ModuleKind kind, int current) const {
  std::vector<int> ids;
  for (const Dict& gun : records(editor.design, "guns")) {
    if (!WeaponLayout::takes_autoloader(gun, kind)) continue;
    const int id = id_of(gun);
    // A gun that already has a loader is left out, except for current, the gun of the loader being
    // edited, which must stay in its own list.
    if (id == current || WeaponLayout::autoloader_index(editor.design, id) < 0) ids.push_back(id);
  }
  return ids;
}

void AutoloaderForm::draw_header() {
  const ModuleKind kind = chosen();
  const std::vector<int> free = guns(kind);
  // The carousel's notice appears whether a gun is free or not, so the general hint is shown for
  // the other kinds only.
  if (kind == ModuleKind::CAROUSEL_LOADER)
    UI::notice(editor.sections(), "底部转盘只支持分装弹。可在对应主炮的装填选项中切换。");
  else if (free.empty())
    UI::notice(editor.sections(), "安装常规火炮后，可为仍有空位的火炮安装装弹机。");
  if (!free.empty()) pick_gun("配属火炮", free, "NewAutoloaderGun");
}

void AutoloaderForm::draw_part(Dict part) {
  Column& page = editor.sections();
  const ModuleKind kind = module_kind(part);
  const int own = int(part.whole("gun_id"));
  // Passing its own gun keeps the present assignment among the choices, although that gun is
  // taken.
  const std::vector<int> offered = guns(kind, own);
  editor.kit
      .station_picker(page, {.list = "guns", .ids = offered, .chosen = own, .prefix = "配属火炮"},
                      [this, part, own](int id) {
                        // Choosing the same gun again is ignored, because placing would move the
                        // loader to the suggested spot and lose any fine adjustment.
                        if (id != own) place(part, id, "");
                      })
      .set_name("AutoloaderGun");
  // Only where the layout puts this kind at the ring is there a choice of zone. Option 0 stands
  // for the ring and option 1 for the turret.
  if (WeaponLayout::autoloader_zone(editor.design, host_of(part), kind) == "ring") {
    UI::options(page, {"座圈下方", "炮塔内部"}, part.text("zone") == "turret" ? 1 : 0,
                [this, part, own](int entry) { place(part, own, entry ? "turret" : "ring"); });
  }
  Row& row = UI::row(page);
  UI::button(row, "重新吸附", [this, part, own] {
    // The zone is copied first, since place takes a view and replaces the very module that the
    // text is read from.
    const std::string zone = part.text("zone");
    place(part, own, zone);
  }).expand();
  // Without a current gun the list holds vacant guns only. The copy button is disabled when it is
  // empty, which keeps free.front() from being reached with nothing in it.
  const std::vector<int> free = guns(kind);
  Button& copy = UI::button(row, "复制到空炮位", [this, free] { copy_to(free.front()); });
  copy.expand();
  copy.set_disabled(free.empty());

  UI::notice(page, Text::format("最快 %.0f 秒/发 · 无需装填手\n断电暂停，失效后停止。备用弹从本炮弹架补给。",
                                WeaponLayout::loader_seconds(kind)));
  if (kind == ModuleKind::CAROUSEL_LOADER)
    UI::notice(page, Text::format("%d 组径向弹盒 · 上层发射药 / 下层弹头", WeaponLayout::loader_limit(kind)));
  const Vec3 size = Design::module_size(part, editor.design);
  UI::notice(page, Text::format("占位 %.2f × %.2f × %.2f m · 空重 %.0f kg", size.x, size.y, size.z,
                                Design::module_spec(kind).mass));
  draw_load(part);
}

// Moves the selected loader by adding a module of the same kind in its place. The host follows
// from the gun and not from the old part, so changing guns can also change the turret. If the
// design refuses, only a message is shown and nothing is applied.
void AutoloaderForm::place(const Dict& part, int for_gun, std::string_view zone) {
  if (!Design::add_module(editor.design, {.kind = module_kind(part),
                                          .zone = zone,
                                          .replacing = editor.selected,
                                          .host = host_of(WeaponLayout::gun(editor.design, for_gun)),
                                          .gun_id = for_gun}))
    return editor.message("该炮位无法绑定自动装弹机。");
  apply("装弹机已移到建议位置，可继续微调。", "snap");
}

void AutoloaderForm::copy_to(int for_gun) {
  const int copy = Edit::duplicate_module(editor.design, editor.selected, for_gun);
  // A negative index means that no copy was made. In this form refusal gives the same text for
  // every kind, so the kind passed does not matter.
  if (copy < 0) return editor.message(refusal(ModuleKind::BUSTLE_LOADER));
  // The copy is selected before applying, so that further adjustment acts on it and not on the
  // original.
  editor.selection.select(copy);
  apply("装弹机已移到建议位置，可继续微调。", "snap");
}

}  // namespace tess
