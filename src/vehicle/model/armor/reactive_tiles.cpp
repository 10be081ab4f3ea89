/*
 * Places reactive tiles on a vehicle and keeps track of them in battle. add() runs once per part:
 * in the workshop it makes a node for each tile, in battle it registers tiles with the armour and
 * sorts them into groups. draw() turns each group into two batches; without it the lists are still
 * kept, so spend() and lose_carrier() work without pictures. A key's index in a group's list is
 * also its slot in the batch, and every change has to keep the two in step.
 */
#include "vehicle/model/armor/reactive_tiles.hpp"

#include "engine/render/instance_set.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/armor/reactive_art.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

enum List { READY, SPENT };

// In the workshop: how many tiles of a kind the model that is being built has.
struct WorkshopRows {
  // Only compared, never followed. When another ReactiveTiles begins to add, the rows start again
  // at 0.
  const void* whose = nullptr;
  std::map<std::array<int, 4>, int> rows;
};

// Workshop and battle both pass this name to ShellLight. Host 2, model 1, cover 0 and gun 7 give
// tiles:2:1:0:7.
std::string name_of(const std::array<int, 4>& alike) {
  std::string name = "tiles";
  for (const int number : alike) name += ":" + std::to_string(number);
  return name;
}

// What the tiles of a part have in common: who carries them, and what stands behind them.
ReactiveTile common_of(const Dict& part, const MountFrame* seat, const Transform& stands) {
  ReactiveTile tile;
  tile.label = ERA::label(part);
  tile.model = int(part.whole("era"));
  tile.skin = ERA::skin(part);
  tile.host = mount_host(part);
  tile.seat_normal = stands.basis[2];
  if (!seat) return tile;
  tile.seat_normal = seat->local_normal;
  tile.backing_mm = seat->armor_mm;
  // The carrier takes the tile along when it is lost, while the backing is what stands behind it.
  // A support is both, except that `shell_backing` makes the shell the backing and leaves the
  // carrier. Without a support only the shell is named.
  if (seat->support_id > 0) tile.carrier = tile.backing = seat->carrier_key;
  if (seat->support_id <= 0 || seat->shell_backing) tile.backing = "shell:";
  return tile;
}

}  // namespace

Node3D& ReactiveTiles::add(const ModelParts& parts, const Dict& part, std::deque<WeaponStation>& weapons,
                           const MaterialRef& coat) {
  body_ = &parts.body;
  armor_ = &parts.armor;
  const DesignContext& context = parts.body.context();
  const int host = mount_host(part);
  int gun = int(part.dict("mount").whole("gun_id"));
  Node3D* parent = &parts.body.outside(host);
  const auto carrier = std::ranges::find(weapons, gun, &WeaponStation::id);
  // A gun counts only if it exists and sits on the same host. Otherwise its number becomes 0, and
  // the tiles are grouped with those on the host itself.
  if (gun != 0 && carrier != weapons.end() && carrier->frame().host == host)
    parent = carrier->slide ? carrier->slide.get() : carrier->frame().outer.barrel;
  else
    gun = 0;

  // Held until add() ends, because `seat` points to one of these frames.
  const Shared<MountFrames> frames = ReactiveMounts::frames(context);
  const MountFrame* seat = part.has("mount") ? Plate::frame_for(*frames, part.dict("mount")) : nullptr;
  if (seat && !seat->present) seat = nullptr;
  // Goes from the body's space into the parent's, so that the tiles move along with their host or
  // gun.
  const Transform stands = parent->relative_to(parts.body).inverse() *
                           Plate::pose(part, seat ? std::span(seat, 1) : std::span<const MountFrame>());
  Node3D& root = parent->add<Node3D>("Reactive armor " + std::to_string(id_of(part)));
  root.set_pose(stands);

  ReactiveTile tile = common_of(part, seat, stands);
  const std::vector<Transform> cells = ERA::cell_poses(part);
  const Alike alike{host, tile.model, tile.skin, gun};
  // Workshop tiles are neither registered with the armour nor given a place, so spend() and
  // lose_carrier() do not reach them.
  if (!parts.solid) {
    WorkshopRows& known = context.notes<WorkshopRows>();
    // Rows count on from part to part, so that each tile of a kind gets its own.
    if (known.whose != this) known = {this, {}};
    for (const Transform& cell : cells) {
      MeshNode& shown = ReactiveArt::draw(root, {.model = tile.model, .skin = tile.skin}, cell, coat);
      displays_.push_back({.source = shown, .host = host, .gun = gun});
      ShellLight::share(context, shown, name_of(alike), known.rows[alike]++);
    }
    return root;
  }

  // Parts of one group agree in host and gun, hence in parent. The paint is that of the part added
  // last.
  Group& group = groups_[alike];
  group.parent = parent;
  group.paint = ReactiveArt::finish(coat, tile.skin);
  const ReactiveArt::TraceGeometry& form = ReactiveArt::trace_geometry(tile.model, tile.skin);
  tile.points = form.points;
  tile.normals = form.normals;
  tile.parent = parent;
  tile.on_gun = gun != 0;
  const std::string label = tile.label;
  for (int i = 0; i < std::ssize(cells); ++i) {
    // A single tile has index -1, others count from 0, while labels count from 1. The label is
    // made from the saved text each time because `tile` is reused.
    tile.key = {PartKind::ERA, id_of(part), ERA::layout(part) == ERA::Layout::SINGLE ? -1 : i};
    if (cells.size() > 1) tile.label = label + " · 第" + std::to_string(i + 1) + "块";
    // In the parent's space rather than the root's, since the batch will hang on the parent.
    tile.pose = stands * cells[i];
    tile.bounds = transformed(form.bounds, tile.pose);
    // The size before the key is added is the key's own index, which is the row that draw() gives
    // it. After a part of four tiles, the next one of its group starts at row 4.
    places_[tile.key] = {alike, int(group.tiles[READY].size())};
    group.tiles[READY].push_back(tile.key);
    parts.armor.add_tile(tile);
  }
  return root;
}

// Call it before any tile is spent or lost: slots are numbered by the ready list, and that has to
// match the rows given out in add().
void ReactiveTiles::draw() {
  for (auto& [alike, group] : groups_) {
    std::vector<Transform> poses;
    for (const PartKey& key : group.tiles[READY]) poses.push_back(armor_->tile(key)->pose);
    // Both batches get room for every tile, because any of them may go off.
    for (const List list : {READY, SPENT}) {
      BatchNode& batch = ReactiveArt::batch(
          *group.parent, {.model = alike[1], .skin = alike[2], .spent = list == SPENT}, poses, group.paint);
      group.batches[list] = batch;
      ShellLight::share(body_->context(), batch, name_of(alike));
      displays_.push_back({.source = batch, .host = alike[0], .gun = alike[3], .spent = list == SPENT});
    }
    group.batches[SPENT]->instances->set_drawn(0);
  }
}

// ---- Going off

// The last one takes its place, so that all that are left come first.
void ReactiveTiles::take(const PartKey& key, int list) {
  Group& group = groups_.at(places_.at(key).group);
  std::vector<PartKey>& tiles = group.tiles[list];
  const auto slot = std::ranges::find(tiles, key);
  if (slot == tiles.end()) return;
  *slot = tiles.back();
  // Taking B from A, B, C, D leaves A, D, C. The list already holds the moved key here, so that
  // tile's row goes with its pose and light. If the last one is taken, it is copied onto itself
  // and only the count drops.
  if (const Handle<BatchNode>& batch = group.batches[list]) {
    const int to = int(slot - tiles.begin()), last = int(tiles.size()) - 1;
    InstanceSet& drawn = *batch->instances;
    ReactiveArt::set_batch_cell(drawn, to, drawn.pose(last), places_.at(*slot).row);
    drawn.set_color(to, drawn.color(last));
    drawn.set_drawn(last);
  }
  tiles.pop_back();
}

void ReactiveTiles::spend(const PartKey& key) {
  ReactiveTile* tile = armor_ ? armor_->tile(key) : nullptr;
  // A tile goes off once; unknown keys and tiles already spent or lost are left alone.
  if (!tile || tile->stage != ReactiveTile::Stage::READY) return;
  tile->stage = ReactiveTile::Stage::SPENT;
  const Place& place = places_.at(key);
  Group& group = groups_.at(place.group);
  std::vector<PartKey>& ready = group.tiles[READY];
  const int slot = int(std::ranges::find(ready, key) - ready.begin());
  // Read before take(), which may write another tile's light into this slot.
  const Color light = group.batches[READY] ? group.batches[READY]->instances->color(slot) : Color();
  take(key, READY);
  std::vector<PartKey>& spent = group.tiles[SPENT];
  spent.push_back(key);
  if (!group.batches[SPENT]) return;
  InstanceSet& drawn = *group.batches[SPENT]->instances;
  const int last = int(spent.size()) - 1;
  ReactiveArt::set_batch_cell(drawn, last, tile->pose, place.row);
  drawn.set_color(last, light);
  drawn.set_drawn(last + 1);
}

void ReactiveTiles::lose_carrier(std::string_view armor) {
  if (!armor_) return;
  for (ReactiveTile& tile : armor_->tiles()) {
    if (tile.carrier != armor || tile.stage == ReactiveTile::Stage::LOST) continue;
    // The stage still tells which list holds the tile, so it changes only afterwards.
    take(tile.key, tile.stage == ReactiveTile::Stage::READY ? READY : SPENT);
    tile.stage = ReactiveTile::Stage::LOST;
  }
}

// ---- Cut away

void ReactiveTiles::show_inside(bool shown, CutawayView view) {
  static const MaterialRef PAINT = Material::make({.albedo = hex_color("792a2f"),
                                                   .metallic = 0.12,
                                                   .roughness = 0.79,
                                                   .emission = hex_color("591d26"),
                                                   .emission_strength = 0.36});
  for (Display& display : displays_) {
    if (!display.source) continue;
    display.source->set_visible(!shown);
    const bool wanted = shown && !display.spent && shows(view, display.host);
    // Twins are made when first wanted and then only shown or hidden. The twin of a batch shares
    // its instances, so a tile that goes off disappears from both.
    if (wanted && !display.twin) {
      std::unique_ptr<Drawable> twin;
      if (const auto* batch = dynamic_cast<const BatchNode*>(display.source.get()))
        twin = std::make_unique<BatchNode>(batch->instances, PAINT);
      else
        twin = std::make_unique<MeshNode>(static_cast<const MeshNode&>(*display.source).mesh, PAINT);
      twin->set_name("ERA internal view");
      twin->shadow = Casting::OFF;
      // The frames inside turn with those outside, which are hidden.
      const GunFrame* gun = body_->gun(display.gun);
      const Node3D& outside = gun ? *gun->outer.barrel : body_->outside(display.host);
      // Measured against the outer frame and used under the matching inner one, so the twin lies
      // where its source does.
      twin->set_pose(display.source->relative_to(outside));
      display.twin = (gun ? *gun->inner.barrel : body_->inside(display.host)).add(std::move(twin));
    }
    // Also hides twins that were made earlier for another view.
    if (display.twin) display.twin->set_visible(wanted);
  }
}

}  // namespace tess
