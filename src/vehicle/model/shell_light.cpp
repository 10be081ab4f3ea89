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

struct KnownMeshes {
  std::map<std::string, MeshRef> parts;
};

struct Skin {
  MeshRef mesh;
  int part = 0;         // surface
  MeshSurface surface;  // a copy that a worker may read
  Transform pose;
  std::optional<Transform> ring;
};

struct Job {
  Openness openness;
  std::vector<Skin> skins;

  std::vector<MeshSurface> run() {
    openness.look();
    std::vector<MeshSurface> lit;
    for (const Skin& skin : skins) lit.push_back(openness.baked(skin.surface, skin.pose, skin.ring));
    return lit;
  }
};

void finish(std::span<const Skin> skins, std::vector<MeshSurface> lit) {
  for (std::size_t i = 0; i < lit.size(); ++i) skins[i].mesh->replace(skins[i].part, std::move(lit[i]));
}

// Of a design: whether its skins know their light, or who has asked for it.
struct Asked {
  bool done = false;
  Handle<Node> by;
};

Job prepare(const VehicleBody& body) {
  constexpr int MANY = 40;
  const MeshSurface unit_box = Shapes::box(Vec3(1));
  Job job;
  const auto ring_of = [&](const Node& node) -> std::optional<Transform> {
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
    if (!mesh || !node->visible() || node->is_below(body.cabin()) || on_gun(*node)) continue;
    const Transform pose = node->relative_to(body);
    const std::optional<Transform> ring = ring_of(*node);
    const auto* batch = dynamic_cast<const BatchNode*>(node);
    if (!batch) {
      for (int i = 0; i < mesh->size(); ++i) job.openness.add(mesh->surface(i), pose, ring);
    }
    for (int k = 0; batch && k < batch->instances->drawn(); ++k) {
      const Transform place = pose * batch->instances->pose(k);
      if (batch->instances->drawn() > MANY) {  // track links: boxes will do
        const Box& box = mesh->bounds();
        job.openness.add(unit_box, place * at(box.center()) * scaled(box.size()), ring);
      } else {
        for (int i = 0; i < mesh->size(); ++i) job.openness.add(mesh->surface(i), place, ring);
      }
    }
    for (int i = 0; node->marks().flag(SHARED) && i < mesh->size(); ++i) {
      if (LiveryArt::is_finish(node->active_material(i)))
        job.skins.push_back({static_cast<const MeshNode*>(node)->mesh, i, mesh->surface(i), pose, ring});
    }
  }
  return job;
}

}  // namespace

void share(const DesignContext& context, MeshNode& node, const std::string& part,
           const std::function<MeshRef()>& make) {
  MeshRef& mesh = context.notes<KnownMeshes>().parts[part];
  if (!mesh) mesh = make();
  node.mesh = mesh;
  node.marks().set(SHARED, true);
}

void bake(VehicleBody& body) {
  Asked& asked = body.context().notes<Asked>();
  if (asked.done || asked.by) return;
  asked.by = body;
  auto job = std::make_shared<Job>(prepare(body));
  Workers::start(
      &body, [job] { return job->run(); },
      [job, context = &body.context()](std::vector<MeshSurface> lit) {
        finish(job->skins, std::move(lit));
        context->notes<Asked>().done = true;
      });
}

void bake_now(VehicleBody& body) {
  Asked& asked = body.context().notes<Asked>();
  if (asked.done) return;
  Job job = prepare(body);
  finish(job.skins, job.run());
  asked.done = true;
}

}  // namespace tess::ShellLight
