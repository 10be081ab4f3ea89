// Rounds strike what players see.

#include "engine/core/random.hpp"
#include "engine/render/instance_set.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

// The triangles that show a part, in the world.
class Picture {
 public:
  explicit Picture(const HitZone& zone, const std::set<const Node*>& others) {
    if (zone.key.kind == PartKind::TRACK)  // its wheels hang on the same node
      add(*zone.anchor->below<BatchNode>("Linked track shoes")[0]);
    else
      collect(*zone.anchor, others);
  }

  Box box;
  bool struck(const Vec3& from, const Vec3& way) const {
    for (std::size_t i = 0; i < triangles_.size(); i += 3)
      if (ray_triangle(from, way, triangles_[i], triangles_[i + 1], triangles_[i + 2])) return true;
    return false;
  }

 private:
  void collect(const Node3D& node, const std::set<const Node*>& others) {
    if (const auto* mesh = dynamic_cast<const MeshNode*>(&node)) add(*mesh);
    for (const Node* child : node.children())
      if (const auto* part = dynamic_cast<const Node3D*>(child); part && !others.contains(part))
        collect(*part, others);
  }
  void add(const Drawable& drawn) {
    const Mesh* mesh = drawn.shown_mesh();
    const auto* batch = dynamic_cast<const BatchNode*>(&drawn);
    for (int copy = 0; copy < (batch ? batch->instances->drawn() : 1); ++copy) {
      const Transform pose = batch ? drawn.world() * batch->instances->pose(copy) : drawn.world();
      for (int i = 0; mesh && i < mesh->size(); ++i) {
        const MeshSurface& surface = mesh->surface(i);
        for (std::size_t corner = 0; corner < surface.corner_count(); ++corner) {
          triangles_.push_back(pose * surface.positions[surface.corner(corner)]);
          box.add(triangles_.back());
        }
      }
    }
  }

  std::vector<Vec3> triangles_;
};

// Of all lines that strike a part, in the air where nobody sees it or through what is seen.
struct Misses {
  int struck = 0, in_air = 0, seen = 0, missed = 0;
};

// Whether a line, or one that runs 2 cm beside it, strikes.
template <class Strikes>
bool about(const Vec3& from, const Vec3& way, Strikes strikes) {
  constexpr double NEAR = 0.02;
  const Vec3 aside = normalized(cross(way, UP)), above = cross(way, aside);
  for (const Vec3& off : {Vec3(0.0), aside, -aside, above, -above})
    if (strikes(from + off * NEAR)) return true;
  return false;
}

void try_part(const Vehicle& vehicle, const HitZone& zone, const Picture& picture, Random& random,
              Misses& misses) {
  constexpr int LINES = 100;
  constexpr double AWAY = 9;  // m
  Box whole = picture.box;
  whole.add(transformed(zone.bounds, zone.anchor->world()));
  for (int i = 0; i < LINES; ++i) {
    const auto within = [&](int axis) { return random.real(whole.low[axis], whole.high[axis]); };
    const Vec3 at(within(0), within(1), within(2));
    const Vec3 way = normalized(Vec3(random.real(-1, 1), random.real(-0.6, 0.6), random.real(-1, 1)));
    const auto hit = [&](const Vec3& from) {
      const std::optional<ShotTrace> trace = vehicle.damage.trace_round(from, way, 2 * AWAY);
      return trace && std::ranges::find(trace->outside, &zone, &PartCrossing::zone) != trace->outside.end();
    };
    const auto shown = [&](const Vec3& from) { return picture.struck(from, way); };
    const Vec3 from = at - way * AWAY;
    const bool struck = hit(from), seen = shown(from);
    misses.struck += struck;
    misses.seen += seen;
    misses.in_air += struck && !seen && !about(from, way, shown);
    misses.missed += seen && !struck && !about(from, way, hit);
  }
}

TEST(Pictures, AreWhereRoundsStrike) {
  std::map<std::string_view, Misses> kinds;
  Random random(3);
  for (const Samples::Sample& one : Samples::SAMPLES) {
    Field field;
    const Vehicle& vehicle = field.place(sample(one.stem));
    field.run(1);
    std::set<const Node*> anchors;
    for (const HitZone& zone : vehicle.damage.damage.zones) anchors.insert(zone.anchor.get());
    for (const HitZone& zone : vehicle.damage.damage.zones) {
      // People have a form of their own, and what is met as armour is met by its triangles. Springs and
      // joints of wheeled vehicles are drawn with their axles.
      if (zone.host >= 0 || zone.crew || zone.key.kind == PartKind::OPTIC ||
          vehicle.damage.damage.fitting_zone(zone.key) || zone.key.kind == PartKind::ROAD_SPRING ||
          zone.key.kind == PartKind::ROAD_JOINT)
        continue;
      std::set<const Node*> others = anchors;
      others.erase(zone.anchor.get());
      const Picture picture(zone, others);
      ASSERT_TRUE(picture.box.has_volume()) << one.stem << " " << zone.label;
      try_part(vehicle, zone, picture, random, kinds[part_spec(zone.kind()).key]);
    }
  }
  for (const auto& [kind, misses] : kinds) {
    // What is turned is struck as it is seen. Other parts are boxes, and corners stand out of what is in
    // them.
    const bool turned = kind == "wheel" || kind == "sprocket" || kind == "tire" || kind == "hub";
    EXPECT_LE(misses.in_air, misses.struck * (turned ? 0.03 : 0.1)) << kind << " of " << misses.struck;
    EXPECT_LE(misses.missed, misses.seen * 0.07) << kind << " of " << misses.seen;
  }
  EXPECT_GT(kinds["wheel"].struck, 1000);
}

}  // namespace
}  // namespace tess
