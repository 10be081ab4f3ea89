/*
 * Draws the workshop pages that list the modules of a design and add, move, copy and remove them,
 * with the extinguisher and battery pages built on top. A new module is first placed in a copy of
 * the design and handed on as a proposal, whereas a change to an installed one goes straight into
 * editor.design and ends in apply(). The station picked in a page's header stays in host or gun,
 * and a page's describe() puts it into the next request. Picker callbacks outlive the drawing that
 * made them, so they hold their lists by value.
 */
#include "workshop/pages/module_form.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/extinguisher.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/suggestions.hpp"

namespace tess {

namespace {

int count(const Dict& design, ModuleKind kind) {
  int found = 0;
  for (const Dict& part : records(design, "modules")) found += module_kind(part) == kind;
  return found;
}

// The station that a module is said to belong to.
std::string station(const Dict& design, const Dict& part) {
  // Gun-bound kinds are named after the gun in gun_id, the rest after their host, so a stabilizer
  // shows its gun and not the turret around it.
  const ModuleKind kind = module_kind(part);
  const bool of_gun = is_elevation(kind) || is_stabilizer(kind) || is_autoloader(kind);
  return of_gun ? WeaponLayout::label(design, "guns", int(part.whole("gun_id")))
                : WeaponLayout::label(design, "turrets", host_of(part));
}

}  // namespace

// ---- What can be added

std::vector<ModuleKind> ModuleForm::kinds() const {
  // Walks the whole enum, so the order on the page is that of ModuleKind. HULL_MG stays in,
  // because draw_installed() uses this list to recognise parts that old designs still carry.
  std::vector<ModuleKind> found;
  for (int i = 0; i < MODULE_KINDS; ++i) {
    const auto kind = ModuleKind(i);
    if (Design::module_spec(kind).page == editor.page) found.push_back(kind);
  }
  return found;
}

// Falls back to the first kind when the remembered one is not offered on this page. front() needs
// a page with at least one kind besides HULL_MG.
ModuleKind ModuleForm::chosen() const {
  std::vector<ModuleKind> all = kinds();
  std::erase(all, ModuleKind::HULL_MG);  // of old designs only
  const auto found = std::ranges::find(all, module_kind(editor.navigation.offered_kind(editor.page)));
  return found == all.end() ? all.front() : *found;
}

void ModuleForm::draw() {
  std::vector<ModuleKind> offered = kinds();
  // The same exclusion as in chosen(); the picker's index is looked up in this list, so the two
  // have to agree on what is offered.
  std::erase(offered, ModuleKind::HULL_MG);
  std::vector<std::string> names;
  for (const ModuleKind kind : offered) names.emplace_back(Design::module_spec(kind).name);
  const ModuleKind kind = chosen();

  Row& row = UI::row(editor.sections());
  OptionPicker& picker = UI::options(row, names, int(std::ranges::find(offered, kind) - offered.begin()),
                                     [this, offered](int entry) {
                                       // Entry numbers count within the offered list captured
                                       // here, which is the one the names were made from.
                                       editor.navigation.offer_kind(editor.page, key(offered[entry]));
                                       kind_chosen();
                                       editor.rebuild_form();
                                     });
  picker.set_name("ModuleType");
  picker.set_ellipsis(true);
  picker.expand();
  UI::button(row, "添加", [this] { insert(chosen()); }).set_disabled(!can_add());
  draw_header();
  draw_installed();
  ended();
}

void ModuleForm::insert(ModuleKind kind) {
  // Everything up to the proposal happens on this copy, so a refused module leaves editor.design
  // as it was.
  const Dict draft = editor.design.copy();
  Design::ModuleRequest request{.kind = kind};
  // The page fills in its own part of the request, such as host and zone, before a place is looked
  // for.
  describe(request);
  const int made = Plan::add_module(draft, request);
  // A negative index means that no module was made; otherwise it is the new one's place in the
  // draft's modules.
  if (made < 0) return editor.message(refusal(kind));
  reset();
  if (editor.page != "crew") editor.show_interior(true);
  editor.proposal.present_install(draft, "modules", made, Design::module_spec(kind).name);
}

// An empty function means that the card offers nothing. Engine and driver are offered only while
// the design has none, but a power module can be added again and again.
std::function<void()> ModuleForm::quick_install(std::string_view card) {
  const auto installs = [this](ModuleKind kind) { return [this, kind] { insert(kind); }; };
  const Dict& design = editor.design;
  if (card == "power" && count(design, ModuleKind::ENGINE) == 0) return installs(ModuleKind::ENGINE);
  if (card == "electrical") return installs(ModuleKind::POWER_MODULE);
  if (card == "crew" && count(design, ModuleKind::DRIVER) == 0) return installs(ModuleKind::DRIVER);
  return {};
}

void ModuleForm::pick_host(std::string_view prefix, const std::vector<int>& ids) {
  // A remembered station that is gone gives way to the first one left: with host 3 and ids {0, 1},
  // host becomes 0. Without ids it keeps its value.
  if (!ids.empty() && std::ranges::find(ids, host) == ids.end()) host = ids.front();
  editor.kit.station_picker(editor.sections(), {.ids = ids, .chosen = host, .prefix = prefix},
                            [this](int id) { host = id; });
}

void ModuleForm::put_in_bay(Design::ModuleRequest& request) const {
  request.host = host;
  // Host 0 stands for the hull, any other for a turret.
  request.zone = host ? "turret" : "hull";
}

void ModuleForm::pick_gun(std::string_view prefix, const std::vector<int>& ids, std::string_view name) {
  if (!ids.empty() && std::ranges::find(ids, gun) == ids.end()) gun = ids.front();
  OptionPicker& picker = editor.kit.station_picker(
      editor.sections(), {.list = "guns", .ids = ids, .chosen = gun, .prefix = prefix},
      [this](int id) { gun = id; });
  if (!name.empty()) picker.set_name(name);
}

// ---- What is installed

Dict ModuleForm::selected_part() const {
  return editor.selection.part("modules");
}

// Call it after the design has changed; it brings the selected component in line and then reports
// the installation.
void ModuleForm::apply(std::string_view said, std::string_view cue) {
  editor.selection.sync_component();
  editor.installed(said, cue);
}

void ModuleForm::draw_installed() {
  const std::vector<ModuleKind> group = kinds();
  const Dict part = editor.kit.part_list("modules", [&](const Dict& each, int index) {
    const ModuleKind kind = module_kind(each);
    // Parts that belong to other pages get an empty title.
    if (std::ranges::find(group, kind) == group.end()) return std::string();
    return Text::format("%02d %s · %s", index + 1, Design::module_spec(kind).name,
                        station(editor.design, each));
  });
  if (part.empty()) return;

  draw_part(part);
  const ModuleKind kind = module_kind(part);
  // An old hull machine gun can still be placed and removed below, but gets no choice of bay and
  // no copy button.
  if (has_bays(kind) && kind != ModuleKind::HULL_MG) {
    draw_bays(part);
    UI::button(editor.sections(), "复制部件", [this, kind] { duplicate(kind); });
  }
  // The comparison picks the flag: false is 0 for quick building, true is 1 for fine building, so
  // each remembers its own fold.
  editor.kit.fold("位置与角度", places_[editor.build_level > 0], [&] {
    editor.kit.position(part);
    editor.kit.rotation_fields(part);
  });
  editor.kit.remove("移除选中模块");
}

// Bays and names grow in step, as the picker returns only an index. With two turrets a crew member
// has five choices (hull, then inside and ring of each turret), another module three.
void ModuleForm::draw_bays(const Dict& part) {
  struct Bay {
    std::string_view zone;
    int host;
  };
  std::vector<Bay> bays{{"hull", 0}};
  std::vector<std::string> names{"车体舱"};
  for (const int turret : editor.kit.turret_ids(false)) {
    const std::string label = WeaponLayout::label(editor.design, "turrets", turret);
    bays.push_back({"turret", turret});
    names.push_back(label + " · 舱内");
    if (!is_crew(module_kind(part))) continue;
    bays.push_back({"ring", turret});
    names.push_back(label + " · 座圈");
  }
  if (bays.size() == 1) return;
  const std::string zone = part.text("zone", "hull");
  // Host and zone must both match, since inside and ring share one turret id. A part that matches
  // no bay gives -1.
  const auto found = std::ranges::find_if(
      bays, [&](const Bay& bay) { return bay.host == host_of(part) && bay.zone == zone; });
  const int active = found == bays.end() ? -1 : int(found - bays.begin());
  UI::options(editor.sections(), names, active, [this, bays, kind = module_kind(part)](int entry) {
    const Bay& bay = bays[entry];
    // Moving is adding the same kind again in place of the selected part, so the new bay has to
    // pass the same placement as a new module.
    if (Design::add_module(editor.design,
                           {.kind = kind, .zone = bay.zone, .replacing = editor.selected, .host = bay.host}))
      return apply("部件已移到新舱位。");
    // The rebuild sets the picker back to the bay the part really has.
    editor.rebuild_form();  // it stays where it is
    editor.message(refusal(kind));
  });
}

void ModuleForm::duplicate(ModuleKind kind) {
  const int copy = Edit::duplicate_module(editor.design, editor.selected);
  if (copy < 0) {
    return editor.message(kind == ModuleKind::EXTINGUISHER ? "该舱位没有可用安装空间。"
                                                           : "内构已达到部件数量上限。");
  }
  // The copy is selected first, so that apply() works on it and not on the part it came from.
  editor.selection.select(copy);
  apply("已复制部件。");
}

// ---- Extinguishers

void SafetyForm::draw_header() {
  pick_host("安装舱位", editor.kit.turret_ids(true));
  UI::notice(editor.sections(), Text::format("已安装 %d 具。每具在一场战斗中可使用一次。",
                                             count(editor.design, ModuleKind::EXTINGUISHER)));
}

void SafetyForm::draw_part(Dict part) {
  const int variant = Extinguisher::variant(part);
  UI::options(editor.sections(), {"紧凑手提式", "长瓶带软管式"}, variant, [this, part](int next) {
    // Kind, zone and host are carried over from the part, so that only the variant changes.
    const std::string zone = part.text("zone", "hull");
    if (Design::add_module(editor.design, {.kind = ModuleKind::EXTINGUISHER,
                                           .zone = zone,
                                           .replacing = editor.selected,
                                           .host = host_of(part),
                                           .model_variant = next}))
      return apply("已更换灭火器型号。");
    editor.rebuild_form(true);
    editor.message("当前舱位放不下这款灭火器。");
  });
  UI::notice(editor.sections(), Text::format("重量 %.1f kg · 单次使用", Extinguisher::MASSES[variant]));
}

// ---- Batteries

void ElectricalForm::draw_header() {
  pick_host("安装舱位", editor.kit.turret_ids(true));
  const int packs = count(editor.design, ModuleKind::POWER_MODULE);
  // The reserve grows with the number of packs: three give three times the seconds of one.
  UI::notice(editor.sections(),
             Text::format("已装 %d 组 · 满电备用 %.0f 秒\n发动机正常运行时持续供电并为各组缓慢充电。", packs,
                          packs * Design::module_spec(ModuleKind::POWER_MODULE).reserve));
}

void ElectricalForm::draw_part(Dict part) {
  const ModuleSpec& spec = Design::module_spec(module_kind(part));
  // Metres to centimetres: 0.4 becomes 40.
  const Vec3 size = spec.size * 100.0;
  std::string figures = Text::format("%.0f × %.0f × %.0f cm · %.0f kg", size.x, size.y, size.z, spec.mass);
  if (spec.reserve > 0) figures += Text::format(" · 备用 %.0f 秒", spec.reserve);
  UI::notice(editor.sections(), figures);
}

}  // namespace tess
