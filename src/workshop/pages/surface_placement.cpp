/*
 * Puts an accessory on the vehicle's surface by a tap. start stores the kind and perhaps the index
 * of a part to move; a non-empty kind is what marks the tool as waiting. place turns the tap into
 * a mount spot and clears that state only on success, so a failed tap can be repeated.
 */
#include "workshop/pages/surface_placement.hpp"

#include "vehicle/compiler/mounts.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

void SurfacePlacement::start(const std::string& kind, int moving) {
  kind_ = kind;
  moving_ = moving;
  editor_.look_from_outside();
  editor_.message("点击车体或炮塔表面安装。");
  editor_.rebuild_form();
}

void SurfacePlacement::cancel() {
  kind_.clear();
  moving_ = -1;
}

std::optional<int> SurfacePlacement::place(const Vec2& at) {
  constexpr double REACH = 0.06;  // m that a tap may miss the nearest place
  const ScenePick hit = pick_armor(editor_.space(), at, {});
  if (!hit) {
    editor_.message("请点击可用的车体或炮塔表面。");
    return {};
  }
  const Shared<MountFrames> frames = Plate::frames(editor_.context());
  const std::optional<MountSpot> spot =
      Plate::nearest(*frames, hit.point, {.host = hit.turret, .face = hit.face});
  if (!spot || spot->distance > REACH) {
    editor_.message("此处没有适合的安装面。");
    return {};
  }
  const Array accessories = editor_.design.make_array("accessories");
  int index = moving_;
  // An index of −1 or past the end of the list means a new accessory.
  if (index >= 0 && std::size_t(index) < accessories.size()) {
    Dict part = accessories.dict(std::size_t(index));
    if (Addons::host(part) != hit.turret) part.remove("sight_weapon");  // that gun stands elsewhere
    Addons::seat(part, *spot->frame, spot->point);
  } else {
    if (!editor_.kit.has_room("accessories") || !Mounts::add_accessory(editor_.design, kind_, spot))
      return {};
    // The array shares the design's list, so its size already counts the part just appended.
    index = int(accessories.size()) - 1;
  }
  cancel();
  return index;
}

void SurfacePlacement::copy_selected(const std::string& told) {
  if (!editor_.kit.has_room("accessories")) return;
  const int copy =
      Edit::duplicate_accessory(editor_.design, editor_.selected, *Plate::frames(editor_.context()));
  if (copy < 0) return editor_.message("旁边没有复制的空间。请先移动部件。");
  editor_.selection.select(copy);
  editor_.installed(told, "mount");
}

std::string_view placed_text(const Dict& accessory) {
  // A provisional place is reported before the face is looked at, whichever face it is.
  if (accessory.flag("provisional")) return "已在暂定位置安装配件，请检查是否重叠。";
  const Dict mount = accessory.dict("mount");  // none on a plain roof
  // Without a mount record the face falls back to the roof.
  const auto face = mount.whole("face", Armor::ROOF);
  if (face == Armor::ROOF) return "配件已安装到车顶空位。";
  return face == Armor::REAR || face == Armor::LOWER_REAR ? "配件已安装到车尾装甲空位。"
                                                          : "配件已安装到附近装甲空位。";
}

}  // namespace tess
