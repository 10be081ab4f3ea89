/*
 * Finds how much light the vehicle's own shape leaves on its painted steel, its instanced parts
 * and the ground below, and stores it in vertices, tints and a flat shade. The share() calls come
 * first and enter meshes and waiting nodes into the design's notes. bake() then gathers snapshots
 * into a Job, a worker runs it, and finish() writes the answer into those notes and meshes, so
 * vehicles that share them change together. For the next version of a design, hand_on() passes on
 * meshes, ground and the kept job, by whose openness borrow() lights new parts in the meantime.
 */
#include "vehicle/model/paint/shell_light.hpp"

#include <algorithm>
#include <map>
#include <set>
#include <span>

#include "engine/render/instance_set.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/marks.hpp"
#include "engine/scene/timer.hpp"
#include "engine/system/workers.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/model/paint/openness.hpp"

namespace tess::ShellLight {

namespace {

constexpr const char* SHARED = "shared_mesh";  // mark of the nodes

using Snapshot = std::shared_ptr<const MeshSurface>;

// Surface numbers of `mesh` and `made` agree, and finish() relies on it to put a baked surface
// back in its place.
struct KnownMeshes {
  struct Part {
    MeshRef mesh;
    // Baking starts from these and not from what `mesh` shows, so a part lit by borrow() and again
    // by finish() is darkened once, not twice.
    std::vector<Snapshot> made{};  // its surfaces before any light was baked into them
    Openness::Steel steel{};
    // Set by finish(), or taken over with a part that share() finds unchanged from the last
    // version. borrow() leaves such parts alone.
    bool lit = false;
  };
  std::map<std::string, Part> parts;
};

bool same_form(const KnownMeshes::Part& a, const KnownMeshes::Part& b) {
  return std::ranges::equal(a.made, b.made, [](const Snapshot& one, const Snapshot& other) {
    return one->positions == other->positions;
  });
}

// The pointers lead into the design's notes. They stay good while parts are added, since a
// std::map does not move its entries.
std::map<const Mesh*, const KnownMeshes::Part*> parts_by_mesh(const DesignContext& context) {
  std::map<const Mesh*, const KnownMeshes::Part*> all;
  for (const auto& [name, part] : context.notes<KnownMeshes>().parts) all[part.mesh.get()] = &part;
  return all;
}

// Of instances, by paint row.
struct KnownTints {
  // Either `tints` is empty and nodes wait in the two lists, or finish() has filled `tints` and
  // emptied the lists. The nodes may belong to several vehicles of the design.
  struct Part {
    std::vector<Color> tints;
    std::vector<Handle<BatchNode>> shown;  // that wait for them
    struct Single {
      Handle<MeshNode> node;
      int row = 0;
    };
    std::vector<Single> singles;
  };
  std::map<std::string, Part> parts;
};

int paint_row(const InstanceSet& set, int i) {
  // The row is split over two numbers: x = 44 and y = 1 give row 300.
  const Vec4 numbers = set.custom(i);
  return int(numbers.x + 256 * numbers.y);
}

void tint(InstanceSet& set, const std::vector<Color>& tints) {
  for (int i = 0; i < set.size(); ++i)
    if (const int row = paint_row(set, i); row < std::ssize(tints)) set.set_color(i, tints[row]);
}

void tint(MeshNode& node, int row, const std::vector<Color>& tints) {
  if (row < std::ssize(tints)) node.set_input("paint_open", tints[row].g);
}

struct Piece {  // of all that stands in the light
  Snapshot surface;
  Transform pose;
  std::optional<Transform> ring;
};

struct Skin : Piece {
  MeshRef mesh;
  int part = 0;  // surface
  Openness::Steel steel{};

  MeshSurface lit_by(const Openness& openness) const { return openness.baked(*surface, pose, ring, steel); }
};

struct Place {  // of an instance's outer face
  Vec3 at{0.0}, normal{0.0};
  std::optional<Transform> ring;
};

// Whether some of it would lie on itself once it is flat: twice as dark there.
bool folds(const MeshSurface& shade, std::span<const std::uint32_t> corners) {
  constexpr double SLIVER = 1e-4;  // m²
  for (std::size_t i = 0; i < corners.size(); i += 3) {
    const Vec3& from = shade.positions[corners[i]];
    // The y of this product is twice the area seen from above, positive for the winding that
    // shade_ground() gives its cells. Below zero, the triangle has turned over.
    if (cross(shade.positions[corners[i + 2]] - from, shade.positions[corners[i + 1]] - from).y < -SLIVER)
      return true;
  }
  return false;
}

// Few triangles do where the shade is even. As hills, with black for the highest, they are found like
// those of any other form. High hills give finer forms, and low ones seldom fold.
void add_coarser_forms(MeshSurface& shade) {
  constexpr double BLACK = 0.22, FLATTENED = 0.3 * BLACK;  // m of error that losing it counts for
  constexpr std::size_t ROUND = 70;                        // triangles; with fewer its corners are seen
  for (const double highest : {BLACK / 2, BLACK / 4, BLACK / 8}) {
    MeshSurface hills = shade;
    for (std::size_t i = 0; i < hills.positions.size(); ++i)
      hills.positions[i].y += highest * shade.colors[i].a;
    // Without new vertices, the indices found on the hills also fit the flat shade, whose vertices
    // stand in the same order.
    make_reduced(hills, {.new_vertices = false});
    for (MeshSurface::Reduced& form : hills.reduced) {
      // Errors are scaled to hills of full height, so that the three passes compare. 0.02 m on
      // hills of 0.11 m counts as 0.04 and passes; on hills of 0.0275 m it counts as 0.16, above
      // the limit of 0.066.
      form.error *= BLACK / highest;
      if (form.error > FLATTENED) break;  // the shade would be gone from one step to the next
      if (form.indices.size() < 3 * ROUND) break;
      // The passes yield forms that overlap. One is taken when it has both more error and fewer
      // triangles than the last one taken, so the list stays ordered from fine to coarse.
      const bool coarser =
          shade.reduced.empty() || (form.error > shade.reduced.back().error &&
                                    form.indices.size() < shade.reduced.back().indices.size());
      if (coarser && !folds(shade, form.indices)) shade.reduced.push_back(std::move(form));
    }
  }
}

// Reaches a little beyond the vehicle, and fades out there.
MeshSurface shade_ground(const Openness& openness) {
  constexpr double BEYOND = 1.1, CELL = 0.24, DARKEST = 0.95, LARGEST = 100;  // m
  const Box& space = openness.space();
  MeshSurface shade;
  const Box area = space.grown(BEYOND);
  if (space.empty() || !(std::max(area.size().x, area.size().z) <= LARGEST)) return shade;
  // Rounded up, so the last row and column may lie past the area: 9.2 m gives 39 cells that reach
  // 9.36 m. There `to_rim` is negative, and smoothstep leaves no alpha.
  const int across = int(std::ceil(area.size().x / CELL)), along = int(std::ceil(area.size().z / CELL));
  for (int row = 0; row <= along; ++row) {
    for (int column = 0; column <= across; ++column) {
      const Vec3 at{area.low.x + column * CELL, space.low.y, area.low.z + row * CELL};
      const double to_rim =
          std::min({at.x - area.low.x, area.high.x - at.x, at.z - area.low.z, area.high.z - at.z});
      // Asked a centimetre above the ground, facing up. A point half open and 0.55 m from the rim
      // gets an alpha of 0.95 * 0.5 * 0.5, about 0.24.
      const double shut = 1 - openness.at(at + UP * 0.01, UP);
      shade.positions.push_back(at);
      shade.normals.push_back(UP);
      shade.colors.push_back(Color{0, 0, 0, DARKEST * shut * smoothstep(0, BEYOND, to_rim)});
    }
  }
  for (int row = 0; row < along; ++row) {
    for (int column = 0; column < across; ++column) {
      // Rows hold one vertex more than cells: with 39 cells across, row 1 and column 2 give corner
      // 42, and 82 below it.
      const auto corner = std::uint32_t(row * (across + 1) + column),
                 below = corner + std::uint32_t(across) + 1;
      for (const std::uint32_t i : {corner, corner + 1, below, corner + 1, below + 1, below})
        shade.indices.push_back(i);
    }
  }
  add_coarser_forms(shade);
  return shade;
}

struct Job {
  std::vector<Piece> pieces;
  Openness openness;
  std::vector<Skin> skins;
  std::map<std::string, std::vector<Place>> places;  // of shared parts, by paint row

  struct Answer {
    std::vector<MeshSurface> skins;
    std::map<std::string, std::vector<Color>> tints;
    MeshSurface ground;
  };
  Answer run() {
    // The pieces go in before look(), and the openness is asked after it. The exchange empties the
    // list, so a job is good for one run.
    for (const auto& [surface, pose, ring] : std::exchange(pieces, {})) openness.add(*surface, pose, ring);
    openness.look();
    Answer lit;
    for (const Skin& skin : skins) lit.skins.push_back(skin.lit_by(openness));
    for (const auto& [part, all] : places) {
      for (const Place& place : all) {
        // The tint dims both their paint and the light on it.
        const double open = std::sqrt(openness.at(place.at, place.normal, place.ring));
        // Openness 0.25 gives a tint of 0.5, and dimming by it twice leaves 0.25 again. Pushed in
        // the order of the places, so a tint's index is its paint row.
        lit.tints[part].push_back({open, open, open});
      }
    }
    lit.ground = shade_ground(openness);
    return lit;
  }
};

// What is known of a design's light, or of the version before it.
struct Light {
  bool kept = false;               // for the next version: ten megabytes
  std::shared_ptr<const Job> job;  // null unless kept
  // Stays the same mesh: finish() refills it in place, so whoever fetched it early through
  // ground_shade() sees the shade arrive.
  MeshRef ground = Mesh::make();
  KnownMeshes last;  // of the version before
  bool handed_on = false;
};

void finish(const std::shared_ptr<const Job>& done, Job::Answer lit, const DesignContext& context) {
  const Job& job = *done;
  Light& light = context.notes<Light>();
  if (light.kept) light.job = done;
  light.ground->clear();
  light.ground->add(std::move(lit.ground));
  for (auto& [name, part] : context.notes<KnownMeshes>().parts) part.lit = true;
  for (std::size_t i = 0; i < lit.skins.size(); ++i)
    job.skins[i].mesh->replace(job.skins[i].part, std::move(lit.skins[i]));
  for (auto& [name, tints] : lit.tints) {
    KnownTints::Part& part = context.notes<KnownTints>().parts[name];
    part.tints = std::move(tints);
    // These handles were stored before the answer came, and their nodes may be gone by now. Nodes
    // shared later find `tints` filled and skip the lists.
    for (const Handle<BatchNode>& node : part.shown)
      if (node) tint(*node->instances, part.tints);
    for (const KnownTints::Part::Single& single : part.singles)
      if (single.node) tint(*single.node, single.row, part.tints);
    part.shown.clear();
    part.singles.clear();
  }
}

// Of a design: whether its skins know their light, or who has asked for it.
struct Asked {
  bool done = false;
  // Tests empty once the asking vehicle is gone; as long as `done` is false, another one's bake()
  // may then ask again.
  Handle<Node> by;
};

std::optional<Transform> ring_of(const VehicleBody& body, const Node& node) {
  const auto turret = std::ranges::find_if(
      body.turrets(), [&](const TurretFrame& one) { return node.is_below(*one.exterior); });
  return turret == body.turrets().end() ? std::nullopt : std::optional(turret->ring_pose);
}

// All that stands in the light.
std::vector<const Drawable*> lit_nodes(const VehicleBody& body) {
  // Guns point anywhere.
  const auto on_gun = [&](const Node& node) {
    return std::ranges::any_of(body.guns(),
                               [&](const GunFrame& gun) { return node.is_below(*gun.outer.mount); });
  };
  std::vector<const Drawable*> all;
  for (const Drawable* node : body.below<Drawable>()) {
    // What is passed over here neither shuts out light nor becomes a skin.
    if (!node->shown_mesh() || !node->visible() || node->is_below(body.cabin()) || on_gun(*node)) continue;
    // Glass, and what somebody draws onto the vehicle, takes no light.
    if (const MaterialRef& look = node->active_material(0); look && look->transparent()) continue;
    all.push_back(node);
  }
  return all;
}

// Painted steel among it.
std::vector<Skin> skins_of(const VehicleBody& body, const std::vector<const Drawable*>& nodes) {
  const std::map<const Mesh*, const KnownMeshes::Part*> known = parts_by_mesh(body.context());
  std::vector<Skin> skins;
  for (const Drawable* node : nodes) {
    const auto found = known.find(node->shown_mesh());
    if (found == known.end()) continue;
    const KnownMeshes::Part& part = *found->second;
    for (int i = 0; i < std::ssize(part.made); ++i)
      if (LiveryArt::is_finish(node->active_material(i)))
        skins.push_back(
            {{part.made[i], node->relative_to(body), ring_of(body, *node)}, part.mesh, i, part.steel});
  }
  return skins;
}

Job prepare(const VehicleBody& body) {
  constexpr int MANY = 40;
  const auto unit_box = std::make_shared<const MeshSurface>(Shapes::box(Vec3(1)));
  Job job;
  const std::vector<const Drawable*> nodes = lit_nodes(body);
  job.skins = skins_of(body, nodes);
  const std::map<const Mesh*, const KnownMeshes::Part*> known = parts_by_mesh(body.context());
  for (const Drawable* node : nodes) {
    const Mesh* mesh = node->shown_mesh();
    const Transform pose = node->relative_to(body);
    const std::optional<Transform> ring = ring_of(body, *node);
    const auto* batch = dynamic_cast<const BatchNode*>(node);
    const auto part = known.find(mesh);
    // Snapshots keep the worker's input fixed, even if a mesh gets its surfaces replaced
    // meanwhile.
    for (int i = 0; !batch && i < mesh->size(); ++i)
      job.pieces.push_back({part != known.end() ? part->second->made[i] : mesh->snapshot(i), pose, ring});
    for (int k = 0; batch && k < batch->instances->drawn(); ++k) {
      const Transform place = pose * batch->instances->pose(k);
      if (batch->instances->drawn() > MANY) {  // track links: boxes will do
        const Box& box = mesh->bounds();
        // Read from the right: the unit box takes the size of the mesh's bounds, moves to their
        // centre, then to the link. 41 instances become 41 boxes; 40 still add the mesh itself.
        job.pieces.push_back({unit_box, place * at(box.center()) * scaled(box.size()), ring});
      } else {
        for (int i = 0; i < mesh->size(); ++i) job.pieces.push_back({mesh->snapshot(i), place, ring});
      }
    }
  }
  const auto face_of = [&](const Mesh& mesh, const Transform& place, const Node& node) {
    const Box& box = mesh.bounds();
    return Place{place * Vec3(box.center().x, box.center().y, box.high.z), place.normal(BACK),
                 ring_of(body, node)};
  };
  for (const auto& [name, part] : body.context().notes<KnownTints>().parts) {
    for (const auto& [node, row] : part.singles) {
      if (!node || !node->is_below(body)) continue;
      std::vector<Place>& places = job.places[name];
      // Rows may come in any order, so the list grows to the highest: rows 0 and 3 make four
      // places, and 1 and 2 keep their defaults until a node fills them.
      places.resize(std::max(places.size(), std::size_t(row) + 1));
      places[row] = face_of(*node->mesh, node->relative_to(body), *node);
    }
    // One batch of this vehicle is enough, as finish() gives the tints to the others that wait
    // under the name.
    const auto shown = std::ranges::find_if(
        part.shown, [&](const Handle<BatchNode>& node) { return node && node->is_below(body); });
    if (shown == part.shown.end()) continue;
    const InstanceSet& set = *(*shown)->instances;
    const Transform stands = (*shown)->relative_to(body);
    std::vector<Place>& places = job.places[name];
    // The paint rows index into these places, so they must lie below the size of the set.
    places.resize(std::size_t(set.size()));
    for (int i = 0; i < set.size(); ++i)
      places[paint_row(set, i)] = face_of(*set.mesh, stands * set.pose(i), **shown);
  }
  return job;
}

}  // namespace

void share(const DesignContext& context, MeshNode& node, const std::string& part,
           const std::function<MeshRef()>& make, Openness::Steel steel) {
  KnownMeshes::Part& known = context.notes<KnownMeshes>().parts[part];
  // `make` is called for the first node of this name in the design. Later ones get that mesh,
  // whatever their own `make` would build.
  if (!known.mesh) {
    known = {.mesh = make(), .steel = steel};
    for (int i = 0; i < known.mesh->size(); ++i) known.made.push_back(known.mesh->snapshot(i));
    const std::map<std::string, KnownMeshes::Part>& last = context.notes<Light>().last.parts;
    // An unchanged part goes on with the last version's entry: its mesh, with any light already
    // baked in, and its `lit` flag.
    if (const auto before = last.find(part); before != last.end() && same_form(before->second, known))
      known = before->second;
  }
  node.mesh = known.mesh;
  node.marks().set(SHARED, true);
}

void share(const DesignContext& context, BatchNode& node, const std::string& part) {
  KnownTints::Part& known = context.notes<KnownTints>().parts[part];
  known.tints.empty() ? known.shown.push_back(node) : tint(*node.instances, known.tints);
}

void share(const DesignContext& context, MeshNode& node, const std::string& part, int row) {
  KnownTints::Part& known = context.notes<KnownTints>().parts[part];
  known.tints.empty() ? known.singles.push_back({node, row}) : tint(node, row, known.tints);
}

bool shared(const Drawable& node) {
  return node.marks().flag(SHARED);
}

namespace {

void start(VehicleBody& body) {
  // Both lambdas own the job: one fills its openness, the other reads its skins and may keep it.
  // `done` is set last, so known() turns true once meshes and tints are in place.
  auto job = std::make_shared<Job>(prepare(body));
  Workers::start(
      &body, [job] { return job->run(); },
      [job, context = &body.context()](Job::Answer lit) {
        finish(job, std::move(lit), *context);
        context->notes<Asked>().done = true;
      });
}

// Parts of a new form are seen by the last version's light until their own is known.
void borrow(VehicleBody& body, const Job& last) {
  // These are parts neither baked yet nor taken over lit from the last version. They are not
  // marked as lit here, since their own light is still to come.
  std::set<const Mesh*> dark;
  for (const auto& [name, part] : body.context().notes<KnownMeshes>().parts)
    if (!part.lit) dark.insert(part.mesh.get());
  for (const Skin& skin : skins_of(body, lit_nodes(body)))
    if (dark.contains(skin.mesh.get())) skin.mesh->replace(skin.part, skin.lit_by(last.openness));
}

}  // namespace

void bake(VehicleBody& body, bool edited) {
  constexpr double PATIENCE = 0.4;  // s
  Asked& asked = body.context().notes<Asked>();
  if (asked.done || asked.by) return;
  asked.by = body;
  Light& light = body.context().notes<Light>();
  light.kept |= edited;
  // A first version has nothing to borrow and starts at once. A later one waits, and as the lambda
  // holds a reference to the body, the timer is tied to it.
  if (!light.handed_on) return start(body);
  if (light.job) borrow(body, *light.job);
  after(PATIENCE, &body, [&body] { start(body); });
}

bool awaited(const VehicleBody& body) {
  // Also false before anyone has asked.
  const Asked& asked = body.context().notes<Asked>();
  return !asked.done && asked.by;
}

bool known(const VehicleBody& body) {
  return body.context().notes<Asked>().done;
}

void bake_now(VehicleBody& body) {
  Asked& asked = body.context().notes<Asked>();
  if (asked.done) return;
  // Must be set before finish(), which keeps the job by this flag. The work runs on the calling
  // thread, even if a worker is already at it.
  body.context().notes<Light>().kept = true;
  const auto job = std::make_shared<Job>(prepare(body));
  finish(job, job->run(), body.context());
  asked.done = true;
}

MeshRef ground_shade(const DesignContext& context) {
  return context.notes<Light>().ground;
}

// Belongs before the first share() and bake() for `next`: share() compares with `light.last` when
// it makes a part, and bake() looks at `handed_on`.
void hand_on(const DesignContext& last, const DesignContext& next) {
  const Light& before = last.notes<Light>();
  Light& light = next.notes<Light>();
  light.kept = true;
  // May itself come from an earlier version, so after a row of quick edits there is still a light
  // to borrow. Null if none was kept.
  light.job = before.job;
  if (before.ground->size() > 0) light.ground->add(before.ground->surface(0));
  light.last = last.notes<KnownMeshes>();
  light.handed_on = true;
}

}  // namespace tess::ShellLight
