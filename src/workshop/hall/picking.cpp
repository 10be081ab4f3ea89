/*
 * Answers what lies under a screen point by sending the camera's line through it and keeping the
 * nearest hit. Structural armour is met as computed panels, everything else as the triangles of
 * visible nodes, and small parts by their boxes as well. A Finder collects the hits: each accepted
 * one shortens the reach of later tests, so the order of offers sets how much work is left, and on
 * equal distances the earlier offer stays. Meshes are met in world measure, while points and
 * normals are handed out in vehicle space. The list of pickable parts serves both picking and the
 * boxes that an analysis asks for.
 */
#include "workshop/hall/picking.hpp"

#include "engine/render/instance_set.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/armor/structural_armor.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {

namespace {

// An infinite distance stands for a miss, so a miss loses against any real hit without being
// checked for.
struct MeshHit {
  double distance = INF;  // m, along the line
  Vec3 normal{0.0};       // in the world
};

// Takes the line into the mesh's space instead of moving all corners into the world. The direction
// is not normalized there, so distances found in meshes of different scale can still be compared.
void meet(const Mesh& mesh, const Transform& stands, const Sightline& line, MeshHit& nearest) {
  const Transform inward = stands.inverse();
  const Vec3 from = inward * line.origin, way = inward.direction(line.direction);
  // While nothing has been met the nearest distance may be infinite, and the end point for the box
  // test must be finite.
  const double reach = std::min(nearest.distance, 1000.0);
  // A flat mesh has a box without thickness; growing it slightly gives the test something to
  // enter.
  if (!mesh.bounds().grown(1e-4).entry(from, from + way * reach)) return;
  for (int i = 0; i < mesh.size(); ++i) {
    const MeshSurface& surface = mesh.surface(i);
    if (surface.kind != MeshSurface::Kind::TRIANGLES) continue;
    // Three corners make a triangle, and one or two left over are passed by. Adding to k, not
    // subtracting from the count, keeps an empty surface from wrapping around below zero.
    for (std::size_t k = 0; k + 2 < surface.corner_count(); k += 3) {
      const Vec3 &a = surface.positions[surface.corner(k)], &b = surface.positions[surface.corner(k + 1)],
                 &c = surface.positions[surface.corner(k + 2)];
      const std::optional<double> distance = ray_triangle(from, way, a, b, c);
      // The order of this cross product lets the normal point to the side from which the corners
      // run clockwise: (0,0,0), (1,0,0), (0,1,0) give −z.
      if (distance && *distance < nearest.distance)
        nearest = {*distance, stands.normal(normalized(cross(c - a, b - a)))};
    }
  }
}

// The nearest surface that is seen of a node, but for what stands on gun mounts below it.
MeshHit meet(const Node3D& node, const Sightline& line, double reach) {
  // The search starts at the reach, so only nearer surfaces replace it. If it is still there at
  // the end, nothing was hit, and the result becomes a miss.
  MeshHit nearest{.distance = reach};
  for_each_seen(node, [&](const Drawable& drawn) {
    const Mesh* mesh = drawn.shown_mesh();
    if (!mesh) return;
    // All instances of a batch share one mesh but have their own poses, so the mesh is tested once
    // for each that is drawn.
    if (const auto* batch = dynamic_cast<const BatchNode*>(&drawn))
      for (int i = 0; i < batch->instances->drawn(); ++i)
        meet(*mesh, drawn.world() * batch->instances->pose(i), line, nearest);
    else
      meet(*mesh, drawn.world(), line, nearest);
  });
  return nearest.distance < reach ? nearest : MeshHit{};
}

// Small things are met by their boxes: fingers are large.
constexpr double SMALL = 0.4;  // m

// Tries the box first, which is cheap, and the triangles only if the line enters it. The reach
// must be finite, as the box is tested against a stretch of that length.
MeshHit meet_part(const Node3D& node, const Sightline& line, double reach) {
  const Box box = seen_bounds(node);
  if (!box.has_volume()) return {};
  const Transform& stands = node.world();
  const Transform inward = stands.inverse();
  const Vec3 from = inward * line.origin, way = inward.direction(line.direction);
  const std::optional<double> entry = box.entry(from, from + way * reach);
  if (!entry) return {};
  const MeshHit exact = meet(node, line, reach);
  // A large part that is missed stays missed; a small one counts by its box. The diagonal decides:
  // 0.2 × 0.2 × 0.2 m gives 0.35 and is small, 0.3 × 0.2 × 0.2 m gives 0.41 and is not.
  if (exact.distance < INF || length(box.size()) > SMALL) return exact;
  // The entry is a share of the stretch: 0.25 with a reach of 8 m means 2 m. A box hit has no
  // surface of its own, so its normal looks back along the line.
  return {*entry * reach, -line.direction};
}

// Holds the line and the best hit so far. The constructor reads the vehicle's body, so callers
// check for a model first.
class Finder {
 public:
  Finder(const WorkshopSpace& space, const Vec2& at)
      : line(space.camera.ray(at)), inward_(space.model()->body().world().inverse()) {}

  void offer(const MeshHit& hit, ScenePick found) {
    // Misses fall out here too, since infinity is not below infinity.
    if (hit.distance >= best.distance) return;
    found.distance = hit.distance;
    found.point = inward_ * (line.origin + line.direction * hit.distance);
    found.normal = normalized(inward_.direction(hit.normal));
    best = std::move(found);
  }

  const Sightline line;
  ScenePick best;
  // Finite even before the first hit, as meet_part() needs it.
  double reach() const { return std::min(best.distance, 76.0); }

 private:
  Transform inward_;
};

template <class Wanted>
void find_add_on(const WorkshopSpace& space, Finder& finder, Wanted wanted) {
  // Nodes and the design's `armor` belong together by index. The loop ends with the shorter list,
  // and places without a node are skipped without shifting the others.
  const std::vector<Handle<Node3D>>& nodes = space.model()->add_on.nodes;
  const Array armor = space.design().array("armor");
  for (std::size_t i = 0; i < nodes.size() && i < armor.size(); ++i) {
    if (!wanted(armor[i].dict())) continue;
    if (!nodes[i] || !nodes[i]->visible_in_tree()) continue;
    finder.offer(meet(*nodes[i], finder.line, finder.reach()),
                 {.kind = ScenePick::Kind::ADD_ON, .face = int(i), .node = nodes[i]});
  }
}

}  // namespace

ScenePick pick_armor(const WorkshopSpace& space, const Vec2& at, const VehicleSight& sight) {
  if (!space.model()) return {};
  const VehicleBody& body = space.model()->body();
  const Transform inward = body.world().inverse();
  const Sightline line = space.camera.ray(at);
  const std::vector<StructuralArmor::Piece> pieces =
      StructuralArmor::pieces(body.context(), {.cutaway = sight.cutaway, .view = sight.view});
  // Panels are in the order of the pieces, so the index of the panel that is hit also finds its
  // piece.
  ArmorPanels panels;
  for (const StructuralArmor::Piece& piece : pieces) panels.push_back(piece.panel);
  const std::optional<Armor::Pick> hit =
      Armor::pick(panels, inward * line.origin, inward.direction(line.direction), !sight.cutaway);
  if (!hit) return {};
  const StructuralArmor::Piece& piece = pieces[hit->panel];
  // Host 0 is the hull; any other host is the turret's id. The distance is measured in vehicle
  // space, and pick_part() compares it with world distances, so the body's pose must not scale.
  return {.kind = piece.host == 0 ? ScenePick::Kind::HULL : ScenePick::Kind::TURRET,
          .turret = piece.host,
          .face = piece.panel.face,
          .panel = piece.panel.panel,
          .point = hit->point,
          .normal = piece.panel.normal,
          .distance = std::sqrt(hit->distance_squared)};
}

ScenePick pick_addon(const WorkshopSpace& space, const Vec2& at) {
  if (!space.model()) return {};
  Finder finder(space, at);
  find_add_on(space, finder, [](const Dict& part) { return !part.has("composite"); });
  return finder.best;
}

ScenePick pick_part(const WorkshopSpace& space, const Vec2& at, bool through_armor) {
  if (!space.model()) return {};
  const bool cutaway = through_armor || space.sight().cutaway;
  Finder finder(space, at);
  // The armour comes first: whatever lies behind it is then out of reach for the tests that
  // follow.
  if (!through_armor) finder.best = pick_armor(space, at, space.sight());
  // In the cutaway only composite modules are shown.
  find_add_on(space, finder, [&](const Dict& part) { return !cutaway || part.has("composite"); });
  // The walls of open cabins are never meant: they only hide the modules behind them.
  if (cutaway && finder.best.structure()) finder.best = {};
  // If a cabin wall was dropped just above, the reach is wide again, and parts behind that wall
  // can be found.
  for (const ScenePick& part : pickable_parts(space))
    finder.offer(meet_part(*part.node, finder.line, finder.reach()), part);
  return finder.best;
}

std::vector<ScenePick> pickable_parts(const WorkshopSpace& space) {
  std::vector<ScenePick> parts;
  if (!space.model()) return parts;
  const VehicleModel& model = *space.model();
  // Hidden nodes leave no entry, but callers count their index on regardless, so it remains the
  // part's place in its collection.
  const auto add = [&](const char* collection, int index, const Handle<Node3D>& node, int side = -1,
                       int role = -1) {
    if (node && node->visible_in_tree())
      parts.push_back({.kind = ScenePick::Kind::PART,
                       .collection = collection,
                       .index = index,
                       .side = side,
                       .role = role,
                       .node = node});
  };
  for (int i = 0; Node3D * node : model.body().modules()) add("modules", i++, *node);
  for (int i = 0; const Handle<Node3D>& node : model.accessories.nodes) add("accessories", i++, node);
  for (const auto& [index, device] : model.roof.devices) {
    if (index >= RoofFittings::CUPOLA_OPTICS) continue;  // a hatch's own
    add("optics", index, device.model.root);
    add("optics", index, device.model.inside);
  }
  // Counted over the design's records, not over what has been built, so a hatch without a model
  // does not shift those after it.
  for (int i = 0; const Dict& hatch : records(space.design(), "hatches")) {
    const auto built = model.roof.hatches.find(id_of(hatch));
    if (built != model.roof.hatches.end()) add("hatches", i, built->second.art.root);
    ++i;
  }
  for (int i = 0; const Dict& gun : records(space.design(), "guns")) {
    // Both the outer and the inner frame stand for the same gun, under one index.
    if (const GunFrame* frame = model.body().gun(id_of(gun))) {
      add("guns", i, *frame->outer.pitch);
      add("guns", i, *frame->inner.pitch);
    }
    ++i;
  }
  for (const int side : {0, 1}) {
    const RunningSide* gear = model.running_sides[side];
    if (!gear) continue;
    for (int i = 0; Node3D * wheel : gear->wheels) add("wheels", i++, *wheel, side);
    for (const RunningSide::FixedWheel& wheel : gear->fixed)
      add("fixed_wheels", wheel.slot, wheel.pivot, side, int(wheel.role));
  }
  if (!model.road_gear) return parts;
  // Two stations in a row share an axle: 0 and 1 give axle 0, 2 and 3 give axle 1. The side tells
  // them apart.
  for (int i = 0; const RoadGear::Station& station : model.road_gear->stations)
    add("road_wheels", i++ / 2, *station.pivot, station.side);
  return parts;
}

std::vector<Box> engineering_bounds(const WorkshopSpace& space, const std::vector<PartName>& names) {
  std::vector<Box> boxes;
  if (!space.model()) return boxes;
  const VehicleModel& model = *space.model();
  // A node yields one box even if several names lead to it.
  std::set<const Node3D*> counted;
  const auto add = [&](const Node3D* node) {
    if (!node || !node->visible_in_tree() || !counted.insert(node).second) return;
    const Box box = seen_bounds(*node);
    if (box.has_volume()) boxes.push_back(transformed(box, node->relative_to(model.body())));
  };
  for (const ScenePick& part : pickable_parts(space)) {
    // The role is not compared, so a name takes in all fixed wheels of its side and slot. Parts
    // without sides match by −1, the default of both structures.
    const bool named = std::ranges::any_of(names, [&](const PartName& name) {
      return name.collection == part.collection && name.index == part.index && name.side == part.side;
    });
    if (named) add(part.node.get());
  }
  for (const PartName& name : names) {
    if (name.collection == "hull") {
      Box shell;
      for (const StructuralArmor::Piece& piece : StructuralArmor::pieces(model.body().context()))
        for (const Vec3& point : piece.panel.points)
          if (piece.host == 0) shell.add(point);
      if (shell.has_volume()) boxes.push_back(shell);
    } else if (name.collection == "turrets") {
      const Records turrets = records(space.design(), "turrets");
      int i = 0;
      for (const Dict& turret : turrets) {
        if (i++ != name.index) continue;
        const int id = id_of(turret);
        // The name holds the turret's place in the design, while the body is asked by id. In the
        // cutaway the inside is measured.
        add(space.sight().cutaway ? &model.body().inside(id) : &model.body().outside(id));
      }
    } else if (name.collection == "armor") {
      if (name.index >= 0 && name.index < std::ssize(model.add_on.nodes))
        add(model.add_on.nodes[name.index].get());
    } else if (name.collection == "tracks") {
      if (name.side == 0 || name.side == 1) add(model.running_sides[name.side]);
    }
  }
  return boxes;
}

}  // namespace tess
