// Reactive tiles that are put down with a tap.

#include "engine/core/text.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/aids.hpp"
#include "workshop/pages/reactive/reactive_form.hpp"

namespace tess {

namespace {

// How far the middle of a tile lies off what it stands free before.
double off_surface(const Dict& tile) {
  // Half the thickness, turned from millimetres into metres, plus the clearance: 60 mm gives 0.03
  // + 0.005 = 0.035 m.
  constexpr double CLEARANCE = 0.005;  // m
  return tile.real("thickness") * 0.0005 + CLEARANCE;
}

// Upright on a face that looks that way.
Basis facing_out(const Vec3& normal) {
  // On a nearly level face UP runs almost along the normal and their cross product is close to
  // zero, so RIGHT stands in.
  const Vec3 up = std::abs(normal.y) > 0.94 ? RIGHT : UP;
  const Vec3 across = normalized(cross(up, normal));
  return {across, cross(normal, across), normal};
}

// In the air: before the host, in the plane that faces the player.
Transform in_the_air(const Sightline& line, const Basis& camera, const Vec3& middle) {
  const Vec3& toward = camera[2];
  const double speed = dot(line.direction, toward);
  // Solves for where the line crosses the plane through middle. A line almost parallel to the
  // plane gets -1, and a crossing behind the start is negative as well; both put the tile at
  // middle itself.
  const double along = std::abs(speed) < 1e-6 ? -1 : dot(middle - line.origin, toward) / speed;
  return {camera, along > 0 ? line.origin + line.direction * along : middle};
}

}  // namespace

void ReactiveForm::start_placing(std::string_view said) {
  placing_ = true;
  editor.look_from_outside();
  editor.selection.refresh();
  editor.message(said);
  refresh();
}

void ReactiveForm::move_tile(const Dict& tile) {
  const ERA::Layout arrangement = ERA::layout(tile);
  reset();
  mode = arrangement == ERA::Layout::SINGLE       ? Mode::SINGLE
         : arrangement == ERA::Layout::CHEVRON    ? Mode::CHEVRON_SMART
         : arrangement == ERA::Layout::QUAD       ? Mode::QUAD
         : arrangement == ERA::Layout::SIDE_PANEL ? Mode::SIDE_PANEL
                                                  : Mode::SIDE_PACK;
  model = int(tile.whole("era"));
  // After reset(), which clears it. new_tile() looks the tile up by this id at the next tap, and
  // accept() then writes to it instead of adding one.
  moving_ = id_of(tile);
  editor.rebuild_form();
  if (chevrons()) return chevrons_.start();
  start_placing("点选车身、武器或空处安装，安装后可用三轴调整。");
}

void ReactiveForm::repeat_tile(const Dict& tile) {
  reset();
  series_.start(id_of(tile));
  editor.rebuild_form(true);
  editor.selection.refresh();
  editor.message("连续复制预览 · 确认后可单独编辑各模块。");
}

// ---- Taps

bool ReactiveForm::tap(const Vec2& at) {
  // An open series swallows the tap, so that nothing is put down or selected beneath its preview.
  if (series_.open()) return true;
  return placing_ && place(at);
}

// The stored tile that is moved, or a new one.
Dict ReactiveForm::new_tile() {
  const Dict stored = moving_ > 0 ? WeaponLayout::find(editor.design.array("armor"), moving_) : Dict();
  // A copy, so that the stored tile stays unchanged until accept() merges the result. If the tile
  // is gone from the design, moving_ falls back to 0 and a new one is made.
  if (!stored.empty()) return stored.copy();
  moving_ = 0;
  return ERA::new_part(model, layout(), square_);
}

bool ReactiveForm::place(const Vec2& at) {
  const WorkshopSpace& space = editor.space();
  const double far = space.camera.lens.far;
  const Sightline seen = space.camera.ray(at);
  const Transform inside = space.model()->body().world().rigid_inverse();
  // The frames lie in the space of the vehicle's body, so the line is brought there too. The
  // untransformed one is kept for reactive_anchor().
  const Sightline line{inside * seen.origin, inside.direction(seen.direction)};
  const Shared<MountFrames> frames = ReactiveMounts::frames(editor.context());
  const bool areas = mode == Mode::FILL || mode == Mode::CORNER;
  const std::optional<MountSpot> hit =
      ReactiveMounts::cast(*frames, line.origin, line.direction, far, {.underside = !areas});
  if (areas) {
    fill_.tap(hit);
    return true;
  }

  const Dict tile = new_tile();
  const double off = off_surface(tile);
  // Stays null for a tile that stands free; accept() words its message by it.
  const MountFrame* seat = nullptr;
  // Asked first, but given the distance of the armour hit as its limit, so that something behind
  // the armour does not win over it.
  if (const std::optional<ReactiveAnchor> anchor = reactive_anchor(space, seen, hit ? hit->distance : far)) {
    const Transform pose{facing_out(anchor->normal), anchor->point + anchor->normal * off};
    ReactiveMounts::position_free(tile, anchor->host, pose, anchor->gun);
  } else if (hit && mode == Mode::CHEVRON_FREE) {
    // Takes the face's directions but does not snap, so the chevron stays free to move.
    const Basis& axes = hit->frame->basis;
    ReactiveMounts::position_free(tile, hit->frame->host, {axes, hit->point + axes[2] * off});
  } else if (hit) {
    seat = hit->frame;
    ReactiveMounts::snap(tile, *seat, hit->point, *frames);
  } else if (mode == Mode::CHEVRON_SMART) {
    editor.message("这里没有可吸附的表面。可在独立〈型安装中点选空处。");
    return true;
  } else {
    // A host that is no longer in the design gives way to the hull, 0.
    const int carrier = WeaponLayout::turret(editor.design, host).empty() ? 0 : host;
    const Vec3 middle = WeaponLayout::host_pose(editor.context(), carrier).origin + UP * 0.7;
    const Basis camera = inside.basis * space.camera.world().basis;
    ReactiveMounts::position_free(tile, carrier, in_the_air(line, camera, middle));
  }
  // A chevron is only staged and waits for its button; other tiles go straight into the design.
  if (chevrons())
    chevrons_.stage(tile);
  else
    accept(tile, seat);
  return true;
}

// ---- Into the design

void ReactiveForm::accept(const Dict& tile, const MountFrame* seat, bool again) {
  const std::string name =
      ERA::layout(tile) == ERA::Layout::CHEVRON ? ERA::chevron_for(int(tile.whole("era")))->title : "爆反";
  std::string said = name + "已自由安装";
  if (seat) {
    said = Text::format("%s已吸附 · 承载装甲 %.1f mm%s", name, seat->armor_mm,
                        seat->armor_mm < ERA::MIN_BACKING_MM ? " · 触发时有自损风险" : "");
  }
  if (again) said += "。点选下一处继续。";

  const Array armor = editor.design.make_array("armor");
  // Index of the tile being moved, or -1 for a new one: the loop does not run while moving_ is 0.
  int place = -1;
  for (std::size_t i = 0; i < armor.size() && moving_ > 0; ++i)
    if (id_of(armor.dict(i)) == moving_) place = int(i);
  if (place >= 0) {
    // Merged in place, so the tile keeps its position in the list and needs no extra room.
    armor.dict(std::size_t(place)).merge(tile);
  } else {
    if (!editor.kit.has_room("armor")) return;
    place = int(armor.size());
    WeaponLayout::insert(editor.design, "armor", tile.copy());
  }
  editor.selection.select(place);
  editor.selection.sync_component();
  reset();
  // After reset(), which would switch placing off again. moving_ is 0 by now, so the next tap puts
  // down a new tile.
  placing_ = again;
  editor.installed(said, "mount");
}

}  // namespace tess
