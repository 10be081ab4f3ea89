/*
 * Puts modules of layered armour on a vehicle: one casing to look at, and, where there is a rigid
 * body, contact hulls to touch and an armour surface for each solid that has a layer. `add` has to
 * come first, since it stores the body and solid that the other methods use and files the module
 * under its part key. Damage and the builder's views then find the module by that key and change
 * its casing in place. When a host turns, its modules' contacts follow; when they are taken, they
 * are handed to the caller.
 */
#include "vehicle/model/armor/composite_armor.hpp"

#include "shapes/geometry.hpp"
#include "vehicle/compiler/bvm_performance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr const char* COATED_STEEL = "assets/finish/coated-steel.png";

std::string caption(const Materials::Layer& layer) {
  if (layer.shell) return "外壳钢板";
  return layer.brace ? "间隙支架" : std::string(layer.material->name);
}

// Runs without a layer are passed over, and a layer without a material of its own counts as rolled
// steel.
void add_layers(const ModelParts& parts, const CompositeArmor::Module& module, const PartKey& key) {
  for (const Composite::Run& solid : module.layout->solids) {
    if (!solid.layer) continue;
    const Materials::Material* material =
        solid.layer->material ? solid.layer->material : Materials::find("rolled");
    ArmorSurface face{.points = solid.faces, .triangles = true, .normal = BACK};
    face.bounds = solid.bounds.grown(0.001);
    face.anchor = module.root;
    face.host = module.host;
    face.label = module.label + " · " + caption(*solid.layer);
    // The solids of a module share one part key, so the number of surfaces registered so far is
    // added to tell them apart.
    face.key = written(key) + ":" + std::to_string(parts.armor.surfaces().size());
    face.cells = solid.cells;
    face.rating = material->rating;
    face.durability = material->durability;
    face.composite = key;
    parts.armor.add(std::move(face));
  }
}

}  // namespace

Node3D& CompositeArmor::add(const ModelParts& parts, const Dict& part) {
  body_ = &parts.body;
  solid_ = parts.solid;
  const DesignContext& context = parts.body.context();
  const int host = mount_host(part);
  const bool inside = part.dict("composite").flag("inside");
  Node3D& root = (inside ? parts.body.inside(host) : parts.body.outside(host))
                     .add<Node3D>("Composite armor " + std::to_string(id_of(part)));
  const Shared<Composite::Laminate> laminate = Composite::collect(context);
  const auto found = laminate->find(id_of(part));
  // Without a usable layout the caller still gets a node, but an empty one, and `modules` has no
  // entry for it.
  if (found == laminate->end() || !found->second) return root;

  const PartKey key{PartKind::COMPOSITE, id_of(part), -1};
  Module& module = modules[key];
  module.host = host;
  module.label = Composite::label(part);
  module.layout = found->second;
  module.root = root;
  // The layout's pose and the host's share one space; taking the host's out leaves the pose
  // relative to the host node that `root` hangs on.
  root.set_pose(WeaponLayout::host_pose(context, host).rigid_inverse() * module.layout->pose);
  MeshNode& casing = root.add<MeshNode>("Armor casings");
  casing.material = Geometry::finish(hex_color("777c69"), COATED_STEEL, 2, 0.31, 0.68, false);
  ShellLight::share(context, casing, written(key), [&] {
    const MeshRef mesh = CompositeArt::mesh(module.layout->covers);
    MeshSurface surface = mesh ? mesh->surface(0) : MeshSurface();
    // The casing is coloured by its material, so the vertex colours from `CompositeArt` are
    // dropped.
    surface.colors.clear();
    return Mesh::make(std::move(surface));
  });
  module.casing = casing;
  // Without a rigid body the module is there to be seen: it gets neither contacts nor armour
  // surfaces.
  if (!solid_) return root;
  const Dict recipe = part.dict("composite");
  // Plain modules start with coarse contacts. Those with cuts or a relief have exact ones from the
  // start.
  module.coarse = recipe.array("cuts").empty() && !recipe.has("relief");
  touch(module, module.coarse);
  add_layers(parts, module, key);
  return root;
}

// Modules that are cut up or laid round a casting can have hundreds of cells. Nobody feels them one by one,
// but all of them would turn with a turret.
void CompositeArmor::touch(Module& module, bool coarse) {
  constexpr std::size_t MOST = 8;
  std::vector<ArmorCollision::Volume> touched;
  // The reference shapes are for modules on a turret; on the hull, host 0, the design isn't even
  // compared.
  const bool reference = module.host != 0 && BvmPerformance::matches(body_->context());
  for (const Composite::Run& run : module.layout->covers) {
    const Shared<std::vector<ArmorCollision::Volume>> volumes =
        reference ? BvmPerformance::contact_shapes(run, coarse)
                  : ArmorCollision::composite_volumes(run, coarse);
    touched.insert(touched.end(), volumes->begin(), volumes->end());
  }
  // The limit of 8 is given for the module as a whole, after the volumes of its runs have been put
  // together.
  for (const ArmorCollision::Volume& volume : ArmorCollision::gathered(std::move(touched), MOST))
    module.contacts.add(*solid_, Shape::hull(volume), *module.root);
  module.contacts.follow(*body_);
}

// ---- How they look

void CompositeArmor::show_health(const PartKey& key, double health) {
  // Health of 0.5 and above leaves the casing as it is.
  const auto found = modules.find(key);
  if (found == modules.end() || health >= 0.5 || !found->second.casing) return;
  MaterialRef& paint = found->second.casing->material;
  if (LiveryArt::is_finish(paint)) {
    // `scorched` is set at the first call. Without it each further hit would burn paint that is
    // already burnt. Other paints are replaced outright, so they can follow the health down: at
    // 0.2 the colour is 0.8 of the way to the darker one.
    if (!std::exchange(found->second.scorched, true)) paint = LiveryArt::scorched(paint, 0.55);
    return;
  }
  paint = Geometry::finish(lerp(hex_color("5e5749"), hex_color("46433f"), 1 - health), COATED_STEEL, 2, 0.24,
                           0.79, false);
}

// Changes the casing in place. WHOLE does nothing, so it can't bring back a casing that has been
// given another look.
void CompositeArmor::show(const PartKey& key, Look look) {
  const auto found = modules.find(key);
  if (found == modules.end() || look == Look::WHOLE || !found->second.casing) return;
  MeshNode& casing = *found->second.casing;
  if (look == Look::MARKED) {
    casing.material = Geometry::material(hex_color("548d82"), 0.18, 0.66);
    return;
  }
  const bool glass = look == Look::GLASS;
  // The layers bring their colours in the vertices, hence the white albedo. Both faces are drawn
  // because a cut lets one look at the inner sides.
  casing.material = Material::make({.albedo = {1, 1, 1, glass ? 0.42 : 1},
                                    .vertex_colors = true,
                                    .roughness = 0.82,
                                    .mixing = glass ? Material::Mixing::ALPHA : Material::Mixing::OPAQUE,
                                    .both_faces = true});
  using CompositeArt::View;
  // GLASS has no view of its own: it is the LAYERS mesh with a translucent material.
  casing.mesh = CompositeArt::mesh(found->second.layout->solids, look == Look::CUT_ACROSS  ? View::CUT_ACROSS
                                                                 : look == Look::CUT_ALONG ? View::CUT_ALONG
                                                                                           : View::LAYERS);
}

// ---- On turrets

void CompositeArmor::follow_host(int host) {
  for (auto& [key, module] : modules)
    if (module.host == host) module.contacts.follow(*body_);
}

std::vector<Collider*> CompositeArmor::take_contacts(int host) {
  std::vector<Collider*> taken;
  for (auto& [key, module] : modules) {
    if (module.host != host) continue;
    if (module.coarse) {
      // `touch` adds to the contacts that are there, so the coarse ones have to be taken out and
      // freed before the exact ones are built.
      for (Collider* contact : module.contacts.take()) contact->free();
      touch(module, false);
    }
    for (Collider* contact : module.contacts.take()) taken.push_back(contact);
  }
  return taken;
}

}  // namespace tess
