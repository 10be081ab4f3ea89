/*
 * Carries out the station actions that the turret, gun and drive pages share: copying, moving a
 * gun and fitting a drive. Each changes the design first, then syncs or selects, and reports last.
 * Planning calls answer a negative index when they fail, and then only a message follows.
 */
#include "workshop/pages/weapon_stations.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/suggestions.hpp"

namespace tess {

// A host that no longer exists gives way to the last in the list, which must not be empty.
int next_host(const Workshop& editor, int chosen) {
  const std::vector<int> hosts = editor.kit.turret_ids(true);
  return std::ranges::find(hosts, chosen) == hosts.end() ? hosts.back() : chosen;
}

void copy_station(Workshop& editor, std::string_view list) {
  const int copy = Edit::duplicate_station(editor.design, list, editor.selected);
  if (copy < 0) return editor.message("复制后会超出部件安装上限。");
  editor.selection.select(copy);
  editor.selection.sync_component();
  editor.installed("已复制，关联部件使用独立炮位。");
}

void move_gun_to(Workshop& editor, const Dict& gun, int host) {
  Dict moved = gun;
  moved.set("turret_id", host);
  // On a new host the gun can no longer share another's elevation.
  moved.set("elevation_link", 0);
  if (is_machine_gun(gun)) Mounts::place_machine_gun(editor.design, moved);
  // Runs once the record names the new host, so that what serves the gun goes there.
  Edit::follow_gun(editor.design, moved);
  editor.selection.sync_component();
  editor.installed("火炮已移到新安装座。");
}

void install_drive(Workshop& editor, ModuleKind kind, int station) {
  Design::ModuleRequest request{.kind = kind};
  (is_elevation(kind) ? request.gun_id : request.host) = station;
  const int made = Plan::add_module(editor.design, request);
  if (made < 0) return editor.message("该炮位已有机构，或部件安装数已满。");
  // With mirroring on, the twin is made before the result is reported.
  if (editor.mirror_enabled) Edit::sync_part(editor.design, "modules", made);
  tell_seated(editor, made, "机构已吸附到对应炮座。");
}

void tell_seated(Workshop& editor, int module, std::string_view said) {
  editor.installed(said, "snap");
  // A drive without enough room stays installed; the message only names what is in the way.
  const std::string problem = Plan::place_problem(editor.context(), module);
  if (!problem.empty()) editor.message("已安装，但没有容得下它的空位 · " + problem);
}

void open_drive(Workshop& editor, int module) {
  editor.navigation.select_page("equipment");
  // Set after the page switch and before the rebuild, so the form is drawn for this drive.
  editor.selected = module;
  editor.rebuild_form(true);
  editor.refresh_preview();
}

void draw_drive(Workshop& editor, ModuleKind hand, ModuleKind electric, int station,
                std::string_view install_hand, std::string_view install_electric) {
  Column& page = editor.sections();
  // The name on the button comes from the drive found, not from `hand`.
  const int module = WeaponLayout::drive_index(editor.design, hand, station);
  if (module >= 0) {
    const Dict drive = editor.design.array("modules").dict(std::size_t(module));
    UI::button(page, Text::format("调节%s", Design::module_spec(module_kind(drive)).name),
               [&editor, module] { open_drive(editor, module); });
    return;
  }
  UI::button(page, install_hand, [&editor, hand, station] { install_drive(editor, hand, station); });
  UI::button(page, install_electric,
             [&editor, electric, station] { install_drive(editor, electric, station); });
}

}  // namespace tess
