/*
 * Shows planned tiles as flat-coloured, translucent shapes on the vehicle's body. layer() swaps
 * the last preview's node for a new one, found again by its fixed name, and draw() fills it with a
 * single batch for all tiles.
 */
#include "workshop/pages/reactive/tile_ghosts.hpp"

#include "vehicle/model/armor/reactive_art.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::TileGhosts {

namespace {

constexpr std::string_view NAME = "Reactive armor preview";

}  // namespace

void clear(WorkshopSpace& space) {
  if (!space.model()) return;
  if (Node3D* last = space.model()->body().find<Node3D>(NAME)) last->free();
}

Node3D& layer(WorkshopSpace& space) {
  clear(space);
  // A model has to be present here, whereas clear() simply returns without one.
  return overlay(space.model()->body(), NAME);
}

void draw(Node3D& layer, std::span<const Dict> tiles, std::span<const MountFrame> frames,
          std::string_view color) {
  if (tiles.empty()) return;
  std::vector<Transform> boxes;
  for (const Dict& tile : tiles) {
    const Transform pose = Plate::pose(tile, frames);
    // A tile can consist of several cells, whose poses are relative to the tile, so the tile's own
    // pose goes on the left.
    for (const Transform& cell : ERA::cell_poses(tile)) boxes.push_back(pose * cell);
  }
  const MaterialRef ghost = Material::make({.name = "Planned tiles",
                                            .albedo = hex_color(color),
                                            .unshaded = true,
                                            .mixing = Material::Mixing::ALPHA});
  const ReactiveArt::Look look{.model = int(tiles[0].whole("era")), .skin = ERA::skin(tiles[0])};
  ReactiveArt::batch(layer, look, boxes, ghost).shadow = Casting::OFF;
}

}  // namespace tess::TileGhosts
