/*
 * Lists the reactive tiles on the vehicle and lets the selected one be resized, shifted, turned,
 * copied or removed. draw() builds the fields for the tile picked in the list, and refresh() fills
 * the notice above them with what armour lies behind it. Moving and repeating are handed to the
 * form, while duplicate() finds a place for the copy itself and passes the result to the form's
 * accept(). Whether a tile is a single one and whether it is mounted freely decide which fields it
 * gets and how its copy is seated.
 */
#include "workshop/pages/reactive/installed_tiles.hpp"

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/reactive/reactive_form.hpp"
#include "workshop/planning/reactive_layout.hpp"

namespace tess {

// The armour list holds other parts too, so the selected one may not be a tile. Callers get an
// empty Dict then.
Dict InstalledTiles::selected() const {
  const Dict tile = editor_.selection.part("armor");
  return tile.has("era") ? tile : Dict();
}

// ---- The page

void InstalledTiles::draw() {
  const Records parts = records(editor_.design, "armor");
  // Without tiles the whole section is left out, so there is no notice for refresh() to fill.
  if (std::ranges::none_of(parts, [](const Dict& part) { return part.has("era"); })) return;
  UI::line(editor_.sections());
  draw_tile(editor_.kit.part_list(
      "armor", [](const Dict& part, int) { return part.has("era") ? ERA::label(part) : std::string(); }));
}

void InstalledTiles::draw_tile(const Dict& tile) {
  Column& page = editor_.sections();
  backing_ = &UI::notice(page, "", hex_color("e6ae6a"));
  Row& row = UI::row(page);
  UI::button(row, "重新吸附", [this, tile] { form_.move_tile(tile); }).expand();
  UI::button(row, "复制", [this, tile] { duplicate(tile); }).expand();
  const ERA::Layout layout = ERA::layout(tile);
  const bool single = layout == ERA::Layout::SINGLE;
  if (single) UI::button(page, "连续复制", [this, tile] { form_.repeat_tile(tile); });

  // Size fields are for tiles with a skin other than 0 or whose entry in MODELS names a model. The
  // layout changes only their titles; the limits are the same.
  if (ERA::skin(tile) != 0 || !ERA::MODELS[tile.whole("era")].model.empty()) {
    const bool side = layout == ERA::Layout::SIDE_PANEL || layout == ERA::Layout::SIDE_PACK;
    const auto [low, high] = std::pair(ERA::SIDE_SIZE_MIN, ERA::SIDE_SIZE_MAX);
    const FieldSpec sizes[]{{"width",
                             single ? "模块宽度"
                             : side ? "覆盖长度"
                                    : "组合宽度",
                             low.x, high.x, 0.01, " m"},
                            {"height",
                             single ? "模块高度"
                             : side ? "板面高度"
                                    : "组合高度",
                             low.y, high.y, 0.01, " m"}};
    editor_.kit.fields(tile, sizes, true);
  }
  // The gap is measured from a carrying surface, which a free tile doesn't have. Single tiles
  // don't get the slider either.
  if (!single && !tile.dict("mount").flag("free")) draw_stand_off(tile);
  editor_.kit.rotation_fields(tile);
  editor_.kit.position(tile);
  editor_.kit.remove("拆除选中爆反");
}

void InstalledTiles::draw_stand_off(Dict tile) {
  editor_.kit.slider({.title = "离承载面距离",
                      .value = tile.dict("mount").real("gap"),
                      .low = -0.12,
                      .high = 0.6,
                      .unit = " m",
                      .apply = [this, tile](double value) mutable {
                        // The gap has to be set first, as the pose is worked out from the mount.
                        // Its origin is then written back, or the tile's stored position would
                        // still be that of the old gap.
                        tile.dict("mount").set("gap", value);
                        const Shared<MountFrames> frames = ReactiveMounts::frames(editor_.context());
                        tile.set("p", numbers(Plate::pose(tile, *frames).origin));
                        editor_.selection.sync_component();
                      }});
}

void InstalledTiles::refresh() {
  const Dict tile = selected();
  if (!backing_ || tile.empty()) return;
  const Shared<MountFrames> frames = ReactiveMounts::frames(editor_.context());
  const MountFrame* seat = Plate::frame_for(*frames, tile.dict("mount"));
  std::string text = "自由安装 · 可继续微调或重新吸附";
  // A free tile, or one whose seat is gone, keeps the text above. seat may be null, so that is
  // tested first.
  if (seat && seat->present) {
    text = Text::format("承载装甲 %.1f mm · 自损阈值 25 mm%s", seat->armor_mm,
                        seat->armor_mm < ERA::MIN_BACKING_MM ? "\n警告 · 触发时可能损伤自身装甲及内部组件。"
                                                             : " · 当前无薄板自损风险");
  }
  // The tile is itself in the armour list, so its own id goes along with it.
  if (ERA::layout(tile) == ERA::Layout::CHEVRON &&
      ReactiveLayout::chevron_overlap(tile, editor_.design.array("armor"), *frames, id_of(tile)))
    text += "\n可能与相邻装甲重叠。";
  backing_->set_text(text);
}

// ---- A copy beside it

void InstalledTiles::duplicate(const Dict& tile) {
  constexpr double BETWEEN = 0.026;  // m
  const Shared<MountFrames> frames = ReactiveMounts::frames(editor_.context());
  const Dict mount = tile.dict("mount");
  const MountFrame* seat = Plate::frame_for(*frames, mount);
  // A seat that is no longer present counts as none, which leaves one pointer to test below.
  if (seat && !seat->present) seat = nullptr;
  const bool single = ERA::layout(tile) == ERA::Layout::SINGLE;
  Transform pose = Plate::pose(tile, *frames);
  // A tile 0.5 m wide puts its copy 0.526 m along its own x axis.
  pose.origin += pose.basis[0] * (tile.real("width") + BETWEEN);

  std::optional<MountSpot> spot;
  // Free tiles, and groups without a seat, skip the search. spot stays empty and the copy is
  // placed freely.
  if (!mount.flag("free") && (single || seat)) {
    // The ray starts above the foot and ends below it: a single tile is searched from 0.06 m above
    // to 0.24 m below, a group from 0.13 m above to 0.13 m below.
    const double above = single ? 0.06 : 0.13, reach = single ? 0.3 : 0.26;  // m
    const Vec3 normal = single ? pose.basis[2] : seat->basis[2];
    // A group may stand off from its seat, so its ray starts from the seat's plane and not from
    // the tile itself.
    const Vec3 foot = single ? pose.origin : Plane{normal, seat->plane_z}.project(pose.origin);
    spot = ReactiveMounts::cast(*frames, foot + normal * above, -normal, reach,
                                {.normal = normal, .host = host_of(mount), .underside = true});
  }
  Dict copy = tile.copy();
  // The pair belongs to the original; the copy must not be tied to the same counterpart.
  copy.remove("pair");
  if (!spot) {
    ReactiveMounts::position_free(copy, host_of(mount), pose, int(mount.whole("gun_id")));
  } else if (single) {
    ReactiveMounts::snap(copy, *spot->frame, spot->point, *frames);
  } else {
    // Attaching gives the copy its new seat. The angles and the shifted origin are put back
    // afterwards, so that the group keeps the original's attitude.
    Plate::attach(copy, *spot->frame, spot->point, false);
    set_angles(copy, pose.basis);
    Plate::move(copy, *frames, pose.origin);
  }
  form_.reset();  // a tile that was about to be moved stays where it is
  // A null frame tells of a copy without a surface under it.
  form_.accept(copy, spot ? spot->frame : nullptr);
}

}  // namespace tess
