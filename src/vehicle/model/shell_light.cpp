/*
 * Works out how much light reaches the armour of a design and hands it to all nodes that share its
 * context. prepare reads the scene into a Job, Job::run does the long calculation without touching
 * a node, and finish writes the answer into the shared meshes, the tints and the contact shadow.
 * bake leaves the calculation to a worker, bake_now does it before it returns. Nodes come in
 * through the share functions: those that are there before the answer wait in KnownTints, later
 * ones are tinted at once.
 */
#include "vehicle/model/shell_light.hpp"

#include <algorithm>
#include <map>

#include "engine/render/shapes.hpp"
#include "engine/system/workers.hpp"
#include "vehicle/model/livery_art.hpp"
#include "vehicle/model/openness.hpp"

namespace tess::ShellLight {

namespace {

constexpr const char* SHARED = "shared_mesh";  // mark of the nodes

// Nodes of one part hold the very same mesh, so a surface that finish replaces changes on all of
// them.
struct KnownMeshes {
  std::map<std::string, MeshRef> parts;
};

// Of instances, by paint row.
struct KnownTints {
  // Empty tints mean that no answer has come yet; until then nodes queue up in the two lists
  // below.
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

// Nodes get this mesh while it is still empty. finish adds the surface to the same object, so
// shadows that already stand in the scene need no visit.
struct KnownShadow {
  MeshRef mesh = Mesh::make();  // empty until it is known
};

// The row is spread over two custom numbers, with the multiples of 256 in y: x = 5 and y = 2 give
// 5 + 512 = 517.
int paint_row(const InstanceSet& set, int i) {
  const Vec4 numbers = set.custom(i);
  return int(numbers.x + 256 * numbers.y);
}

void tint(InstanceSet& set, const std::vector<Color>& tints) {
  for (int i = 0; i < set.size(); ++i) {
    // Instances whose row lies beyond the answer keep the colour they have.
    if (const int row = paint_row(set, i); row < std::ssize(tints)) set.set_color(i, tints[std::size_t(row)]);
  }
}

void tint(MeshNode& node, int row, const std::vector<Color>& tints) {
  // The tints are grey, see Job::run, so one channel stands for all three.
  if (row < std::ssize(tints)) node.set_input("paint_open", tints[std::size_t(row)].g);
}

// The worker keeps to the copied surface and the poses; mesh and part tell finish where the result
// belongs.
struct Skin {
  MeshRef mesh;
  int part = 0;         // surface
  MeshSurface surface;  // a copy that a worker may read
  Transform pose;
  std::optional<Transform> ring;
};

struct Place {  // of an instance's outer face
  Vec3 at{0.0}, normal{0.0};
  std::optional<Transform> ring;
};

struct Job {
  Openness openness;
  std::vector<Skin> skins;
  // The index in each list is the paint row, and run answers in the same order, so the tints can
  // be looked up by row.
  std::map<std::string, std::vector<Place>> places;  // of shared parts, by paint row

  struct Answer {
    std::vector<MeshSurface> skins;
    std::map<std::string, std::vector<Color>> tints;
    MeshSurface shadow;
  };
  Answer run() {
    openness.look();
    Answer lit{.shadow = openness.ground()};
    for (const Skin& skin : skins) lit.skins.push_back(openness.baked(skin.surface, skin.pose, skin.ring));
    for (const auto& [part, all] : places) {
      for (const Place& place : all) {
        // The tint dims both their paint and the light on it.
        const double open = std::sqrt(openness.at(place.at, place.normal, place.ring));
        // The root makes up for dimming twice: an openness of 0.25 becomes a tint of 0.5, and 0.5
        // on the paint times 0.5 on the light is 0.25 again.
        lit.tints[part].push_back({open, open, open});
      }
    }
    return lit;
  }
};

// The job has to be the one that the answer was made from, as skins are matched by their index
// alone.
void finish(const Job& job, Job::Answer lit, const DesignContext& context) {
  for (std::size_t i = 0; i < lit.skins.size(); ++i)
    job.skins[i].mesh->replace(job.skins[i].part, std::move(lit.skins[i]));
  const MeshRef& shadow = context.notes<KnownShadow>().mesh;
  // This can run twice for a design, when bake_now is called while a worker is still busy; the
  // second time the shadow is there already and stays.
  if (shadow->size() == 0) {
    const MaterialRef dark = Material::make(Effect::named("vehicle/model/contact_shadow"));
    dark->mixing = Material::Mixing::ALPHA;
    dark->priority = -5;
    shadow->add(std::move(lit.shadow), dark);
  }
  for (auto& [name, tints] : lit.tints) {
    KnownTints::Part& part = context.notes<KnownTints>().parts[name];
    part.tints = std::move(tints);
    // The tints are stored before the queues are worked off and emptied, so a node that is shared
    // later finds them. Handles of nodes that have gone are skipped.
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
  Handle<Node> by;
};

// Reads nodes, so it runs on the caller's side and not in the worker. All poses are taken relative
// to the body, which makes the answer fit every vehicle of the design, wherever it stands.
Job prepare(const VehicleBody& body) {
  constexpr int MANY = 40;
  const MeshSurface unit_box = Shapes::box(Vec3(1));
  Job job;
  const auto ring_of = [&](const Node& node) -> std::optional<Transform> {
    // What hangs below a turret's exterior goes with the pose of that turret's ring; the hull's
    // parts get none.
    const auto turret = std::ranges::find_if(
        body.turrets(), [&](const TurretFrame& one) { return node.is_below(*one.exterior); });
    return turret == body.turrets().end() ? std::nullopt : std::optional(turret->ring_pose);
  };
  // Guns point anywhere.
  const auto on_gun = [&](const Node& node) {
    return std::ranges::any_of(body.guns(),
                               [&](const GunFrame& gun) { return node.is_below(*gun.outer.mount); });
  };
  for (const Drawable* node : body.below<Drawable>()) {
    const Mesh* mesh = node->shown_mesh();
    // What is passed over here neither shades other parts nor has its own skin baked.
    if (!mesh || !node->visible() || node->is_below(body.cabin()) || on_gun(*node)) continue;
    const Transform pose = node->relative_to(body);
    const std::optional<Transform> ring = ring_of(*node);
    const auto* batch = dynamic_cast<const BatchNode*>(node);
    if (!batch) {
      for (int i = 0; i < mesh->size(); ++i) job.openness.add(mesh->surface(i), pose, ring);
    }
    for (int k = 0; batch && k < batch->instances->drawn(); ++k) {
      const Transform place = pose * batch->instances->pose(k);
      // Up to 40 instances each add their full mesh; from 41 on each adds a unit box, stretched
      // and moved to the bounds of the mesh.
      if (batch->instances->drawn() > MANY) {  // track links: boxes will do
        const Box& box = mesh->bounds();
        job.openness.add(unit_box, place * at(box.center()) * scaled(box.size()), ring);
      } else {
        for (int i = 0; i < mesh->size(); ++i) job.openness.add(mesh->surface(i), place, ring);
      }
    }
    // The static cast below relies on the mark being set on MeshNodes alone, as share does it.
    for (int i = 0; node->marks().flag(SHARED) && i < mesh->size(); ++i) {
      if (LiveryArt::is_finish(node->active_material(i)))
        job.skins.push_back({static_cast<const MeshNode*>(node)->mesh, i, mesh->surface(i), pose, ring});
    }
  }
  // One point stands for a whole instance: the middle of its bounds on the side of high z, with
  // the normal pointing out of that side.
  const auto face_of = [&](const Mesh& mesh, const Transform& place, const Node& node) {
    const Box& box = mesh.bounds();
    return Place{place * Vec3(box.center().x, box.center().y, box.high.z), place.normal(BACK), ring_of(node)};
  };
  for (const auto& [name, part] : body.context().notes<KnownTints>().parts) {
    for (const auto& [node, row] : part.singles) {
      // The list belongs to the design, so nodes of its other vehicles turn up here, too.
      if (!node || !node->is_below(body)) continue;
      std::vector<Place>& places = job.places[name];
      // The list only grows: row 4 in an empty one makes five places, and the rows between hold
      // default places until their own node comes.
      places.resize(std::max(places.size(), std::size_t(row) + 1));
      places[std::size_t(row)] = face_of(*node->mesh, node->relative_to(body), *node);
    }
    const auto shown = std::ranges::find_if(
        part.shown, [&](const Handle<BatchNode>& node) { return node && node->is_below(body); });
    if (shown == part.shown.end()) continue;
    const InstanceSet& set = *(*shown)->instances;
    const Transform stands = (*shown)->relative_to(body);
    std::vector<Place>& places = job.places[name];
    // Every paint row of the batch has to be below its size, as the list is cut or stretched to
    // that size and then indexed by row.
    places.resize(std::size_t(set.size()));
    for (int i = 0; i < set.size(); ++i) {
      places[std::size_t(paint_row(set, i))] = face_of(*set.mesh, stands * set.pose(i), **shown);
    }
  }
  return job;
}

}  // namespace

void share(const DesignContext& context, MeshNode& node, const std::string& part,
           const std::function<MeshRef()>& make) {
  MeshRef& mesh = context.notes<KnownMeshes>().parts[part];
  // Only the first node of a part has its make called, so the nodes that use one name must all
  // want the same form.
  if (!mesh) mesh = make();
  node.mesh = mesh;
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

void add_contact_shadow(VehicleBody& body) {
  auto& node = body.add<MeshNode>("Contact shadow", body.context().notes<KnownShadow>().mesh);
  node.shadow = Casting::OFF;
}

bool shared(const Drawable& node) {
  return node.marks().flag(SHARED);
}

void bake(VehicleBody& body) {
  Asked& asked = body.context().notes<Asked>();
  // Once the body that asked is gone, its handle is empty, and the next vehicle may ask anew.
  if (asked.done || asked.by) return;
  asked.by = body;
  // Shared by the worker, which runs it, and by the callback, which needs its skins to place the
  // answer.
  auto job = std::make_shared<Job>(prepare(body));
  Workers::start(
      &body, [job] { return job->run(); },
      [job, context = &body.context()](Job::Answer lit) {
        finish(*job, std::move(lit), *context);
        context->notes<Asked>().done = true;
      });
}

// Does not wait for a worker that bake may have started, but works the light out itself; that
// worker's answer then passes through finish once more.
void bake_now(VehicleBody& body) {
  Asked& asked = body.context().notes<Asked>();
  if (asked.done) return;
  Job job = prepare(body);
  finish(job, job.run(), body.context());
  asked.done = true;
}

}  // namespace tess::ShellLight
