/*
 * Builds what holds ammunition out of boxes, and draws the rounds themselves as instances of
 * shared unit meshes. A mesh is looked up or lathed once for its kind; the size comes in later
 * through each instance's pose. RoundBatches::show first sets the drawn count of its batches to
 * zero and then adds round after round, so a batch is filled from its start again each time.
 */
#include "vehicle/model/inside/ammo_art.hpp"

#include "engine/render/instance_set.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/model/guns/assets.hpp"
#include "vehicle/weapons/rounds.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::AmmoArt {

using namespace Ammo;

// ---- Fixtures

void clip(Node& parent, const Vec3& round) {
  // Places are shares of the round's size, thicknesses are fixed metres. For a round 0.1 wide and
  // 1.0 long the two strips stand at x = ±0.05 and are 0.68 long, and the bridges cross them at z
  // = ±0.26.
  const MaterialRef steel = Geometry::material(hex_color("555e57"), 0.36);
  for (const double side : {-0.5, 0.5})
    Geometry::box(parent, "Shell clip", {0.018, 0.019, 0.68 * round.z}, round * Vec3(side, -0.44, 0), steel);
  for (const double along : {-0.26, 0.26}) {
    Geometry::box(parent, "Clip bridge", {round.x + 0.024, 0.016, 0.032}, round * Vec3(0, -0.43, along),
                  steel);
  }
}

void rack(Node& parent, const Dict& part) {
  const MaterialRef metal = Geometry::material(hex_color("4f5a53"), 0.27);
  const MaterialRef rail = Geometry::material(hex_color("9b8762"), 0.24);
  // Centres of posts and rails lie a little over a centimetre inside the rack's faces. Each of the
  // four sign pairs below sets one piece along y, one along z and one along x, which makes the
  // twelve edges of the box.
  const Vec3 size = rack_size(part), edge = size / 2.0 - Vec3(0.012, 0.013, 0.014);
  for (const double a : {-1, 1}) {
    for (const double b : {-1, 1}) {
      Geometry::box(parent, "Rack post", {0.02, size.y, 0.023}, edge * Vec3(a, 0, b), metal);
      Geometry::box(parent, "Rack side rail", {0.028, 0.025, size.z}, edge * Vec3(a, b, 0), rail);
      Geometry::box(parent, "Rack retaining rail", {size.x, 0.024, 0.026}, edge * Vec3(0, a, b), rail);
    }
  }
}

// ---- Meshes

namespace {

MeshRef lathed_round(RoundKind kind) {
  // One material serves all lathed rounds, since their colours sit in the vertices.
  static const MaterialRef metal =
      Material::make({.name = "Round", .vertex_colors = true, .metallic = 0.34, .roughness = 0.56});
  const Color brass = hex_color("c09b54"), groove = hex_color("8b6b3f"), band = hex_color("ad824c");
  const auto& row = Arms::round_traits(kind).cartridge;
  const Color paint = hex_color(row.paint);
  const std::array<double, 4>& nose = row.nose;
  // Each station is a radius, a place along z and a colour, from the base at 0.5 to the tip at
  // −0.5. Radius 0 at both ends closes the body. The nose factors scale the radius 0.4, so 1 keeps
  // the full width of the projectile and 0.5 gives 0.2.
  const std::array<Geometry::Station, 14> stations{{{0, 0.5, brass},
                                                    {0.5, 0.5, brass},
                                                    {0.5, 0.477, brass},
                                                    {0.43, 0.452, groove},
                                                    {0.46, 0.42, brass},
                                                    {0.44, -0.03, brass},
                                                    {0.4, -0.1, brass},
                                                    {0.4, -0.12, paint},
                                                    {0.43, -0.14, band},
                                                    {0.4 * nose[0], -0.18, paint},
                                                    {0.4 * nose[1], -0.29, paint},
                                                    {0.4 * nose[2], -0.43, paint},
                                                    {0.4 * nose[3], -0.49, paint.lightened(0.25)},
                                                    {0, -0.5, paint}}};
  return Mesh::make(Geometry::lathe(stations, 10), metal);
}

}  // namespace

MeshRef round_mesh(RoundKind kind) {
  static std::map<RoundKind, MeshRef> known;
  MeshRef& mesh = known[kind];
  const std::string art(Arms::round_traits(kind).art);
  // Art comes first; a kind that names none, or whose mesh comes back empty, gets the lathed body.
  // The reference writes straight into the map, so the choice holds for later calls.
  if (!mesh && !art.empty()) mesh = Assets::mesh("round_" + art);
  if (!mesh) mesh = lathed_round(kind);
  return mesh;
}

MeshRef carousel_piece_mesh(std::optional<RoundKind> projectile) {
  if (!projectile) return Assets::mesh("carousel_charge");
  return Assets::mesh("carousel_projectile_" +
                      std::string(Arms::round_traits(*projectile).cartridge.projectile));
}

// ---- Batches

void RoundBatches::show(double mm, const Magazine& rounds) {
  // Without this a kind that has run out would keep its old rounds in view.
  for (const auto& [piece, batch] : batches_)
    if (batch) batch->instances->set_drawn(0);
  if (!carousel_) {
    for (const StowedRound& round : rounds)
      add(round.kind, {round.basis * scaled(dimensions(mm, round.kind)).basis, round.at});
    return;
  }
  const double deck = loader_size(ModuleKind::CAROUSEL_LOADER, mm).y / 4;
  const Vec3 charge = carousel_piece_size(mm, {});
  for (const StowedRound& round : rounds) {
    const Vec3 size = carousel_piece_size(mm, round.kind);
    add(round.kind, carousel_piece_pose(round, size, charge, deck, false));
    // In a carousel one stowed round makes two instances. Charges of all kinds share the batch
    // under the empty key, while projectiles go by kind.
    add({}, carousel_piece_pose(round, charge, charge, deck, true));
  }
}

void RoundBatches::add(const Piece& piece, const Transform& pose) {
  if (!parent_) return;
  Handle<BatchNode>& batch = batches_[piece];
  if (!batch) {
    const MeshRef mesh = carousel_ ? carousel_piece_mesh(piece) : round_mesh(*piece);
    batch = &parent_->add<BatchNode>(piece ? Arms::key(*piece) : "Charges", InstanceSet::make(mesh));
    batch->instances->set_drawn(0);
  }
  InstanceSet& set = *batch->instances;
  const int index = set.drawn();
  // The set grows by one when full and is not cut back here. After 30 rounds of a kind, a call
  // with 12 rewrites the first 12 poses and leaves 18 undrawn.
  if (index == set.size()) set.resize(index + 1);
  set.set_pose(index, pose);
  set.set_drawn(index + 1);
}

}  // namespace tess::AmmoArt
